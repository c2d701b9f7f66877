/** What is selected in a list. Each change gives a new state, or the same one when nothing changes. */
export interface MultiSelectState {
  /** The item that is shown and has the keyboard. */
  selected: string | null
  /** In the order in which they were selected. */
  selectedIds: ReadonlySet<string>
  /** From here ranges extend. */
  anchorId: string | null
  /** Where the anchor stood last; the list may have changed since. */
  anchorIndex: number
}

const EMPTY: MultiSelectState = { selected: null, selectedIds: new Set(), anchorId: null, anchorIndex: -1 }

export const createInitialState = (): MultiSelectState => EMPTY

export function singleSelect(id: string, index: number): MultiSelectState {
  return { selected: id, selectedIds: new Set([id]), anchorId: id, anchorIndex: index }
}

/** The last selected item stays selected. */
export function toggleSelect(state: MultiSelectState, id: string, index: number): MultiSelectState {
  const selectedIds = new Set(state.selectedIds)
  const isRemoval = selectedIds.delete(id)
  if (isRemoval && selectedIds.size === 0) return state
  if (!isRemoval) selectedIds.add(id)
  const selected = !isRemoval ? id : state.selected === id ? first(selectedIds) : state.selected
  return { selected, selectedIds, anchorId: id, anchorIndex: index }
}

/** Selects all between the anchor and the target, and nothing else. */
export function rangeSelect(
  state: MultiSelectState,
  targetIndex: number,
  ids: readonly string[],
): MultiSelectState {
  if (ids.length === 0) return state
  const target = Math.min(Math.max(targetIndex, 0), ids.length - 1)
  const anchorIndex = findAnchor(state, ids) ?? target
  const range = ids.slice(Math.min(anchorIndex, target), Math.max(anchorIndex, target) + 1)
  return {
    selected: ids[target]!,
    selectedIds: new Set(range),
    anchorId: state.anchorId ?? ids[anchorIndex]!,
    anchorIndex,
  }
}

function findAnchor({ anchorId, anchorIndex }: MultiSelectState, ids: readonly string[]): number | undefined {
  if (anchorId === null) return undefined
  const index = ids[anchorIndex] === anchorId ? anchorIndex : ids.indexOf(anchorId)
  return index < 0 ? undefined : index
}

export function selectAll(ids: readonly string[]): MultiSelectState {
  return ids.length > 0 ? { ...singleSelect(ids[0]!, 0), selectedIds: new Set(ids) } : EMPTY
}

/** Only the active item stays selected. */
export function clearMultiSelect({ selected, anchorIndex }: MultiSelectState): MultiSelectState {
  return selected === null ? EMPTY : singleSelect(selected, anchorIndex)
}

/** For items that are gone. */
export function removeFromSelection(state: MultiSelectState, ids: readonly string[]): MultiSelectState {
  const gone = new Set(ids.filter((id) => state.selectedIds.has(id) || state.anchorId === id))
  if (gone.size === 0) return state
  const selectedIds = new Set([...state.selectedIds].filter((id) => !gone.has(id)))
  const isActiveGone = state.selected !== null && gone.has(state.selected)
  const selected = isActiveGone ? first(selectedIds) : state.selected
  const anchorId = state.anchorId !== null && gone.has(state.anchorId) ? selected : state.anchorId
  return { ...state, selected, selectedIds, anchorId }
}

/** For an item that goes on under another id. */
export function renameInSelection(state: MultiSelectState, formerId: string, id: string): MultiSelectState {
  if (!state.selectedIds.has(formerId)) return state
  const rename = <Id extends string | null>(each: Id) => (each === formerId ? id : each)
  return {
    ...state,
    selected: rename(state.selected),
    selectedIds: new Set([...state.selectedIds].map(rename)),
    anchorId: rename(state.anchorId),
  }
}

export const isMultiSelectActive = ({ selectedIds }: MultiSelectState) => selectedIds.size > 1

const first = (ids: ReadonlySet<string>): string | null => [...ids][0] ?? null
