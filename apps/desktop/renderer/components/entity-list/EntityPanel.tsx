/*
 * Joins a grouped list to its selection, its keyboard actions and the page shown. The groups are
 * flattened into one run of items for the selection hooks, while `EntityList` draws them still
 * grouped. Each row then merges its looks from `mapItem` with the interaction props from
 * `getRowProps`.
 */
import { useSetAtom } from 'jotai'
import type { ReactNode } from 'react'
import { useAction } from '@/actions/use-action'
import type { EntitySelection } from '@/atoms/entity-selection'
import { clearMultiSelect } from '@/lib/multi-select'
import { EntityList, type EntityListGroup } from './EntityList'
import { EntityRow, type EntityRowProps } from './EntityRow'
import { useEntityListInteractions } from './use-entity-list-interactions'
import { useFollowedSelection } from './use-followed-selection'

export type EntityPanelItem = Pick<
  EntityRowProps,
  'icon' | 'title' | 'isDimmed' | 'badges' | 'trailing' | 'controls' | 'menuContent' | 'hideMoreButton'
>

export interface EntityPanelProps<T> {
  groups: readonly EntityListGroup<T>[]
  getId: (item: T) => string
  mapItem: (item: T) => EntityPanelItem
  selection: EntitySelection
  /** The item whose page is shown. */
  selectedId: string | null
  onItemClick: (item: T) => void
  label: string
  emptyState?: ReactNode
  /** The body of the menu that a right-click on several selected items opens. */
  multiSelectMenu?: ReactNode
}

/** A whole list, made from what each item looks like. */
export function EntityPanel<T>(props: EntityPanelProps<T>) {
  const { groups, getId, mapItem, selection, selectedId, onItemClick } = props
  // A folded group comes with no `items`, so what it hides is not among the items that the hooks
  // below work on.
  const items = groups.flatMap(({ items }) => items)
  useFollowedSelection(selection, items.map(getId), selectedId)
  // Showing an item and activating it are the same here: both call `onItemClick`.
  const list = useEntityListInteractions({
    items,
    getId,
    onShow: onItemClick,
    onActivate: onItemClick,
    multiSelect: true,
    selection,
  })
  const setSelection = useSetAtom(selection.stateAtom)
  useAction('navigator.selectAll', list.selectAll)
  useAction('navigator.clearSelection', () => setSelection(clearMultiSelect), {
    enabled: () => list.isMultiSelectActive,
  })
  return (
    <EntityList
      groups={groups}
      label={props.label}
      getId={getId}
      activeId={list.activeId}
      emptyState={props.emptyState}
      renderItem={(item, isFirstInGroup) => {
        const row = list.getRowProps(item)
        // While several rows are selected, `isSelected` is false even for the item whose page was
        // shown, and `isInMultiSelect` marks the rows instead. A row outside the multi-selection
        // passes undefined as its context menu, which makes `EntityRow` fall back to the row's own
        // `menuContent`.
        return (
          <EntityRow
            key={getId(item)}
            {...mapItem(item)}
            {...row}
            contextMenuContent={row.isInMultiSelect ? props.multiSelectMenu : undefined}
            isSelected={!list.isMultiSelectActive && getId(item) === selectedId}
            showSeparator={!isFirstInGroup}
          />
        )
      }}
    />
  )
}
