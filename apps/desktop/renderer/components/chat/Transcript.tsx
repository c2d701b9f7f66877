import { isCompactCommand } from '@lumet/shared/dadud/compact-command'
import type { SendMessageKey } from '@lumet/shared/config/config-types'
import type { Message } from '@lumet/shared/sessions/message-types'
import type { OpenAnnotationRequest } from '@lumet/ui/chat/annotations/AnnotationLayer'
import { CHAT_LAYOUT } from '@lumet/ui/chat/chat-layout'
import { getAssistantTurnUiKey } from '@lumet/ui/chat/group-turns'
import type { AssistantTurn, Turn } from '@lumet/ui/chat/turn-types'
import { Spinner } from '@lumet/ui/controls/Spinner'
import { cn } from '@lumet/ui/lib/cn'
import { useStableCallbacks } from '@lumet/ui/lib/use-stable-callbacks'
import { copyWithTables } from '@lumet/ui/tables/copy-with-tables'
import { useAtomValue } from 'jotai'
import { memo, useEffect, useLayoutEffect, useMemo, useRef, useState } from 'react'
import { useTranslation } from 'react-i18next'
import { loadingOlderMessagesAtom } from '@/atoms/session-messages'
import { useAppShellContext } from '@/contexts/app-shell-context'
import { useSessionOptionsFor } from '@/hooks/use-session-options'
import { focusShownControl } from '@/lib/focus/focus-conversation'
import { followEnd, type EndFollower } from './follow-end'
import { HeldLine } from './HeldLine'
import { ProcessingIndicator } from './ProcessingIndicator'
import { hasSkippedTurns, skipFarTurns } from './skip-far-turns'
import type { TurnActions } from './turn-actions'
import { findTurnElement } from './turn-elements'
import { getTurnKey, isAnswerWith } from './turn-keys'
import { TurnRow } from './TurnRow'
import { useGroupedTurns } from './use-grouped-turns'
import { isInGap, useShownTurns } from './use-shown-turns'
import { useTranscriptSearch } from './use-transcript-search'
import { useTurnCardExpansion } from './use-turn-card-expansion'

export interface TranscriptProps {
  messages: Message[]
  isProcessing: boolean
  /** The agent waits for the user's answer. */
  isAsked: boolean
  statusMessage?: string
  sessionId: string
  sessionFolderPath?: string
  compactMode?: boolean
  sendMessageKey?: SendMessageKey
  actions: TurnActions
  /** An answer to scroll to or, with a request, to open one of its annotations. */
  wantedAnswer?: WantedAnswer
}

export interface WantedAnswer {
  messageId: string
  /** A new number asks again. */
  nonce: number
  request?: OpenAnnotationRequest
}

/** The turns of one conversation, from its end. It must be mounted anew for another one. */
export const Transcript = memo(function Transcript({
  messages,
  isProcessing,
  isAsked,
  statusMessage,
  actions,
  wantedAnswer,
  ...settings
}: TranscriptProps) {
  const { sessionId, compactMode } = settings
  const { t } = useTranslation()
  const isPanelFocused = useAppShellContext().isFocusedPanel !== false
  const viewport = useRef<HTMLDivElement>(null)
  const follower = useRef<EndFollower>(undefined)
  const field = useRef<Element>(undefined)
  // One that was begun just now stands there already.
  const [fadesIn] = useState(messages.length > 1)
  const turns = useGroupedTurns(messages)
  const shown = useShownTurns(turns)
  const { start, gap } = shown
  const expansion = useTurnCardExpansion(sessionId)
  const { permissionMode } = useSessionOptionsFor(sessionId)

  const stable = useStableCallbacks({
    isPanelFocused: () => isPanelFocused,
    isWriting: () => field.current !== undefined && field.current === document.activeElement,
    onFollowingChange: (isFollowing: boolean) => !isFollowing && shown.holdStart(),
    onNearTop() {
      if (start === 0) return
      // At the very top the browser would hold the place, and not the line that is read.
      if (viewport.current!.scrollTop === 0) viewport.current!.scrollTop = 1
      shown.showMore()
    },
    onNearGap: shown.fillGap,
    onExpandedChange: (turn: AssistantTurn, isExpanded: boolean) =>
      expansion.toggleTurn(getAssistantTurnUiKey(turn), isExpanded),
    showEnd() {
      shown.showLast()
      follower.current!.goToEnd()
    },
    // The new answer comes at the end.
    onEditUserMessage: async (...edit: Parameters<TurnActions['onEditUserMessage']>) => {
      await actions.onEditUserMessage(...edit)
      stable.showEnd()
    },
    onRetry: (failure: Message) => {
      actions.onRetry(failure)
      stable.showEnd()
    },
  })
  const ownActions = useMemo(() => {
    const { onEditUserMessage, onRetry } = stable
    return { ...actions, onEditUserMessage, onRetry }
  }, [actions, stable])
  useLayoutEffect(() => {
    const started = followEnd(viewport.current!, stable)
    follower.current = started
    return started.stop
  }, [stable])
  useLayoutEffect(() => skipFarTurns(viewport.current!), [])

  const lastMessage = messages.at(-1)
  // On its way to the server, it was written in this window: nobody else may take a reader from their place.
  const isOwnMessageNew =
    useIsNew(lastMessage) && lastMessage?.role === 'user' && lastMessage.isPending === true
  useLayoutEffect(() => {
    if (isOwnMessageNew) stable.showEnd()
  }, [stable, isOwnMessageNew, lastMessage?.id])

  useWantedAnswer(wantedAnswer, ({ messageId, request }) => {
    const index = turns.findIndex((turn) => isAnswerWith(turn, messageId))
    if (index < 0) return true
    follower.current!.leaveEnd()
    shown.showAround(index)
    const element = findTurnElement(viewport.current, getTurnKey(turns[index]!))
    if (!request) element?.scrollIntoView({ block: 'center', behavior: 'instant' })
    return element !== null
  })

  const search = useTranscriptSearch({
    sessionId,
    turns,
    shown,
    content: viewport,
    leaveEnd: () => follower.current!.leaveEnd(),
  })
  const lastUserTurn = turns.findLastIndex(({ type }) => type === 'user')
  // A plan can still be accepted behind a compaction, above all one that was stopped.
  const lastRequest = isProcessing ? lastUserTurn : turns.findLastIndex(isRequest)
  const lastStep = turns.findLastIndex(isStep)
  const lastUserMessage = messages.findLast(({ role, isQueued }) => role === 'user' && !isQueued)

  useEffect(() => {
    // Also of an answer that is marked together with its question.
    const copy = (event: ClipboardEvent) => copyWithTables(event)
    document.addEventListener('copy', copy)
    return () => document.removeEventListener('copy', copy)
  }, [])

  return (
    <div className={cn('@container relative flex min-h-0 flex-1 flex-col', fadesIn && 'animate-fade-in')}>
      <div
        ref={viewport}
        // With the focus here, the keys scroll.
        tabIndex={0}
        role="region"
        aria-label={t('shortcuts.category.chat')}
        data-transcript
        // A note, for instance, which stands in the page elsewhere: who writes one must not lose it from sight.
        onFocus={({ target }) => target.matches('input, textarea') && (field.current = target)}
        onKeyDown={(event) => {
          const { key, target, currentTarget, shiftKey } = event
          if (focusShownControl(event)) event.preventDefault()
          // With Shift, they select.
          if ((key !== 'Home' && key !== 'End') || shiftKey || target !== currentTarget) return
          // The browser would glide only as far as the gap, or over turns that are not drawn.
          if (key === 'End' && gap) stable.showEnd()
          else if (hasSkippedTurns(currentTarget))
            currentTarget.scrollTop = key === 'End' ? currentTarget.scrollHeight : 0
          else return
          event.preventDefault()
        }}
        className="peer flex-1 overflow-x-hidden overflow-y-auto outline-none [scrollbar-gutter:stable_both-edges]"
      >
        {/*
          The column stands over the composer, whatever room the scroll bar takes. Only the grid knows the width: where a
          margin or padding changes with it, the browser no longer holds the line that is read.
        */}
        <div
          className={cn(
            'grid justify-center',
            compactMode ? 'grid-cols-[calc(100cqw+8px)]' : 'grid-cols-[100cqw]',
          )}
        >
          <div
            className={cn(
              'mx-auto w-full',
              CHAT_LAYOUT.maxWidth,
              CHAT_LAYOUT.containerPadding,
              CHAT_LAYOUT.messageSpacing,
            )}
          >
            <EarlierTurns count={start} sessionId={sessionId} />
            {turns.slice(start).map((turn, i) => {
              const key = getTurnKey(turn)
              const index = start + i
              if (isInGap(gap, index)) {
                return (
                  index === gap?.from && (
                    <TurnGap key="gap" size={gap.to - gap.from} onNear={stable.onNearGap} />
                  )
                )
              }
              return (
                <TurnRow
                  key={key}
                  turn={turn}
                  actions={ownActions}
                  isLast={index > lastUserTurn}
                  isLastResponse={index > lastRequest}
                  freesAgent={permissionMode === 'safe'}
                  canRetry={index > lastUserTurn && index === lastStep}
                  isAsking={isAsked && index > lastUserTurn}
                  canEdit={
                    index === lastUserTurn &&
                    !isProcessing &&
                    turn.type === 'user' &&
                    turn.message === lastUserMessage &&
                    !turn.message.isPending
                  }
                  isExpanded={
                    turn.type === 'assistant' && expansion.expandedTurns.has(getAssistantTurnUiKey(turn))
                  }
                  onExpandedChange={stable.onExpandedChange}
                  expandedActivityGroups={expansion.expandedActivityGroups}
                  onExpandedActivityGroupsChange={expansion.setExpandedActivityGroups}
                  openAnnotationRequest={
                    wantedAnswer?.request && isAnswerWith(turn, wantedAnswer.messageId)
                      ? wantedAnswer.request
                      : undefined
                  }
                  searchMatch={
                    search.currentTurnId === key
                      ? 'current'
                      : search.matchingTurnIds.has(key)
                        ? 'other'
                        : undefined
                  }
                  {...settings}
                />
              )
            })}
            {isProcessing && (
              <ProcessingIndicator
                startTime={lastUserMessage?.timestamp}
                statusMessage={statusMessage}
                isWaiting={isAsked}
              />
            )}
          </div>
        </div>
      </div>
      <HeldLine viewport={viewport} isCompact={compactMode === true} />
      {/* Not a mask: with that, the browser would paint all that is shown anew for each streamed word. */}
      <div className="pointer-events-none absolute inset-x-0 top-0 h-8 bg-linear-to-b from-background to-transparent" />
      <div className="pointer-events-none absolute inset-x-0 bottom-0 h-8 bg-linear-to-t from-background to-transparent" />
      {/* Over the faded edges, which would leave two lines of it. */}
      <div className="pointer-events-none absolute inset-0 -outline-offset-2 outline-ring peer-focus-visible:outline-2" />
    </div>
  )
})

/** Stands above the first turn, and never holds the view in its place. */
function EarlierTurns({ count, sessionId }: { count: number; sessionId: string }) {
  const { t } = useTranslation()
  const isLoading = useAtomValue(loadingOlderMessagesAtom).has(sessionId)
  if (count === 0 && !isLoading) return null
  return (
    <p className="flex h-7 items-center justify-center text-xs text-faint-foreground select-none [overflow-anchor:none]">
      {count > 0 ? `↑ ${t('chat.scrollUpForEarlier', { count })}` : <Spinner className="size-3.5" />}
    </p>
  )
}

/** So far away, in pixels, the turns of a gap are drawn before one sees it. */
const GAP_AHEAD = 600

/** Stands for the turns between what was jumped to and the end. */
function TurnGap({ size, onNear }: { size: number; onNear: (isFromAbove: boolean) => void }) {
  const line = useRef<HTMLParagraphElement>(null)
  useEffect(() => {
    const root = line.current!.closest('[data-transcript]')
    const near = ([entry]: IntersectionObserverEntry[]) => {
      if (!entry?.isIntersecting || !entry.rootBounds) return
      const { boundingClientRect: place, rootBounds: view } = entry
      onNear(place.top > (view.top + view.bottom) / 2)
    }
    // Each size has an observer of its own, which says at once whether the gap is still near.
    const observer = new IntersectionObserver(near, { root, rootMargin: `${GAP_AHEAD}px 0px` })
    observer.observe(line.current!)
    return () => observer.disconnect()
  }, [size, onNear])
  return (
    <p ref={line} className="flex h-7 items-center justify-center [overflow-anchor:none]">
      <Spinner className="size-3.5" />
    </p>
  )
}

/** True from the drawing on with which another message has become the last. */
function useIsNew(message: Message | undefined): boolean {
  const [first] = useState(message?.id)
  return message !== undefined && message.id !== first
}

/** Tries again after each drawing until the answer is there. */
function useWantedAnswer(wanted: WantedAnswer | undefined, show: (wanted: WantedAnswer) => boolean): void {
  const done = useRef(wanted?.nonce)
  useEffect(() => {
    if (!wanted || wanted.nonce === done.current) return
    if (show(wanted)) done.current = wanted.nonce
  })
}

const isStep = (turn: Turn): boolean => turn.type === 'assistant' || turn.message.role === 'error'

const isRequest = (turn: Turn): boolean => turn.type === 'user' && !isCompactCommand(turn.message.content)
