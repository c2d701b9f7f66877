/*
 * Draws one turn: a header that opens the steps, a thinking line while there is nothing else to
 * show, and the answer. TurnCard splits its props in two: the data goes straight on, while the
 * callbacks pass through useStableCallbacks and arrive in the memoized TurnCardView as one object.
 * Which steps and groups are open is kept in own state and may also be given by the owner, whose
 * value wins. A toggle writes the own state and calls back, so the card works either way.
 */
import { memo, useMemo, useState } from 'react'
import { useTranslation } from 'react-i18next'
import { Spinner } from '../controls/Spinner'
import { useStableCallbacks } from '../lib/use-stable-callbacks'
import type { BrokenChart } from '../markdown/markdown-context'
import { ActivityList } from './ActivityList'
import type { AnnotationCallbacks, OpenAnnotationRequest } from './annotations/AnnotationLayer'
import type { DisplayMode } from './describe-activity'
import { ResponseCard } from './ResponseCard'
import { TodoList } from './TodoList'
import { TurnHeader } from './TurnHeader'
import type { ActivityItem, ResponseContent, TodoItem } from './turn-types'
import { useStartsToShow } from './use-starts-to-show'

/**
 * A callback added here must also be taken out of the props in TurnCard and put into the object
 * for useStableCallbacks. Otherwise it stays in `data`, where a new function draws the view again,
 * and `callbacks` lacks it.
 */
interface TurnCardCallbacks extends AnnotationCallbacks {
  onExpandedChange?: (isExpanded: boolean) => void
  onExpandedActivityGroupsChange?: (groups: Set<string>) => void
  onOpenFile?: (path: string) => void
  onOpenUrl?: (url: string) => void
  onOpenActivityDetails?: (activity: ActivityItem) => void
  onOpenMultiFileDiff?: () => void
  onOpenDetails?: () => void
  onPopOut?: (text: string) => void
  onAcceptPlan?: () => void
  onAcceptPlanWithCompact?: () => void
  onBranch?: (messageId: string, options?: { newPanel?: boolean }) => void
  onChartError?: (chart: BrokenChart) => void
}

interface TurnCardData {
  sessionId?: string
  sessionFolderPath?: string
  /** In which the agent worked. */
  workingFolder?: string
  sendMessageKey?: 'enter' | 'cmd-enter'
  openAnnotationRequest?: OpenAnnotationRequest
  turnId?: string
  activities: ActivityItem[]
  response?: ResponseContent
  /** Shown beside the number of steps. */
  intent?: string
  isStreaming: boolean
  isComplete: boolean
  todos?: TodoItem[]
  /**
   * Read at mount only, for the steps and their groups alike; a later change does nothing.
   */
  defaultExpanded?: boolean
  /** Left out, the card keeps this by itself; so with the groups. */
  isExpanded?: boolean
  expandedActivityGroups?: ReadonlySet<string>
  /** Nothing was said after it. */
  isLastResponse?: boolean
  /** Accepting its plan lets the agent do everything without asking. */
  freesAgent?: boolean
  /**
   * Without it the answer gets no `onOpenMultiFileDiff`, even if the owner gave one.
   */
  hasEditOrWriteActivities?: boolean
  compactMode?: boolean
  displayMode?: DisplayMode
  animateResponse?: boolean
}

export interface TurnCardProps extends TurnCardData, TurnCardCallbacks {}

/** What the agent did and said in one turn. New functions alone don't draw it again. */
export function TurnCard({
  onExpandedChange,
  onExpandedActivityGroupsChange,
  onOpenFile,
  onOpenUrl,
  onOpenActivityDetails,
  onOpenMultiFileDiff,
  onOpenDetails,
  onPopOut,
  onAcceptPlan,
  onAcceptPlanWithCompact,
  onBranch,
  onChartError,
  onAddAnnotation,
  onUpdateAnnotation,
  onRemoveAnnotation,
  onSaveAndSendFollowUp,
  ...data
}: TurnCardProps) {
  const callbacks = useStableCallbacks({
    onExpandedChange,
    onExpandedActivityGroupsChange,
    onOpenFile,
    onOpenUrl,
    onOpenActivityDetails,
    onOpenMultiFileDiff,
    onOpenDetails,
    onPopOut,
    onAcceptPlan,
    onAcceptPlanWithCompact,
    onBranch,
    onChartError,
    onAddAnnotation,
    onUpdateAnnotation,
    onRemoveAnnotation,
    onSaveAndSendFollowUp,
  })
  return <TurnCardView {...data} callbacks={callbacks} />
}

const TurnCardView = memo(function TurnCardView({
  callbacks,
  activities,
  response,
  intent,
  isStreaming,
  todos,
  isLastResponse,
  hasEditOrWriteActivities,
  compactMode,
  displayMode = 'informative',
  animateResponse,
  defaultExpanded = false,
  ...data
}: TurnCardData & { callbacks: TurnCardCallbacks }) {
  const { t } = useTranslation()
  const [ownExpanded, setOwnExpanded] = useState(defaultExpanded)
  // With `??` a given `false` keeps the steps closed even if the own state is `true`.
  const isExpanded = data.isExpanded ?? ownExpanded
  // Kept here and not in ActivityList, which is unmounted while the steps are closed; the open
  // groups are the same when it comes back.
  const groups = useExpandedGroups(activities, defaultExpanded, data.expandedActivityGroups, callbacks)
  const showsResponse = useStartsToShow(response)
  const hasSteps = activities.length > 0 || todos !== undefined

  const { openAnnotationRequest: request } = data
  // Only the card whose message is asked for gets the request. With a request for 'm7', the card
  // of 'm3' passes `undefined` as before, so its ResponseCard isn't drawn again for it.
  const ownRequest = request?.messageId === response?.messageId ? request : undefined

  // The own state follows even when the owner gives `isExpanded`. If the owner stops giving it,
  // the card stays as it was last asked to be; as long as it is given, nothing moves until the
  // owner changes it.
  const changeExpanded = (next: boolean) => {
    setOwnExpanded(next)
    callbacks.onExpandedChange?.(next)
  }
  return (
    <section className="flex flex-col gap-2">
      {hasSteps && (
        <div data-search-exclude="true">
          <TurnHeader
            activities={activities}
            todos={todos}
            intent={intent}
            displayMode={displayMode}
            isExpanded={isExpanded}
            onExpandedChange={changeExpanded}
          />
          {isExpanded && (
            <div className="ml-[15px] border-l border-border pl-2">
              <ActivityList
                activities={activities}
                isStreaming={isStreaming}
                displayMode={displayMode}
                expandedGroups={groups.expanded}
                onToggleGroup={groups.toggle}
                onOpenDetails={callbacks.onOpenActivityDetails}
              />
              {todos && <TodoList todos={todos} />}
            </div>
          )}
        </div>
      )}
      {!hasSteps && isStreaming && !response?.text && (
        <p className="flex h-7 items-center gap-2 px-2 text-sm text-muted-foreground">
          <Spinner className="size-3.5" />
          {t('chat.processing.thinking')}
        </p>
      )}
      {response && showsResponse && (
        <ResponseCard
          response={response}
          sessionId={data.sessionId}
          sessionFolderPath={data.sessionFolderPath}
          workingFolder={data.workingFolder}
          sendMessageKey={data.sendMessageKey}
          openAnnotationRequest={ownRequest}
          annotationCallbacks={callbacks}
          onChartError={callbacks.onChartError}
          isLastResponse={isLastResponse}
          freesAgent={data.freesAgent}
          compactMode={compactMode}
          animates={animateResponse}
          onOpenFile={callbacks.onOpenFile}
          onOpenUrl={callbacks.onOpenUrl}
          onOpenMultiFileDiff={hasEditOrWriteActivities ? callbacks.onOpenMultiFileDiff : undefined}
          onOpenDetails={callbacks.onOpenDetails}
          onPopOut={callbacks.onPopOut}
          onAcceptPlan={callbacks.onAcceptPlan}
          onAcceptPlanWithCompact={callbacks.onAcceptPlanWithCompact}
          onBranch={callbacks.onBranch}
        />
      )}
    </section>
  )
})

/**
 * Keeps the set of open groups, given or own, and the function that toggles one. The ids are those
 * of activityGroupId: a step's `parentId` is the `toolUseId` of the call above it.
 */
function useExpandedGroups(
  activities: ActivityItem[],
  startsExpanded: boolean,
  given: ReadonlySet<string> | undefined,
  { onExpandedActivityGroupsChange }: TurnCardCallbacks,
) {
  // Runs at mount only. With `startsExpanded`, parent ids of undefined, 'a', 'a' and 'b' become
  // ['a', 'a', 'b'], since flatMap drops the empty array, and the set holds 'a' and 'b'. A group
  // whose first step comes in later starts closed.
  const [own, setOwn] = useState<ReadonlySet<string>>(
    () => new Set(startsExpanded ? activities.flatMap(({ parentId }) => parentId ?? []) : []),
  )
  const expanded = given ?? own
  // Gives the same object and the same `toggle` until the set changes, so new activities alone
  // don't change what ActivityList gets for its groups.
  return useMemo(() => {
    const toggle = (id: string) => {
      // A copy, because the given set belongs to the owner, and because React would take a set
      // changed in place for the old one and not draw.
      const next = new Set(expanded)
      // `delete` tells whether the id was there. From {'a', 'b'}, toggling 'a' leaves {'b'};
      // toggling it again finds nothing to delete and adds it.
      if (!next.delete(id)) next.add(id)
      setOwn(next)
      onExpandedActivityGroupsChange?.(next)
    }
    return { expanded, toggle }
  }, [expanded, onExpandedActivityGroupsChange])
}
