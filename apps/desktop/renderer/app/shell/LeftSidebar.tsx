/*
 * Draws a sidebar list from a tree of entries and keeps no state of its own. LeftSidebar maps the
 * entries to rules and link entries, and a link entry with children draws them in a collapsible
 * section. That section holds either LeftSidebar again, as a nested list, or a sortable list when
 * the entry carries a sortable setting. The same getSidebarItemProps function goes down through
 * all of these, so nested buttons get their keyboard props from the same source as the top ones.
 */
import { Fragment, type ComponentProps } from 'react'
import { useTranslation } from 'react-i18next'
import { AnimatedCollapsibleContent } from '@/components/ui/AnimatedCollapsibleContent'
import { LazySortableList } from '@/components/ui/LazySortableList'
import { isSeparatorItem, type LinkItem, type SidebarItem } from './sidebar-items'
import { SidebarButton } from './SidebarButton'
import { SidebarItemMenu } from './SidebarItemMenu'

export interface LeftSidebarProps {
  items: SidebarItem[]
  /** What the keyboard needs of each entry's button. */
  getSidebarItemProps: (id: string) => ComponentProps<'button'>
  /** The list is the section of an entry. */
  isNested?: boolean
}

/** Draws what it is given: which entries there are, and which are open, its caller knows. */
export function LeftSidebar({ items, getSidebarItemProps, isNested = false }: LeftSidebarProps) {
  const { t } = useTranslation()
  // Nested entries slide in one after another: index 0 waits 10 ms, index 3 waits 10 + 3 * 25 = 85
  // ms. Rules count in the index too, so an entry after a rule waits one step longer.
  return (
    <nav
      aria-label={t(isNested ? 'sidebar.subNavigation' : 'sidebar.mainNavigation')}
      className="flex flex-col gap-px"
    >
      {items.map((item, index) =>
        isSeparatorItem(item) ? (
          <Rule key={item.id} />
        ) : (
          <div
            key={item.id}
            className={isNested ? 'animate-slide-in' : undefined}
            style={isNested ? { animationDelay: `${10 + index * 25}ms` } : undefined}
          >
            <LinkEntry item={item} getSidebarItemProps={getSidebarItemProps} />
          </div>
        ),
      )}
    </nav>
  )
}

const Rule = () => <hr aria-hidden className="mx-2.5 my-1 border-border" />

interface EntryProps extends Pick<LeftSidebarProps, 'getSidebarItemProps'> {
  item: LinkItem
}

function LinkEntry({ item, getSidebarItemProps }: EntryProps) {
  // Missing children count as an empty list, and an empty list gets no section even if the entry
  // is expandable. The outer group/section class is what SidebarButton's label reacts to, so
  // hovering a child also shows the label of its parent.
  const { items = [], sortable } = item
  return (
    <div className="group/section">
      <SidebarItemMenu item={item}>
        <SidebarButton item={item} {...getSidebarItemProps(item.id)} />
      </SidebarItemMenu>
      {item.expandable && items.length > 0 && (
        <AnimatedCollapsibleContent isOpen={item.expanded === true}>
          {/* In line with the chevron. */}
          <div className="mt-0.5 mb-2 ml-4 border-l pl-1.5">
            {sortable ? (
              <SortableStatusList
                items={items}
                onReorder={sortable.onReorder}
                getSidebarItemProps={getSidebarItemProps}
              />
            ) : (
              <LeftSidebar isNested items={items} getSidebarItemProps={getSidebarItemProps} />
            )}
          </div>
        </AnimatedCollapsibleContent>
      )}
    </div>
  )
}

interface SortableStatusListProps extends Pick<LeftSidebarProps, 'items' | 'getSidebarItemProps'> {
  /**
   * Gets the ids of the movable entries only, in their new order and cut to what follows the last
   * colon.
   */
  onReorder: (ids: string[]) => void
}

/** What stands before the first rule can be moved; the rest keeps its place. */
function SortableStatusList({ items, onReorder, getSidebarItemProps }: SortableStatusListProps) {
  const { t } = useTranslation()
  // For entries A, B, rule, C this is 2, so A and B can be moved and C is fixed. Without a rule it
  // is -1 and everything can be moved; with a rule in first place it is 0 and nothing can.
  const end = items.findIndex(isSeparatorItem)
  const links = (part: SidebarItem[]) => part.filter((item): item is LinkItem => !isSeparatorItem(item))
  const [movable, fixed] =
    end < 0 ? [links(items), []] : [links(items.slice(0, end)), links(items.slice(end))]
  // Shared by both parts, so fixed and movable entries look and behave alike. Children of these
  // entries are not drawn.
  const draw = (item: LinkItem) => (
    <SidebarItemMenu item={item}>
      <SidebarButton item={item} {...getSidebarItemProps(item.id)} />
    </SidebarItemMenu>
  )
  // An id such as "x:y:z" is reported as "z", and an id without a colon as it is, since
  // lastIndexOf then gives -1 and the slice starts at 0. The overlay is a bare button without menu
  // or keyboard props, because it is only a picture of the entry in motion. Links drops every
  // rule, so one is drawn again before the fixed part, if there is one.
  return (
    <nav aria-label={t('sidebar.subNavigation')}>
      <LazySortableList
        items={movable}
        getName={({ title }) => title}
        onReorder={(sorted) => onReorder(sorted.map(({ id }) => id.slice(id.lastIndexOf(':') + 1)))}
        renderItem={draw}
        renderOverlay={(item) => <SidebarButton item={item} />}
        className="flex flex-col gap-px"
      />
      {fixed.length > 0 && <Rule />}
      {fixed.map((item) => (
        <Fragment key={item.id}>{draw(item)}</Fragment>
      ))}
    </nav>
  )
}
