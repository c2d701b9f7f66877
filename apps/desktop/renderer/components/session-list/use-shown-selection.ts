import { useAtomValue, useSetAtom, useStore } from 'jotai'
import { useEffect } from 'react'
import { useAction } from '@/actions/use-action'
import { sessionSelection } from '@/atoms/entity-selection'
import { clearSessionSelectionAtom } from '@/navigation/session-list'
import { sessionMetaMapAtom } from '@/atoms/sessions'
import { isMultiSelectActive, removeFromSelection } from '@/lib/multi-select'
import { focusedSessionIdAtom } from '@/navigation/panel-stack'

/** The selection follows what the window shows, and loses sessions that are gone. */
export function useShownSelection(selectAll: () => void): void {
  const store = useStore()
  const metas = useAtomValue(sessionMetaMapAtom)
  const clear = useSetAtom(clearSessionSelectionAtom)
  const setSelection = useSetAtom(sessionSelection.stateAtom)

  useEffect(() => {
    const follow = () => {
      if (store.get(sessionSelection.stateAtom).selected !== store.get(focusedSessionIdAtom)) clear()
    }
    follow()
    // Before the list is drawn for the new session, so that it is drawn once.
    return store.sub(focusedSessionIdAtom, follow)
  }, [store, clear])
  useEffect(() => {
    setSelection((state) =>
      removeFromSelection(
        state,
        [...state.selectedIds].filter((id) => !metas.has(id)),
      ),
    )
  }, [metas, setSelection])

  useAction('navigator.selectAll', selectAll)
  useAction('navigator.clearSelection', clear, {
    enabled: () => isMultiSelectActive(store.get(sessionSelection.stateAtom)),
  })
}
