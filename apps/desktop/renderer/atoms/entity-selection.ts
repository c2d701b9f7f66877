import { atom, useAtomValue } from 'jotai'
import { createInitialState, isMultiSelectActive } from '@/lib/multi-select'

/** The selection of one kind of list, for the list itself and for those who act on what is selected. */
export function createEntitySelection() {
  const stateAtom = atom(createInitialState())
  const idsAtom = atom((get) => get(stateAtom).selectedIds)
  const isMultiAtom = atom((get) => isMultiSelectActive(get(stateAtom)))
  return {
    stateAtom,
    useSelectedIds: () => useAtomValue(idsAtom),
    useIsMultiSelectActive: () => useAtomValue(isMultiAtom),
  }
}

export type EntitySelection = ReturnType<typeof createEntitySelection>
export const sessionSelection = createEntitySelection()
export const sourceSelection = createEntitySelection()
export const skillSelection = createEntitySelection()
export const automationSelection = createEntitySelection()
