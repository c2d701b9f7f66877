import { useAtom, useAtomValue } from 'jotai'
import type { FilterMode } from '@/navigation/session-filter'
import { sessionFilterAtom, viewFiltersAtom } from '@/navigation/session-list'
import type { ViewFilters } from '@/navigation/stored-view-filters'

export type FilterKind = keyof ViewFilters

/** What narrows the shown list, and how to change it. */
export function useListFilters() {
  const place = useAtomValue(sessionFilterAtom)
  const [filters, change] = useAtom(viewFiltersAtom)
  /** Without a mode it narrows no more. */
  const set = (kind: FilterKind, id: string, mode?: FilterMode) =>
    change((all) => {
      const { [id]: _old, ...others } = all[kind]
      return { ...all, [kind]: mode ? { ...others, [id]: mode } : others }
    })
  return {
    filters,
    set,
    toggle: (kind: FilterKind, id: string, mode: FilterMode) =>
      set(kind, id, filters[kind][id] ? undefined : mode),
    /** All sessions of this place have it. */
    isPinned: (kind: FilterKind, id: string) =>
      (kind === 'statuses' && place?.kind === 'state' && place.stateId === id) ||
      (kind === 'labels' && place?.kind === 'label' && place.labelId === id),
    clear: () => change(() => ({ statuses: {}, labels: {} })),
  }
}
