/*
 * Lists an agent's steps as rows, with the steps that belong to another one nested below it. The
 * flat activities are built into a tree, and each row draws its children by calling itself. Which
 * groups are open is held by the owner, so a press only reports the group's id and the new set
 * comes back through the props.
 */
import { ChevronRight } from 'lucide-react'
import { memo, useLayoutEffect, useMemo, useRef } from 'react'
import { useTranslation } from 'react-i18next'
import { cn } from '../lib/cn'
import { CodesInOrder } from '../lib/CodesInOrder'
import { readTerminalText } from '../lib/terminal-text'
import { ActivityIcon } from './ActivityIcon'
import { activityGroupId, buildActivityTree, type ActivityNode } from './activity-tree'
import { describeActivity, getHarmlessEnd, type DisplayMode } from './describe-activity'
import type { ActivityItem } from './turn-types'

interface SharedProps {
  displayMode: DisplayMode
  expandedGroups: ReadonlySet<string>
  onToggleGroup: (id: string) => void
  onOpenDetails?: (activity: ActivityItem) => void
}

export interface ActivityListProps extends SharedProps {
  activities: ActivityItem[]
  isStreaming: boolean
}

/** Scrolls by itself when it is long, and follows its end while steps come in. */
export const ActivityList = memo(function ActivityList({
  activities,
  isStreaming,
  ...shared
}: ActivityListProps) {
  // Rebuilt only for a new array: activities added to the same array in place would not be shown.
  const nodes = useMemo(() => buildActivityTree(activities), [activities])
  const box = useRef<HTMLUListElement>(null)
  // A ref, because scrolling need not render anything. It begins as true, so a list that is
  // streaming when it appears starts at its end.
  const isAtEnd = useRef(true)
  // Runs before the browser paints, so new rows are not first seen at the old scroll position.
  // Someone who has scrolled up is left where they are.
  useLayoutEffect(() => {
    if (isStreaming && isAtEnd.current) box.current?.scrollTo({ top: box.current.scrollHeight })
  }, [isStreaming, nodes])
  return (
    <ul
      ref={box}
      className="max-h-[27rem] overflow-y-auto overscroll-contain py-0.5"
      onScroll={({ currentTarget: { scrollTop, scrollHeight, clientHeight } }) => {
        // A little slack counts as the end. With a height of 600, a box of 432 and a scroll
        // position of 150, 18 pixels remain and the list goes on following; at 140 it is 28, and
        // it stops.
        isAtEnd.current = scrollHeight - scrollTop - clientHeight < 24
      }}
    >
      {nodes.map((node) => (
        <ActivityRow key={node.activity.id} node={node} {...shared} />
      ))}
    </ul>
  )
})

function ActivityRow({ node, ...shared }: SharedProps & { node: ActivityNode }) {
  const { t } = useTranslation()
  const { activity, children } = node
  const { expandedGroups, onToggleGroup, onOpenDetails, displayMode } = shared
  const { title, detail } = describeActivity(activity, displayMode)
  // When set, a short translated word stands in place of the error's text, and without the error
  // colour.
  const harmlessEnd = getHarmlessEnd(activity)
  const groupId = activityGroupId(activity)
  const isGroup = children.length > 0
  const isExpanded = isGroup && expandedGroups.has(groupId)
  // A running step with neither title nor detail would leave its row without words.
  const isThinking = activity.status === 'running' && !title && !detail
  // A row with children only opens and closes; details can be asked for only from rows without
  // any.
  const press = () => (isGroup ? onToggleGroup(groupId) : onOpenDetails?.(activity))
  return (
    <li>
      <button
        type="button"
        aria-expanded={isGroup ? isExpanded : undefined}
        onClick={press}
        className="flex h-7 w-full min-w-0 items-center gap-2 rounded-md px-2 text-left text-sm text-muted-foreground hover:bg-foreground/5 hover:text-foreground"
      >
        <ActivityIcon activity={activity} />
        {title && <span className="max-w-1/2 shrink-0 truncate text-foreground/85">{title}</span>}
        <span className="min-w-0 truncate">
          <CodesInOrder>{(isThinking ? t('chat.processing.thinking') : detail) ?? ''}</CodesInOrder>
        </span>
        {activity.error && (
          <span className={cn('min-w-0 truncate', !harmlessEnd && 'text-destructive-text')}>
            {harmlessEnd ? t(`turnCard.${harmlessEnd}`) : firstLine(activity.error)}
          </span>
        )}
        {isGroup && (
          <span className="ml-auto flex shrink-0 items-center gap-1 pl-2 text-xs text-faint-foreground">
            {t('turnCard.steps', { count: children.length })}
            <ChevronRight className={cn('size-3.5 transition-transform', isExpanded && 'rotate-90')} />
          </span>
        )}
      </button>
      {isExpanded && (
        <ul className="ml-[15px] border-l border-border pl-2">
          {children.map((child) => (
            <ActivityRow key={child.activity.id} node={child} {...shared} />
          ))}
        </ul>
      )}
    </li>
  )
}

/**
 * Cut before it is read, so a huge output costs little. Leading blank lines go first, or the first
 * line could be empty: "\n\nNo such file\nat x" gives "No such file". The result is an array of
 * one string, which React draws as text.
 */
const firstLine = (error: string) => readTerminalText(error.slice(0, 1000)).trimStart().split('\n', 1)
