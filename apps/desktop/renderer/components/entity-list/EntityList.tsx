import { ScrollArea } from '@lumet/ui/controls/ScrollArea'
import { cn } from '@lumet/ui/lib/cn'
import { Fragment, type ReactNode, type Ref } from 'react'
import { CollapsibleGroupHeader } from './CollapsibleGroupHeader'
import { moveToOrFromHeader } from './group-header-keys'

export interface EntityListGroup<T> {
  key: string
  /** Without one, the group has no header. */
  label?: string
  /** None while the group is folded away. */
  items: readonly T[]
  collapsible?: boolean
  /** How many items the folded group hides. */
  collapsedCount?: number
}

export interface EntityListProps<T> {
  groups: readonly EntityListGroup<T>[]
  /** Gives rows with keys. */
  renderItem: (item: T, isFirstInGroup: boolean) => ReactNode
  label: string
  multiSelect?: boolean
  /** In place of the rows when there are none. */
  emptyState?: ReactNode
  /** Above the rows; it does not scroll. */
  header?: ReactNode
  /** After the last row. */
  footer?: ReactNode
  viewportRef?: Ref<HTMLDivElement>
  className?: string
  collapsedGroups?: ReadonlySet<string>
  onToggleCollapse?: (key: string) => void
  onCollapseAll?: () => void
  onExpandAll?: () => void
}

/** The rows of a navigator's list, in groups that can be folded. */
export function EntityList<T>(props: EntityListProps<T>) {
  const { groups, renderItem, emptyState, header, footer, onToggleCollapse } = props
  const isEmpty = groups.every(({ items, collapsedCount }) => items.length === 0 && !collapsedCount)
  return (
    <div className={cn('flex min-h-0 flex-1 flex-col', props.className)}>
      {header}
      {isEmpty && emptyState ? (
        emptyState
      ) : (
        <ScrollArea className="flex-1" viewportRef={props.viewportRef}>
          <div
            role="listbox"
            aria-label={props.label}
            aria-multiselectable={props.multiSelect || undefined}
            className="pb-2"
            onKeyDown={moveToOrFromHeader}
          >
            {groups.map((group) => (
              <Fragment key={group.key}>
                {group.label && group.collapsible && onToggleCollapse ? (
                  <CollapsibleGroupHeader
                    label={group.label}
                    isCollapsed={props.collapsedGroups?.has(group.key) ?? false}
                    collapsedCount={group.collapsedCount ?? 0}
                    onToggle={() => onToggleCollapse(group.key)}
                    onCollapseAll={props.onCollapseAll}
                    onExpandAll={props.onExpandAll}
                  />
                ) : (
                  group.label && <SectionHeader>{group.label}</SectionHeader>
                )}
                {group.items.map((item, i) => renderItem(item, i === 0))}
              </Fragment>
            ))}
          </div>
          {footer}
        </ScrollArea>
      )}
    </div>
  )
}

function SectionHeader({ children }: { children: ReactNode }) {
  return (
    <div className="px-4 pt-3 pb-1.5 text-2xs font-medium tracking-wider text-muted-foreground uppercase select-none">
      {children}
    </div>
  )
}
