/*
 * Draws one session's conversation: a spinner while it loads, a heading while it is empty, else
 * the transcript, with the composer below. Messages sent from the composer's context first pass
 * through the follow-ups, which may add annotations to the text. Actions in the transcript come
 * back as state here, either as an overlay shown large or as an answer to be brought into view.
 * Both are local to the conversation and go when its key changes.
 */
import type { AnnotationV1 } from '@lumet/shared/sessions/annotation-types'
import type { Session } from '@lumet/shared/sessions/session-projection'
import { Spinner } from '@lumet/ui/controls/Spinner'
import { cn } from '@lumet/ui/lib/cn'
import { useStableCallbacks } from '@lumet/ui/lib/use-stable-callbacks'
import { lazy, Suspense, useDeferredValue, useMemo, useState, type ReactNode } from 'react'
import { useInputPreferences } from '@/components/composer/use-input-preferences'
import { useAppShellContext, usePendingCredential, usePendingPermission } from '@/contexts/app-shell-context'
import {
  ChatProvider,
  type ChatProps,
  type FollowUpInputItem,
  type SendMessage,
} from '@/contexts/chat-context'
import { useShownSession } from '@/hooks/use-shown-session'
import { getConversationKey } from '@/lib/sessions/renamed-sessions'
import { AgentFileActions } from './AgentFileActions'
import { EmptyChat, type EmptyChatProps } from './EmptyChat'
import { ChatInputZone } from './input-zone/ChatInputZone'
import type { OverlayState } from './overlay-state'
import { ProcessingIndicator } from './ProcessingIndicator'
import { Transcript, type WantedAnswer } from './Transcript'
import { findAnnotatedMessageId, useFollowUps } from './use-follow-ups'
import { useSpokenAnswer } from './use-spoken-answer'
import { findWorkingFolder, useOpenSessionFile } from './use-open-session-file'
import { useTurnActions } from './use-turn-actions'

/**
 * Loaded when the first overlay opens; the Suspense around it has no fallback, so nothing is shown
 * in the meantime.
 */
const TranscriptOverlay = lazy(() => import('./TranscriptOverlay'))

/**
 * `followUps` is left out because the conversation makes it from its own session.
 */
export type ChatDisplayProps = Omit<ChatProps, 'followUps'> & EmptyChatProps

/** One session's conversation with its composer. */
export function ChatDisplay(props: ChatDisplayProps) {
  // Without a session nothing is drawn. The key below decides when React throws away the
  // conversation's state and starts afresh.
  const { session, isLoading } = useShownSession(props.sessionId)
  return (
    session && (
      <Conversation key={getConversationKey(session.id)} session={session} isLoading={isLoading} {...props} />
    )
  )
}

/**
 * What remains in `chat` goes to the provider as it is; `sendMessage` is taken out, since the
 * provider gets the wrapped `send` in its place.
 */
function Conversation({
  session,
  isLoading,
  sendMessage,
  emptyStateTitle,
  emptyStateLabel,
  ...chat
}: ChatDisplayProps & { session: Session; isLoading: boolean }) {
  const { id: sessionId, messages, isProcessing, currentStatus } = session
  const { onOpenUrl, onRespondToCredential } = useAppShellContext()
  const { sendKey } = useInputPreferences()
  useSpokenAnswer(session)
  const { items, takeAlong } = useFollowUps(session)
  // The time is kept with the overlay because the working folder and the files it names are looked
  // up as of that moment, not as of now.
  const [large, setLarge] = useState<{ overlay: OverlayState; saidAt: number }>()
  const [wantedAnswer, setWantedAnswer] = useState<WantedAnswer>()
  const onOpenFile = useOpenSessionFile(session)
  const actions = useTurnActions(session, {
    onSendMessage: sendMessage,
    onOpenFile,
    onOpenUrl,
    // An undefined overlay closes the one that is open.
    onOpenOverlay: (overlay: OverlayState | undefined, saidAt: number) =>
      setLarge(overlay && { overlay, saidAt }),
    // Uses the plain `sendMessage`: `send` would call `takeAlong` a second time on text that has
    // already been through it.
    onSaveAndSendFollowUp: (_messageId: string, annotation: AnnotationV1) =>
      sendMessage(takeAlong('', annotation)),
    onRespondToCredential,
  })
  const { send, show } = useStableCallbacks({
    show: (item: FollowUpInputItem, anchor?: { x: number; y: number }) => {
      // An item whose message is not found is passed over, and the last wanted answer stays.
      const messageId = findAnnotatedMessageId(messages, item.id)
      if (messageId) setWantedAnswer((last) => wantAnswerOf(messageId, item.id, anchor, last))
    },
    send: ((text, ...more) => sendMessage(takeAlong(text), ...more)) satisfies SendMessage,
  })
  // Keeps the same object until the items change, so that other renders don't hand the context a
  // new value.
  const followUps = useMemo(() => ({ items, show }), [items, show])

  // Stands on a line of its own because it is a hook: behind the `||` below it would be skipped
  // whenever a credential is pending, and React needs the same hooks in each render.
  const hasPermissionRequest = usePendingPermission(sessionId) !== undefined
  const isAsked = usePendingCredential(sessionId) !== undefined || hasPermissionRequest
  // A session that is at work or waits for the user is not empty even without messages, so the
  // transcript can show its status or request.
  const isEmpty = messages.length === 0 && !isProcessing && !isAsked
  // Without a heading, its owner says where it stands.
  const isCentred = isEmpty && !isLoading && !chat.isCompact && emptyStateTitle !== null
  return (
    <ChatProvider {...chat} sendMessage={send} followUps={followUps}>
      <div className={cn('flex min-h-0 flex-1 flex-col', isCentred && 'justify-center pb-[12vh]')}>
        {isLoading ? (
          <div aria-busy className="flex min-h-0 flex-1 flex-col px-4 pb-8">
            <Spinner className="m-auto size-5 text-muted-foreground" />
            {isProcessing && <ProcessingIndicator statusMessage={currentStatus?.message} />}
          </div>
        ) : isEmpty ? (
          <EmptyChat emptyStateTitle={emptyStateTitle} emptyStateLabel={emptyStateLabel} />
        ) : (
          <InPieces isOff={isProcessing}>
            <Transcript
              messages={messages}
              isProcessing={isProcessing}
              isAsked={isAsked}
              statusMessage={currentStatus?.message}
              sessionId={sessionId}
              sessionFolderPath={session.sessionFolderPath}
              compactMode={chat.isCompact}
              sendMessageKey={sendKey}
              actions={actions}
              wantedAnswer={wantedAnswer}
            />
          </InPieces>
        )}
        <ChatInputZone />
        {large && (
          <Suspense>
            <AgentFileActions onOpenFile={onOpenFile} namedAt={large.saidAt}>
              <TranscriptOverlay
                overlay={large.overlay}
                folder={findWorkingFolder(session, large.saidAt)}
                sessionFolder={session.sessionFolderPath}
                onClose={() => setLarge(undefined)}
                onOpenFile={(path) => onOpenFile(path, large.saidAt)}
                onOpenUrl={onOpenUrl}
              />
            </AgentFileActions>
          </Suspense>
        )}
      </div>
    </ChatProvider>
  )
}

/**
 * Long answers take a while to be drawn. Meanwhile the new chat's field already takes the keys, and the page the next
 * click. What streams in would begin the drawing anew each time.
 */
function InPieces({ isOff, children }: { isOff: boolean; children: ReactNode }) {
  // The second argument counts for the first render only. When it is false, the placeholder is
  // drawn first and the children follow in a deferred render that can be interrupted; when it is
  // true, the children are there at once. A later change of `isOff` takes nothing away again.
  const isReady = useDeferredValue(true, isOff)
  return isReady ? children : <div className="min-h-0 flex-1" />
}

function wantAnswerOf(
  messageId: string,
  annotationId: string,
  anchor: { x: number; y: number } | undefined,
  last: WantedAnswer | undefined,
): WantedAnswer {
  // The count goes 1, 2, 3, so asking for the same message twice still gives a value that differs
  // from the last.
  const wanted = { messageId, nonce: (last?.nonce ?? 0) + 1 }
  // Without an anchor only the message is wanted; with one, the request repeats its id and count
  // and adds the annotation and the place.
  if (!anchor) return wanted
  return {
    ...wanted,
    request: { ...wanted, annotationId, mode: 'view', anchorX: anchor.x, anchorY: anchor.y },
  }
}
