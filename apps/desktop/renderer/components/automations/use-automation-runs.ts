/*
 * Loads the history of one automation and keeps it in local state together with the id it belongs
 * to. Overlapping reads are numbered, and an answer counts only if no later read has begun.
 */
import { useAtomValue } from 'jotai'
import { useCallback, useEffect, useRef, useState } from 'react'
import { automationsAtom, automationTestsAtom } from '@/atoms/automations'
import { useAppShellContext } from '@/contexts/app-shell-context'
import type { ExecutionEntry } from '@/lib/automations/execution-entries'

/** The last runs, read anew whenever the list or a test tells that there may be more. */
export function useAutomationRuns(id: string) {
  const { automations } = useAppShellContext()
  const list = useAtomValue(automationsAtom)
  const test = useAtomValue(automationTestsAtom)[id]
  const [read, setRead] = useState<{ id: string; runs: ExecutionEntry[] }>()
  // A ref rather than state, because counting a request must not cause a render.
  const lastRequest = useRef(0)
  const reload = useCallback(async () => {
    const request = ++lastRequest.current
    const runs = await automations.getHistory(id)
    // If read 1 answers after read 2 has started, its number no longer matches and its runs are
    // dropped.
    if (request === lastRequest.current) setRead({ id, runs })
  }, [automations, id])
  // `list` and `test` aren't used inside; they are dependencies so that a change in either starts
  // a new read.
  useEffect(() => void reload(), [reload, list, test])
  // After `id` changes, the old runs are held back until the new ones arrive.
  return { runs: read?.id === id ? read.runs : [], reload }
}
