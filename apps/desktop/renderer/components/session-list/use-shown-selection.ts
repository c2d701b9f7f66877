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
  const shownId = useAtomValue(focusedSessionIdAtom)
  const metas = useAtomValue(sessionMetaMapAtom)
  const clear = useSetAtom(clearSessionSelectionAtom)
  const setSelection = useSetAtom(sessionSelection.stateAtom)

  useEffect(() => {
    if (store.get(sessionSelection.stateAtom).selected !== shownId) clear()
  }, [store, shownId, clear])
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
