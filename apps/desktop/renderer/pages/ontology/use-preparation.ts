import { errorText } from '@lumet/core/error-text'
import type { OntologyInitResult } from '@lumet/shared/protocol/contracts/ontology'
import { useAtomValue } from 'jotai'
import { useEffect, useEffectEvent, useState } from 'react'
import { windowServerUrlAtom } from '@/atoms/window-state'
import type { TellProgress } from './use-progress'

/** By what they prepare. They go on while the page shows something else. */
const underWay = new Map<string, Promise<OntologyInitResult>>()

export interface Preparation {
  dataSourceId: string
  database: string
  tell: TellProgress
  onEnd: () => void
}

/** Makes a database ready for the semantic layer, one run at a time: a second one would empty its profiles. */
export function usePreparation({ dataSourceId, database, tell, onEnd }: Preparation) {
  const key = JSON.stringify([useAtomValue(windowServerUrlAtom), dataSourceId, database])
  const [isPreparing, setIsPreparing] = useState(() => underWay.has(key))

  async function follow(run: Promise<OntologyInitResult>, isWanted = () => true): Promise<void> {
    let error: string | undefined
    try {
      const answer = await run
      if ('error' in answer) error = answer.error
      else if (!answer.success) error = `${answer.errors} statements failed`
    } catch (failure) {
      error = errorText(failure)
    }
    if (!isWanted()) return
    if (error) tell.fail(error)
    setIsPreparing(false)
    onEnd()
  }

  function prepare(): void {
    setIsPreparing(true)
    tell.clear()
    const run = window.desktopApi
      .initOntology(database || undefined, dataSourceId)
      .finally(() => underWay.delete(key))
    underWay.set(key, run)
    void follow(run)
  }

  // Another database may have taken the page's place meanwhile: nothing of this one was done there.
  useEffect(
    () =>
      window.desktopApi.onOntologyInitProgress((event) => {
        if (underWay.has(key)) tell.event(event)
      }),
    [key, tell],
  )

  const resume = useEffectEvent((isWanted: () => boolean) => {
    const run = underWay.get(key)
    if (run) void follow(run, isWanted)
  })
  useEffect(() => {
    let isWanted = true
    resume(() => isWanted)
    return () => {
      isWanted = false
    }
  }, [])

  return { isPreparing, prepare }
}
