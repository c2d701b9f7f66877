import { ChevronRight } from 'lucide-react'
import { useTranslation } from 'react-i18next'
import { Spinner } from '../controls/Spinner'
import { cn } from '../lib/cn'
import { CodesInOrder } from '../lib/CodesInOrder'
import { describeActivity, getHarmlessEnd, type DisplayMode } from './describe-activity'
import type { ActivityItem, TodoItem } from './turn-types'

export interface TurnHeaderProps {
  activities: ActivityItem[]
  todos?: TodoItem[]
  intent?: string
  displayMode: DisplayMode
  isExpanded: boolean
  onExpandedChange: (isExpanded: boolean) => void
}

/** One line that says what is going on or was done, and opens the steps. */
export function TurnHeader({
  activities,
  todos,
  intent,
  displayMode,
  isExpanded,
  onExpandedChange,
}: TurnHeaderProps) {
  const { t } = useTranslation()
  const running = activities.findLast(({ status }) => status === 'running')
  // The latest running step comes first, then the intent, then the last step. With neither steps
  // nor an intent, `shown` and `detail` are both undefined and the text is left out.
  const shown = running ?? (intent ? undefined : activities.at(-1))
  const { title, detail } = shown
    ? describeActivity(shown, displayMode)
    : { title: undefined, detail: intent }
  // Refused steps are counted apart from failed ones. Of two steps with status 'error', one of
  // which ends as 'notAllowed', one is refused and one failed. An error with any other harmless
  // end counts in neither.
  const refused = activities.filter((activity) => getHarmlessEnd(activity) === 'notAllowed').length
  const failed = activities.filter(
    (activity) => activity.status === 'error' && !getHarmlessEnd(activity),
  ).length
  const done = todos?.filter(({ status }) => status === 'completed').length ?? 0
  // While a step runs, the spinner lies over the hidden chevron; hovering swaps the two, so the
  // line still shows that it can be opened.
  return (
    <button
      type="button"
      aria-expanded={isExpanded}
      onClick={() => onExpandedChange(!isExpanded)}
      className="group/header flex h-7 w-full min-w-0 items-center gap-2 rounded-md px-2 text-left text-sm text-muted-foreground hover:bg-foreground/5 hover:text-foreground"
    >
      <span className="relative size-3.5 shrink-0">
        {running && <Spinner className="absolute size-3.5 group-hover/header:opacity-0" />}
        <ChevronRight
          className={cn(
            'size-3.5 transition-transform',
            isExpanded && 'rotate-90',
            running && 'opacity-0 group-hover/header:opacity-100',
          )}
        />
      </span>
      {activities.length > 0 && (
        <span className="shrink-0 tabular-nums">{t('turnCard.steps', { count: activities.length })}</span>
      )}
      {!isExpanded && (title || detail) && (
        <span className="min-w-0 truncate text-faint-foreground">
          {title && detail ? `${title} · ` : title}
          {detail && (
            <bdi>
              <CodesInOrder>{detail}</CodesInOrder>
            </bdi>
          )}
        </span>
      )}
      <span className="ml-auto flex shrink-0 gap-3 pl-2 text-xs tabular-nums">
        {refused > 0 && <span>{t('turnCard.stepsRefused', { count: refused })}</span>}
        {failed > 0 && (
          <span className="text-destructive-text">{t('turnCard.stepsFailed', { count: failed })}</span>
        )}
        {todos && <span>{t('turnCard.todos', { done, total: todos.length })}</span>}
      </span>
    </button>
  )
}
