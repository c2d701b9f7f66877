import { flattenLabels } from '@lumet/shared/labels/label-tree'
import type { ChatMatchInfo } from '@/atoms/shell-types'
import * as storage from '@/lib/storage/local-storage'
import { createInitialState, singleSelect } from '@/lib/multi-select'
import { serializeSessionFilterForScope, type FilterEntry } from './session-filter'
import type { ChatGroupingMode } from './session-groups'
import { navigationStateAtom } from './current-view'
import type { SessionFilter } from './navigation-types'
import { focusedSessionIdAtom } from './panel-stack'
import {
  loadViewFiltersMap,
  NO_FILTERS,
  readViewFiltersMap,
  type ViewFilters,
  type ViewFiltersMap,
} from './stored-view-filters'
import { atom } from 'jotai'
import { sessionSelection } from '@/atoms/entity-selection'
import { labelsAtom, sessionStatusesAtom } from '@/atoms/page-cells'
import { windowWorkspaceIdAtom } from '@/atoms/window-state'

export interface SessionSearch {
  /** The search field is open. */
  isActive: boolean
  query: string
}

const CLOSED: SessionSearch = { isActive: false, query: '' }
const heldSearchAtom = atom({ workspaceId: null as string | null, search: CLOSED })

/** What is searched in the session list. A change of workspace ends it. */
export const sessionSearchAtom = atom(
  (get) => {
    const { workspaceId, search } = get(heldSearchAtom)
    return workspaceId === get(windowWorkspaceIdAtom) ? search : CLOSED
  },
  (get, set, search: SessionSearch | null) =>
    set(heldSearchAtom, { workspaceId: get(windowWorkspaceIdAtom), search: search ?? CLOSED }),
)

/** What the chat on show found in itself, while it is searched. */
export const chatMatchInfoAtom = atom<ChatMatchInfo | null>(null)

const GROUPING_MODES: readonly unknown[] = ['none', 'date', 'status'] satisfies ChatGroupingMode[]
const heldGroupingModeAtom = atom<ChatGroupingMode | null>(null)

export const chatGroupingModeAtom = atom(
  (get): ChatGroupingMode => {
    const held = get(heldGroupingModeAtom)
    if (held) return held
    const stored = storage.get<unknown>(storage.KEYS.chatGroupingMode, null)
    return GROUPING_MODES.includes(stored) ? (stored as ChatGroupingMode) : 'date'
  },
  (_get, set, mode: ChatGroupingMode) => {
    storage.set(storage.KEYS.chatGroupingMode, mode)
    set(heldGroupingModeAtom, mode)
  },
)

const heldViewFiltersAtom = atom<{ workspaceId: string; map: ViewFiltersMap } | null>(null)

const viewFiltersMapAtom = atom((get): ViewFiltersMap => {
  const workspaceId = get(windowWorkspaceIdAtom)
  if (!workspaceId) return loadViewFiltersMap()
  const held = get(heldViewFiltersAtom)
  if (held?.workspaceId === workspaceId) return held.map
  return readViewFiltersMap(workspaceId)
})

/** Where the window's list of sessions is; null while it shows another list. */
export const sessionFilterAtom = atom((get): SessionFilter | null => {
  const state = get(navigationStateAtom)
  return state.navigator === 'sessions' ? state.filter : null
})

/** What was deleted narrows nothing any more. All count until the list of them is there. */
const keepKnown = (entry: FilterEntry, known: { id: string }[]): FilterEntry =>
  known.length === 0
    ? entry
    : Object.fromEntries(Object.entries(entry).filter(([id]) => known.some((each) => each.id === id)))

/** The filters of the place that is shown. Each place and workspace remembers its own. */
export const viewFiltersAtom = atom(
  (get): ViewFilters => {
    const filter = get(sessionFilterAtom)
    const filters = filter && get(viewFiltersMapAtom)[serializeSessionFilterForScope(filter)]
    if (!filters) return NO_FILTERS
    return {
      statuses: keepKnown(filters.statuses, get(sessionStatusesAtom)),
      labels: keepKnown(filters.labels, flattenLabels(get(labelsAtom))),
    }
  },
  (get, set, change: (filters: ViewFilters) => ViewFilters) => {
    const [workspaceId, filter] = [get(windowWorkspaceIdAtom), get(sessionFilterAtom)]
    if (!workspaceId || !filter) return
    const map = {
      ...get(viewFiltersMapAtom),
      [serializeSessionFilterForScope(filter)]: change(get(viewFiltersAtom)),
    }
    set(heldViewFiltersAtom, { workspaceId, map })
    storage.set(storage.KEYS.viewFilters, map, workspaceId)
  },
)

/** Selects just the session that the window shows. */
export const clearSessionSelectionAtom = atom(null, (get, set) => {
  const shown = get(focusedSessionIdAtom)
  set(sessionSelection.stateAtom, shown ? singleSelect(shown, -1) : createInitialState())
})
