import type { OntologyProgressEvent } from '@lumet/shared/protocol/contracts/ontology'
import { useEffect, useMemo, useState } from 'react'
import { addToLog } from '@/components/ontology/agent-log'

export interface BuildPhase {
  name: string
  status: OntologyProgressEvent['status']
  label?: string
  count?: number
}

export interface Progress {
  rows: BuildPhase[]
  log: string[]
  error?: string
  /** The state of the database was read since. */
  isErrorOld?: boolean
}

const NOTHING: Progress = { rows: [], log: [] }

/** The row of the same name takes all that the newest event says. */
export function upsertPhase(rows: BuildPhase[], row: BuildPhase): BuildPhase[] {
  const place = rows.findIndex(({ name }) => name === row.name)
  return place < 0 ? [...rows, row] : rows.with(place, row)
}

/** What long work tells while it runs, and how it ended. */
export function useProgress() {
  const [progress, setProgress] = useState(NOTHING)
  const actions = useMemo(() => {
    const row = (name: string, status: BuildPhase['status'], label?: string, count?: number) =>
      setProgress((known) => ({ ...known, rows: upsertPhase(known.rows, { name, status, label, count }) }))
    const fail = (error: string) => setProgress((known) => ({ ...known, error, isErrorOld: false }))
    return {
      row,
      fail,
      event: ({ phase, status, label, count, error }: OntologyProgressEvent) => {
        if (phase) row(phase, status, label, count)
        if (error) fail(error)
      },
      text: (text: string) => setProgress((known) => ({ ...known, log: addToLog(known.log, text) })),
      clear: () => setProgress(NOTHING),
      /** What an earlier step has said goes with it, but for why it has just ended. */
      seeState: (isNextStep: boolean) =>
        setProgress((known) => {
          if (!isNextStep) return { ...known, isErrorOld: true }
          return { ...NOTHING, error: known.isErrorOld ? undefined : known.error, isErrorOld: true }
        }),
    }
  }, [])
  useEffect(() => {
    const api = window.desktopApi
    const undos = [api.onOntologyBuildProgress(actions.event), api.onOntologyWorkflowProgress(actions.event)]
    return () => undos.forEach((undo) => undo())
  }, [actions])
  return { ...progress, tell: actions }
}

export type TellProgress = ReturnType<typeof useProgress>['tell']
