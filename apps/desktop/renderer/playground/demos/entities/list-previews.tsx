/*
 * Draws still previews of rows and lists, whose look is set by props and whose row handlers do
 * nothing. The list previews choose groups, a selected index and sometimes an empty state, and
 * hand them to StillList. That flattens the groups to number the rows, then fills each row through
 * describeEntity. EntityRowPreview stands apart and builds a single row straight from its
 * switches.
 */
import { DatabaseZap, Zap } from 'lucide-react'
import type { ReactNode } from 'react'
import { EntityList, type EntityListGroup } from '@/components/entity-list/EntityList'
import { EntityListEmptyScreen } from '@/components/entity-list/EntityListEmptyScreen'
import { EntityRow } from '@/components/entity-list/EntityRow'
import { CutText, ChipBadge, describeEntity, MockAvatar, MockMenuItems, SOURCE_TYPES } from './entity-rows'
import { sampleSessions, sampleSkills, sampleSources, type MockEntity } from './sample-entities'

const noHandlers = { onKeyDown: () => {}, onFocus: () => {}, onMouseDown: () => {} }

export interface EntityRowPreviewProps {
  title: string
  /**
   * Fills the badges slot on its own when showBadges is off.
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

export function EntityRowPreview(props: EntityRowPreviewProps) {
  // What remains in row is the title, the two selection flags and showSeparator, which are passed
  // to EntityRow under the same names. A new preview prop would be passed on too unless it is
  // taken out here.
  const { subtitle, showIcon, showBadges, showTrailing, showMenu, ...row } = props
  return (
    <div role="listbox" aria-label="One row" className="w-80 rounded-lg border">
      <EntityRow
        {...row}
        rowId="sample"
        isTabStop
        handlers={noHandlers}
        icon={showIcon && <MockAvatar icon={Zap} label="Entity" className="text-accent" />}
        badges={
          (showBadges || subtitle) && (
            <>
              {showBadges && <ChipBadge {...SOURCE_TYPES.mcp} />}
              <CutText>{subtitle}</CutText>
            </>
          )
        }
        trailing={showTrailing && '3m'}
        menuContent={showMenu && <MockMenuItems />}
      />
    </div>
  )
}

/**
 * With the kind in the key, ids need to be unique only within one kind: github becomes
 * source-github.
 */
const keyOf = ({ kind, id }: MockEntity) => `${kind}-${id}`

interface StillListProps {
  label: string
  groups: EntityListGroup<MockEntity>[]
  /** Counted through all groups. */
  selectedIndex: number
  /**
   * A count from the top, not an index: 2 marks rows 0 and 1, and 0 marks none.
   */
  multiSelected?: number
  /**
   * Left undefined, it becomes true by describeEntity's own default, which gives sessions their
   * short row.
   */
  isAmongOthers?: boolean
  emptyState?: ReactNode
}

/** A list that only shows what it is given. */
function StillList({ label, groups, selectedIndex, multiSelected = 0, ...props }: StillListProps) {
  // Flattened in group order, so one index runs through all groups. With two items in each group,
  // index 2 is the first item of the second group.
  const items = groups.flatMap((group) => group.items)
  return (
    <div className="flex h-[480px] w-80 flex-col overflow-hidden rounded-lg border bg-navigator">
      <EntityList
        label={label}
        groups={groups}
        getId={keyOf}
        emptyState={props.emptyState}
        renderItem={(item, isFirstInGroup) => {
          // indexOf compares by identity, so the groups must hold each object once; a repeated one
          // would get its first position both times. A selectedIndex of -1 selects no row, yet
          // Math.max still makes row 0 the tab stop, so the list can be reached by keyboard.
          const index = items.indexOf(item)
          return (
            <div key={keyOf(item)} {...(item.kind === 'session' && { 'data-session-id': item.id })}>
              <EntityRow
                rowId={keyOf(item)}
                isTabStop={index === Math.max(0, selectedIndex)}
                handlers={noHandlers}
                isSelected={index === selectedIndex}
                isInMultiSelect={index < multiSelected}
                showSeparator={!isFirstInGroup}
                {...describeEntity(item, props.isAmongOthers)}
              />
            </div>
          )
        }}
      />
    </div>
  )
}

/**
 * No items gives no groups, rather than one group without items, which matches what
 * MixedEntityListPreview passes for showEmpty.
 */
const all = (items: readonly MockEntity[]): EntityListGroup<MockEntity>[] =>
  items.length > 0 ? [{ key: 'all', items }] : []

interface SelectedProps {
  selectedIndex: number
}

/**
 * With isAmongOthers false, the rows show labels and the spinner, which the mixed list leaves out.
 * showMultiSelect marks the first two rows, whatever selectedIndex is.
 */
export const SessionEntityListPreview = ({
  selectedIndex,
  showMultiSelect,
}: SelectedProps & { showMultiSelect: boolean }) => (
  <StillList
    label="Sessions"
    groups={all(sampleSessions)}
    selectedIndex={selectedIndex}
    multiSelected={showMultiSelect ? 2 : 0}
    isAmongOthers={false}
  />
)

/**
 * The index counts within the filtered rows: for "api", index 0 is Linear, though GitHub comes
 * first in the full list.
 */
export const SourceEntityListPreview = ({
  selectedIndex,
  typeFilter,
}: SelectedProps & { typeFilter: 'all' | 'mcp' | 'api' | 'local' }) => (
  <StillList
    label="Sources"
    groups={all(sampleSources.filter(({ type }) => typeFilter === 'all' || type === typeFilter))}
    selectedIndex={selectedIndex}
    emptyState={
      <EntityListEmptyScreen
        icon={<DatabaseZap />}
        title="No sources configured"
        description="Sources connect your agent to external data."
      />
    }
  />
)

export const SkillEntityListPreview = ({ selectedIndex }: SelectedProps) => (
  <StillList label="Skills" groups={all(sampleSkills)} selectedIndex={selectedIndex} />
)

const GROUPS: EntityListGroup<MockEntity>[] = [
  { key: 'sessions', label: 'Sessions', items: sampleSessions.slice(0, 2) },
  { key: 'sources', label: 'Sources', items: sampleSources.slice(0, 2) },
  { key: 'skills', label: 'Skills', items: sampleSkills.slice(0, 2) },
]

/**
 * showEmpty wins over showGroups. Without groups, the same six items form one group with no label,
 * in the same order, so selectedIndex points to the same entity either way.
 */
export const MixedEntityListPreview = ({
  selectedIndex,
  showGroups,
  showEmpty,
}: SelectedProps & { showGroups: boolean; showEmpty: boolean }) => (
  <StillList
    label="Entities"
    groups={showEmpty ? [] : showGroups ? GROUPS : all(GROUPS.flatMap(({ items }) => items))}
    selectedIndex={selectedIndex}
    emptyState={
      <EntityListEmptyScreen
        icon={<DatabaseZap />}
        title="Nothing here yet"
        description="Add sessions, sources, or skills to get started."
      />
    }
  />
)
