import { ScrollArea } from '@lumet/ui/controls/ScrollArea'
import { useMemo, type ReactNode } from 'react'
import { CollapsibleGroupHeader } from './CollapsibleGroupHeader'
import { moveToOrFromHeader } from './group-header-keys'
import { ListChunk, toChunks } from './ListChunk'

export interface EntityListGroup<T> {
  key: string
  /** Without one, the group has no header. */
  label?: string
  /** None while the group is folded away. */
  items: readonly T[]
  /** How many items the folded group hides. */
  collapsedCount?: number
}

export interface EntityListProps<T> {
  groups: readonly EntityListGroup<T>[]
  getId: (item: T) => string
  /** Gives rows with keys. */
  renderItem: (item: T, isFirstInGroup: boolean) => ReactNode
  label: string
  /** Its row is always there, so that it can take the focus. */
  activeId?: string
  /** In place of the rows when there are none. */
  emptyState?: ReactNode
  /** Above the rows; it does not scroll. */
  header?: ReactNode
  /** Makes the groups foldable. */
  onToggleCollapse?: (key: string) => void
  onCollapseAll?: () => void
  onExpandAll?: () => void
}

/** The header of a group, or a row. */
type Line<T> = { group: EntityListGroup<T> } | { item: T; id: string; isFirstInGroup: boolean }

const CHUNK_SIZE = 40
const HEADER_HEIGHT = 36
const ROW_HEIGHT = 44

/** The rows of a navigator's list, in groups. However long it is, only what is near the view is drawn. */
export function EntityList<T>(props: EntityListProps<T>) {
  const { groups, getId, renderItem, activeId, emptyState, header } = props
  const chunks = useMemo(() => toChunks(toLines(groups, getId), CHUNK_SIZE), [groups, getId])
  const renderLine = (line: Line<T>) =>
    'group' in line ? (
      <GroupHeader key={`group:${line.group.key}`} {...props} group={line.group} />
    ) : (
      renderItem(line.item, line.isFirstInGroup)
    )
  return (
    <div className="flex min-h-0 flex-1 flex-col">
      {header}
      {chunks.length === 0 && emptyState ? (
        emptyState
      ) : (
        <ScrollArea className="flex-1">
          <div
            role="listbox"
            aria-label={props.label}
            aria-multiselectable
            className="pb-2"
            onKeyDown={moveToOrFromHeader}
          >
            {chunks.map((lines, i) => (
              <ListChunk
                key={i}
                estimatedHeight={sumHeights(lines)}
                isKept={i === 0 || lines.some((line) => 'id' in line && line.id === activeId)}
              >
                {() => lines.map(renderLine)}
              </ListChunk>
            ))}
          </div>
        </ScrollArea>
      )}
    </div>
  )
}

function toLines<T>(groups: readonly EntityListGroup<T>[], getId: (item: T) => string): Line<T>[] {
  return groups.flatMap((group): Line<T>[] => [
    ...(group.label ? [{ group }] : []),
    ...group.items.map((item, i) => ({ item, id: getId(item), isFirstInGroup: i === 0 })),
  ])
}

const sumHeights = <T,>(lines: Line<T>[]) =>
  lines.reduce((sum, line) => sum + ('group' in line ? HEADER_HEIGHT : ROW_HEIGHT), 0)

function GroupHeader<T>({ group, ...props }: EntityListProps<T> & { group: EntityListGroup<T> }) {
  const { onToggleCollapse, onCollapseAll, onExpandAll } = props
  const { key, label, collapsedCount } = group
  if (!onToggleCollapse) {
    return (
      <div className="px-4 pt-3 pb-1.5 text-2xs font-medium tracking-wider text-muted-foreground uppercase select-none">
        {label}
      </div>
    )
  }
  return (
    <CollapsibleGroupHeader
      label={label ?? ''}
      collapsedCount={collapsedCount}
      onToggle={() => onToggleCollapse(key)}
      onCollapseAll={onCollapseAll}
      onExpandAll={onExpandAll}
    />
  )
}
