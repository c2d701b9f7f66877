/*
 * Draws one turn of a transcript and ties the shared actions to it. The turn's type picks an
 * assistant card, a card for an auth request or a message bubble, and the row around it shows
 * search matches. The actions are the same for the whole conversation; the row adds what belongs
 * to its turn, such as the message to retry or the timestamp that goes along when a file is
 * opened. The row is memoized, so it is skipped only while its props keep their identity.
 */
import type { SendMessageKey } from '@lumet/shared/config/config-types'
import type { OpenAnnotationRequest } from '@lumet/ui/chat/annotations/AnnotationLayer'
import { CHAT_LAYOUT } from '@lumet/ui/chat/chat-layout'
import { TurnCard } from '@lumet/ui/chat/TurnCard'
import type { AssistantTurn, Turn } from '@lumet/ui/chat/turn-types'
import { cn } from '@lumet/ui/lib/cn'
import { useAtomValue } from 'jotai'
import { memo, useCallback, useMemo } from 'react'
import { richToolDescriptionsAtom } from '@/atoms/window-state'
import { MemoizedAuthRequestCard } from '@/components/requests/AuthRequestCard'
import { MessageBubble } from './MessageBubble'
import { overlayOfActivity, overlayOfChanges, overlayOfTurn, type OverlayState } from './overlay-state'
import type { TurnActions } from './turn-actions'
import { getTurnKey } from './turn-keys'

export interface TurnRowProps {
  turn: Turn
  /**
   * One object for all rows: a new one on each drawing of the transcript would have every row
   * drawn again.
   */
  actions: TurnActions
  sessionId: string
  sessionFolderPath?: string
  compactMode?: boolean
  sendMessageKey?: SendMessageKey
  /** The user has written nothing since. */
  isLast: boolean
  /** Nor asked the agent for anything. */
  isLastResponse: boolean
  /** Accepting its plan lets the agent do everything without asking. */
  freesAgent: boolean
  /** An error behind which the agent has not gone on. */
  canRetry: boolean
  /** Its agent waits for the user. */
  isAsking: boolean
  /**
   * Reaches only the message bubble; the assistant card takes it out.
   */
  canEdit: boolean
  isExpanded: boolean
  /**
   * Takes the turn as an argument, so that one function can serve all rows and keep its identity.
   */
  onExpandedChange: (turn: AssistantTurn, isExpanded: boolean) => void
  /**
   * The set of the whole transcript and not of this turn alone, so replacing it redraws the other
   * rows too.
   */
  expandedActivityGroups: ReadonlySet<string>
  onExpandedActivityGroupsChange: (groups: Set<string>) => void
  /**
   * Set only on a turn that holds the wanted answer.
   */
  openAnnotationRequest?: OpenAnnotationRequest
  /**
   * Left out where the turn doesn't match the search. As a single value it can't mark a turn as
   * both the current match and another one.
   */
  searchMatch?: 'current' | 'other'
}

/** One turn of a conversation. While an answer streams, only its own row is drawn again. */
export const TurnRow = memo(function TurnRow(props: TurnRowProps) {
  const { turn, searchMatch } = props
  // data-turn holds the same key that Transcript passes when it looks up a turn's element to
  // scroll to, so both must go on using getTurnKey.
  return (
    <div
      data-turn={getTurnKey(turn)}
      className={cn(
        // Or each turn that is no longer skipped would have the list numbers of all others counted anew.
        'contain-style',
        'rounded-xl ring-info transition-shadow duration-200',
        turn.type === 'user' && CHAT_LAYOUT.userMessagePadding,
        searchMatch === 'current' && 'ring-2 ring-offset-4 ring-offset-background',
        searchMatch === 'other' && 'ring-1 ring-info/30 ring-offset-4 ring-offset-background',
      )}
    >
      {turn.type === 'assistant' ? (
        <AssistantTurnCard {...props} turn={turn} />
      ) : turn.type === 'auth-request' ? (
        <MemoizedAuthRequestCard
          message={turn.message}
          sessionId={props.sessionId}
          isInteractive={props.isLast}
          onRespondToCredential={props.actions.onRespondToCredential}
        />
      ) : (
        <MessageBubble
          message={turn.message}
          sessionId={props.sessionId}
          compactMode={props.compactMode}
          sendMessageKey={props.sendMessageKey}
          canEditUserMessage={props.canEdit}
          canRetry={props.canRetry}
          onOpenFile={(path) => props.actions.onOpenFile(path, turn.message.timestamp)}
          onOpenUrl={props.actions.onOpenUrl}
          onEditUserMessage={props.actions.onEditUserMessage}
          onRetry={() => props.actions.onRetry(turn.message)}
        />
      )}
    </div>
  )
})

/**
 * The props renamed with an underscore are taken out only to keep them from TurnCard, which gets
 * all the rest by the spread. A prop that is added to TurnRowProps therefore reaches TurnCard too,
 * unless it is taken out here.
 */
function AssistantTurnCard({
  turn,
  actions,
  isLast: _isLast,
  isAsking,
  canEdit: _canEdit,
  canRetry: _canRetry,
  searchMatch: _searchMatch,
  onExpandedChange,
  ...settings
}: TurnRowProps & { turn: AssistantTurn }) {
  const activities = usePausedActivities(turn, isAsking)
  const { response, intent, isStreaming, isComplete, todos, turnId, timestamp } = turn
  const { onOpenOverlay, onAcceptPlan, onOpenFile } = actions
  // Keeps its identity while the action and the timestamp stay the same, unlike the inline
  // handlers below.
  const openFile = useCallback((path: string) => onOpenFile(path, timestamp), [onOpenFile, timestamp])
  // Asked for with the timestamp of this turn, then used for the card as well as for the overlays
  // of its steps and changes, so that they agree.
  const workingFolder = actions.findWorkingFolder(timestamp)
  // An undefined overlay is passed on as it is, so onOpenOverlay has to accept one.
  const showLarge = (overlay: OverlayState | undefined) => onOpenOverlay(overlay, timestamp)
  const hasRichDescriptions = useAtomValue(richToolDescriptionsAtom)
  return (
    <TurnCard
      {...settings}
      turnId={turnId}
      workingFolder={workingFolder}
      activities={activities}
      response={response}
      intent={intent}
      isStreaming={isStreaming}
      isComplete={isComplete}
      todos={todos}
      displayMode={hasRichDescriptions ? 'informative' : 'detailed'}
      hasEditOrWriteActivities={activities.some(
        ({ toolName }) => toolName === 'Edit' || toolName === 'Write',
      )}
      onExpandedChange={(isExpanded) => onExpandedChange(turn, isExpanded)}
      onOpenFile={openFile}
      onOpenUrl={actions.onOpenUrl}
      onOpenActivityDetails={(activity) => showLarge(overlayOfActivity(turn, activity, workingFolder))}
      onOpenMultiFileDiff={() => showLarge(overlayOfChanges(turn, workingFolder))}
      onOpenDetails={() => showLarge(overlayOfTurn(turn))}
      onPopOut={(content) => showLarge({ type: 'markdown', content, forceCodeView: true })}
      onAcceptPlan={() => onAcceptPlan(false)}
      onAcceptPlanWithCompact={() => onAcceptPlan(true)}
      onBranch={actions.onBranch}
      onAddAnnotation={actions.onAddAnnotation}
      onUpdateAnnotation={actions.onUpdateAnnotation}
      onRemoveAnnotation={actions.onRemoveAnnotation}
      onSaveAndSendFollowUp={actions.onSaveAndSendFollowUp}
    />
  )
}

/** What waits for the user's answer doesn't run meanwhile. */
function usePausedActivities({ activities }: AssistantTurn, isAsking: boolean): AssistantTurn['activities'] {
  // Two running steps and a pending one come out as three pending ones. The changed steps are
  // copies: the turn itself still says running, and its own array is used again once the user has
  // answered. Memoized, or each drawing while the agent waits would hand the card a new array.
  return useMemo(
    () =>
      isAsking
        ? activities.map((each) => (each.status === 'running' ? { ...each, status: 'pending' } : each))
        : activities,
    [activities, isAsking],
  )
}
