/*
 * Loads the list of knowledge bases and keeps the shared selection on one that is listed. A load
 * starts on mount, when the shared reload tick changes, or on refresh, and its answer sets list,
 * error and selection in one place.
 */
import { useAtom, useAtomValue } from 'jotai'
import { useEffect, useEffectEvent, useState } from 'react'
import { kbReloadTickAtom, selectedKbBaseIdAtom } from '@/atoms/knowledge-base'
import { kb, type KbAnswer, type KbBase } from '@/lib/warehouse/kb-tools'

/** All knowledge bases, of which one is selected as long as there is any. */
export function useKbBases() {
  const tick = useAtomValue(kbReloadTickAtom)
  const [selectedId, select] = useAtom(selectedKbBaseIdAtom)
  const [refreshes, setRefreshes] = useState(0)
  const [bases, setBases] = useState<KbBase[]>([])
  const [error, setError] = useState<string>()
  const [isLoading, setIsLoading] = useState(true)

  // As an effect event it sees the current selection, yet selecting another base does not start a
  // load.
  const take = useEffectEvent((answer: KbAnswer<KbBase[] | undefined>) => {
    setIsLoading(false)
    setError(answer.error)
    // After a failure the last list and the selection stay.
    if (answer.error !== undefined) return
    const listed = answer.data ?? []
    setBases(listed)
    if (!listed.some(({ id }) => id === selectedId)) select(listed[0]?.id ?? '')
  })
  useEffect(() => {
    let isWanted = true
    const load = async () => {
      setIsLoading(true)
      const answer = await kb<KbBase[] | undefined>('kb_list_bases')
      if (isWanted) take(answer)
    }
    void load()
    return () => {
      // An answer that arrives after a newer load began, or after unmount, is dropped.
      isWanted = false
    }
  }, [tick, refreshes])

  return { bases, error, isLoading, selectedId, select, refresh: () => setRefreshes((count) => count + 1) }
}
