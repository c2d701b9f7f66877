import { useAtom, useSetAtom, useStore } from 'jotai'
import { useEffect } from 'react'
import { useAction } from '@/actions/use-action'
import { sessionSelection } from '@/atoms/entity-selection'
import { clearSessionSelectionAtom } from '@/navigation/session-list'
import type { SessionMeta } from '@/atoms/session-meta'
import { isMultiSelectActive, removeFromSelection } from '@/lib/multi-select'
import { getConversationKey } from '@/lib/sessions/renamed-sessions'
import { focusedSessionIdAtom } from '@/navigation/panel-stack'

/**
 * The selection follows what the window shows, and loses sessions that are gone. Of several, it loses those that a filter
 * or a search hides, too: nobody would know that they are deleted with the others.
 */
export function useShownSelection(listed: readonly SessionMeta[], selectAll: () => void): void {
  const store = useStore()
  const clear = useSetAtom(clearSessionSelectionAtom)
  const [selection, setSelection] = useAtom(sessionSelection.stateAtom)

  useEffect(() => {
    let shown: string | null | undefined
    const follow = () => {
      const id = store.get(focusedSessionIdAtom)
      const conversation = id && getConversationKey(id)
      // After its first answer a chat only takes another id.
      if (conversation === shown) return
      shown = conversation
      if (store.get(sessionSelection.stateAtom).selected !== id) clear()
    }
    follow()
    // Before the list is drawn for the new session, so that it is drawn once.
    return store.sub(focusedSessionIdAtom, follow)
  }, [store, clear])
  useEffect(() => {
    // A single one is what the window shows, also while the list is still on its way.
    if (!isMultiSelectActive(selection)) return
    const kept = new Set(listed.map(({ id }) => id))
    const gone = [...selection.selectedIds].filter((id) => !kept.has(id))
    if (gone.length === selection.selectedIds.size) clear()
    else setSelection((state) => removeFromSelection(state, gone))
  }, [listed, selection, setSelection, clear])

  useAction('navigator.selectAll', selectAll)
  useAction('navigator.clearSelection', clear, {
    enabled: () => isMultiSelectActive(store.get(sessionSelection.stateAtom)),
  })
}
