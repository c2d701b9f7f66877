import { useStore } from 'jotai'
import { useEffect, useEffectEvent } from 'react'
import type { EntitySelection } from '@/atoms/entity-selection'
import { removeFromSelection, singleSelect } from '@/lib/multi-select'

/** The selection follows what the window shows, and loses items that are gone, or another workspace's. */
export function useFollowedSelection(
  { stateAtom, useIsMultiSelectActive }: EntitySelection,
  ids: readonly string[],
  shownId: string | null,
): void {
  const store = useStore()
  const isMulti = useIsMultiSelectActive()
  const listedId = shownId !== null && ids.includes(shownId) ? shownId : null
  useEffect(() => {
    store.set(stateAtom, (state) =>
      removeFromSelection(
        state,
        [...state.selectedIds].filter((id) => !ids.includes(id)),
      ),
    )
  }, [store, stateAtom, ids])
  const follow = useEffectEvent(() => {
    if (listedId !== null && store.get(stateAtom).selected !== listedId) {
      store.set(stateAtom, singleSelect(listedId, -1))
    }
  })
  useEffect(() => follow(), [listedId])
  // Of several, the one that was marked last stays selected, which need not be the one on show.
  useEffect(() => {
    if (!isMulti) follow()
  }, [isMulti])
}
