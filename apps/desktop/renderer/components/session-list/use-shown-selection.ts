import { useAtom, useAtomValue, useSetAtom, useStore } from 'jotai'
import { useEffect } from 'react'
import { useAction } from '@/actions/use-action'
import { sessionSelection } from '@/atoms/entity-selection'
import { clearSessionSelectionAtom } from '@/navigation/session-list'
import type { SessionMeta } from '@/atoms/session-meta'
import { sessionMetaMapAtom } from '@/atoms/sessions'
import { isMultiSelectActive, removeFromSelection } from '@/lib/multi-select'
import { focusedSessionIdAtom } from '@/navigation/panel-stack'

/**
 * The selection follows what the window shows, and loses sessions that are gone. Of several, it loses those that a filter
 * or a search hides, too: nobody would know that they are deleted with the others.
 */
export function useShownSelection(listed: readonly SessionMeta[], selectAll: () => void): void {
  const store = useStore()
  const metas = useAtomValue(sessionMetaMapAtom)
  const clear = useSetAtom(clearSessionSelectionAtom)
  const [selection, setSelection] = useAtom(sessionSelection.stateAtom)

  useEffect(() => {
    const follow = () => {
      if (store.get(sessionSelection.stateAtom).selected !== store.get(focusedSessionIdAtom)) clear()
    }
    follow()
    // Before the list is drawn for the new session, so that it is drawn once.
    return store.sub(focusedSessionIdAtom, follow)
  }, [store, clear])
  useEffect(() => {
    const isMulti = isMultiSelectActive(selection)
    const kept = isMulti ? new Set(listed.map(({ id }) => id)) : metas
    const gone = [...selection.selectedIds].filter((id) => !kept.has(id))
    if (isMulti && gone.length === selection.selectedIds.size) clear()
    else setSelection((state) => removeFromSelection(state, gone))
  }, [metas, listed, selection, setSelection, clear])

  useAction('navigator.selectAll', selectAll)
  useAction('navigator.clearSelection', clear, {
    enabled: () => isMultiSelectActive(store.get(sessionSelection.stateAtom)),
  })
}
