/*
 * Registers two playground entries: a single row whose slots are switched by props, and a full
 * list whose search, activation and multi-selection can each be turned off. In the list, data goes
 * one way: the query and `isEmpty` cut the fixed groups down, the groups that are left are
 * flattened into one array, the interaction hook gets that array, and the rows take their state
 * and handlers back from the hook, item by item. Grouped or flat, the list draws the same filtered
 * items that the status line counts.
 */
import { Input } from '@lumet/ui/controls/Input'
import { Button } from '@lumet/ui/controls/Button'
import { Inbox, Search, Zap } from 'lucide-react'
import { useState } from 'react'
import { EntityList } from '@/components/entity-list/EntityList'
import { EntityListEmptyScreen } from '@/components/entity-list/EntityListEmptyScreen'
import { EntityRow } from '@/components/entity-list/EntityRow'
import { useEntityListInteractions } from '@/components/entity-list/use-entity-list-interactions'
import { entry } from '../entry'
import { CHATS, EntityBadges, EntityMenu, getId, SKILLS, SOURCES, type Entity } from '../sample-entities'

interface EntityRowDemoProps {
  title: string
  /**
   * Goes to the row's subtitle only while `showBadges` is off; with badges on, the same text moves
   * into the badge row.
   */
  subtitle: string
  showIcon: boolean
  showBadges: boolean
  showTrailing: boolean
  showMenu: boolean
  isSelected: boolean
  isInMultiSelect: boolean
  showSeparator: boolean
}

/**
 * The demo row has no list hook behind it, so these empty functions fill its `handlers`, and its
 * selected look comes from the props alone. The object sits outside of the component, so each
 * render passes the same one.
 */
const noHandlers = { onKeyDown: () => {}, onFocus: () => {}, onMouseDown: () => {} }

/**
 * Slots are filled with `flag && content`, so a flag that is off passes `false` and not an empty
 * element. Subtitle and badges exclude each other: with `showBadges` on and the text 'A short
 * description', `subtitle` is `false` and the badges carry the text.
 */
function EntityRowDemo({ title, subtitle, showSeparator, ...props }: EntityRowDemoProps) {
  return (
    <div role="listbox" aria-label="One row" className="w-80 rounded-lg border">
      <EntityRow
        rowId="sample"
        isTabStop
        handlers={noHandlers}
        icon={props.showIcon && <Zap className="size-3 text-accent" />}
        title={title}
        subtitle={!props.showBadges && subtitle}
        badges={props.showBadges && <EntityBadges type="MCP" text={subtitle} />}
        trailing={props.showTrailing && '3m'}
        menuContent={props.showMenu && <EntityMenu />}
        isSelected={props.isSelected}
        isInMultiSelect={props.isInMultiSelect}
        showSeparator={showSeparator}
      />
    </div>
  )
}

/**
 * The order here is the order on screen and, once flattened, the order that the hook gets. Ids
 * have to differ across the three groups, not only within one, since all rows are keyed by
 * `item.id` and can end up in a single flat group.
 */
const GROUPS = [
  { key: 'sessions', label: 'Sessions', items: CHATS },
  { key: 'sources', label: 'Sources', items: SOURCES },
  { key: 'skills', label: 'Skills', items: SKILLS },
]

interface MixedListProps {
  showGroups: boolean
  enableSearch: boolean
  enableMultiSelect: boolean
  /**
   * Decides just whether the hook gets an `onActivate`; with it off, the status line never names
   * an activated row.
   */
  enableKeyboard: boolean
  /**
   * Empties the groups before the search is applied. A typed query then changes no count, but it
   * still picks which of the two empty screens is shown.
   */
  isEmpty: boolean
}

/** All that a list can do: search, keys, and several selected rows. */
function MixedList({ showGroups, enableSearch, enableMultiSelect, enableKeyboard, isEmpty }: MixedListProps) {
  const [query, setQuery] = useState('')
  const [activated, setActivated] = useState<string>()
  // Put in the same form as the names at the comparison, so '  Git ' looks for 'git', and a query
  // of spaces alone filters nothing out. With search off, text still held in `query` no longer
  // counts, so a list without a search box is not cut down by something typed earlier.
  const wanted = enableSearch ? query.trim().toLowerCase() : ''
  // Copies each group with its matching items, so `GROUPS` itself stays as it is. Groups without a
  // match are dropped, or their labels would stand over nothing.
  const found = GROUPS.map((group) => ({
    ...group,
    items: isEmpty ? [] : group.items.filter(({ name }) => name.toLowerCase().includes(wanted)),
  })).filter(({ items }) => items.length > 0)
  // Keeps the order in which the rows are drawn, in both modes. If a search leaves two sessions
  // and one skill, this holds three items and the skill is at index 2.
  const items = found.flatMap((group) => group.items)
  const list = useEntityListInteractions({
    items,
    getId,
    // A note about an earlier activation goes away as soon as the hook reports a row as shown.
    onShow: () => setActivated(undefined),
    onActivate: enableKeyboard ? ({ name }: Entity) => setActivated(name) : undefined,
    multiSelect: enableMultiSelect,
  })
  // The hook is the only holder of the selection, so it is asked row by row instead of keeping a
  // second record here. Only items that passed the search are asked, so selected rows that the
  // search hides are not counted.
  const selected = items.filter((item) => list.getRowProps(item).isInMultiSelect)
  // With nothing to show, both modes pass an empty array of groups, never a group without items.
  // `searchInputProps` are spread before `value` and `onChange`, so the ones written here win over
  // any of the same name and the query stays in this component.
  return (
    <div className="flex h-[500px] w-80 flex-col gap-2 text-xs">
      <p role="status" className="flex h-6 items-center gap-2 text-muted-foreground">
        {items.length} items
        {list.isMultiSelectActive && <span className="text-accent">{selected.length} selected</span>}
        {activated && <span className="truncate text-success-text">Activated: {activated}</span>}
        {enableMultiSelect && (
          <Button size="sm" variant="link" className="ml-auto" onClick={list.selectAll}>
            Select all
          </Button>
        )}
      </p>
      <div className="flex min-h-0 flex-1 flex-col overflow-hidden rounded-lg border bg-navigator">
        <EntityList
          label="Entities"
          groups={showGroups ? found : items.length > 0 ? [{ key: 'all', items }] : []}
          getId={getId}
          activeId={list.activeId}
          header={
            enableSearch && (
              <Input
                {...list.searchInputProps}
                aria-label="Search"
                placeholder="Search entities..."
                className="m-2 w-auto"
                value={query}
                onChange={({ currentTarget }) => setQuery(currentTarget.value)}
              />
            )
          }
          emptyState={
            wanted ? (
              <EntityListEmptyScreen
                icon={<Search />}
                title="No results"
                description="Try a different search term."
              />
            ) : (
              <EntityListEmptyScreen
                icon={<Inbox />}
                title="Nothing here yet"
                description="Add sessions, sources, or skills to get started."
              />
            )
          }
          renderItem={(item, isFirstInGroup) => (
            <EntityRow
              key={item.id}
              {...list.getRowProps(item)}
              icon={<item.icon className="size-3 text-muted-foreground" />}
              title={item.name}
              badges={<EntityBadges {...item} />}
              menuContent={<EntityMenu />}
              showSeparator={!isFirstInGroup}
            />
          )}
        />
      </div>
    </div>
  )
}

/**
 * Prop names are plain strings and have to be spelled as in the props types above. Each variant
 * names only what it changes from the default values, such as `showGroups: false` for the flat
 * list.
 */
export const entityListKitComponents = [
  entry({
    id: 'entity-row',
    name: 'EntityRow',
    category: 'Entity Lists',
    description: 'One row of a list, with all that it can hold',
    component: EntityRowDemo,
    props: [
      { name: 'title', control: { type: 'string' }, defaultValue: 'Sample Entity' },
      { name: 'subtitle', control: { type: 'string' }, defaultValue: 'A short description' },
      { name: 'showIcon', control: { type: 'boolean' }, defaultValue: true },
      { name: 'showBadges', control: { type: 'boolean' }, defaultValue: true },
      { name: 'showTrailing', control: { type: 'boolean' }, defaultValue: false },
      { name: 'showMenu', control: { type: 'boolean' }, defaultValue: true },
      { name: 'isSelected', control: { type: 'boolean' }, defaultValue: false },
      { name: 'isInMultiSelect', control: { type: 'boolean' }, defaultValue: false },
      { name: 'showSeparator', control: { type: 'boolean' }, defaultValue: false },
    ],
    variants: [
      { name: 'Minimal', props: { showIcon: false, showBadges: false, showMenu: false } },
      { name: 'With a time', props: { showTrailing: true } },
      { name: 'Selected', props: { isSelected: true } },
    ],
  }),
  entry({
    id: 'entity-list-interactive',
    name: 'EntityList (Interactive)',
    category: 'Entity Lists',
    description: 'All kinds of entities in one list, with search, keys and several selected rows',
    component: MixedList,
    props: [
      { name: 'showGroups', control: { type: 'boolean' }, defaultValue: true },
      { name: 'enableSearch', control: { type: 'boolean' }, defaultValue: true },
      {
        name: 'enableMultiSelect',
        description: 'With Ctrl or Shift and a press',
        control: { type: 'boolean' },
        defaultValue: true,
      },
      {
        name: 'enableKeyboard',
        description: 'Enter activates a row',
        control: { type: 'boolean' },
        defaultValue: true,
      },
      { name: 'isEmpty', control: { type: 'boolean' }, defaultValue: false },
    ],
    variants: [
      { name: 'Flat list', props: { showGroups: false } },
      {
        name: 'Presses only',
        props: { enableSearch: false, enableMultiSelect: false, enableKeyboard: false },
      },
      { name: 'Empty', props: { isEmpty: true } },
    ],
  }),
]
