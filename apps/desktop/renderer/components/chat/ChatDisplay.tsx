import type { AnnotationV1 } from '@lumet/shared/sessions/annotation-types'
import type { Session } from '@lumet/shared/sessions/session-projection'
import { Spinner } from '@lumet/ui/controls/Spinner'
import { cn } from '@lumet/ui/lib/cn'
import { lazy, Suspense, useState } from 'react'
import type { FollowUpInputItem } from '@/components/composer/composer-props'
import { useInputPreferences } from '@/components/composer/use-input-preferences'
import { getConversationKey } from '@/lib/renamed-sessions'
import type { ChatDisplayProps } from './chat-display-props'
import { EmptyChat } from './EmptyChat'
import { ChatInputZone } from './input-zone/ChatInputZone'
import type { OverlayState } from './overlay-state'
import { ProcessingIndicator } from './ProcessingIndicator'
import { Transcript, type WantedAnswer } from './Transcript'
import { useFollowUps } from './use-follow-ups'
import { useInputZoneProps } from './use-input-zone-props'
import { useTurnActions } from './use-turn-actions'

const TranscriptOverlay = lazy(() => import('./TranscriptOverlay'))

/** One session's conversation with its composer. It holds nothing of the session: all comes from its caller. */
export function ChatDisplay({ session, ...props }: ChatDisplayProps) {
  return session && <Conversation key={getConversationKey(session.id)} session={session} {...props} />
}

function Conversation({ session, ...props }: Omit<ChatDisplayProps, 'session'> & { session: Session }) {
  const { compactMode, messagesLoading, onOpenFile, onOpenUrl, onSendMessage } = props
  const { id: sessionId, messages, isProcessing, currentStatus } = session
  const { sendKey } = useInputPreferences()
  const followUps = useFollowUps(session)
  const [overlay, setOverlay] = useState<OverlayState>()
  const [wantedAnswer, setWantedAnswer] = useState<WantedAnswer>()

  const actions = useTurnActions(session, {
    onSendMessage,
    onOpenFile,
    onOpenUrl,
    onOpenOverlay: setOverlay,
    onSaveAndSendFollowUp: (_messageId: string, annotation: AnnotationV1) =>
      onSendMessage(followUps.takeAlong('', annotation)),
    onRespondToCredential: props.onRespondToCredential,
  })
  const inputZone = useInputZoneProps(session, props, {
    onSubmit: (message, ...more) => onSendMessage(followUps.takeAlong(message), ...more),
    followUpItems: followUps.items,
    onShowFollowUp: (item, anchor) => setWantedAnswer((last) => wantAnswerOf(item, anchor, last)),
  })

  const isEmpty = messages.length === 0 && !isProcessing && !inputZone.inputProps.structuredInput
  const isCentred = isEmpty && !messagesLoading && !compactMode
  return (
    <div className={cn('flex min-h-0 flex-1 flex-col', isCentred && 'justify-center pb-[12vh]')}>
      {messagesLoading ? (
        <div aria-busy className="flex min-h-0 flex-1 flex-col px-4 pb-8">
          <Spinner className="m-auto size-5 text-muted-foreground" />
          {isProcessing && <ProcessingIndicator statusMessage={currentStatus?.message} />}
        </div>
      ) : isEmpty ? (
        <EmptyChat {...props} />
      ) : (
        <Transcript
          messages={messages}
          isProcessing={isProcessing}
          statusMessage={currentStatus?.message}
          sessionId={sessionId}
          sessionFolderPath={session.sessionFolderPath}
          compactMode={compactMode}
          sendMessageKey={sendKey}
          actions={actions}
          wantedAnswer={wantedAnswer}
          searchQuery={props.isSearchModeActive ? props.searchQuery : undefined}
          searchHandle={props.ref}
          onMatchInfoChange={props.onMatchInfoChange}
        />
      )}
      <ChatInputZone {...inputZone} />
      {overlay && (
        <Suspense>
          <TranscriptOverlay
            overlay={overlay}
            onClose={() => setOverlay(undefined)}
            onOpenFile={onOpenFile}
            onOpenUrl={onOpenUrl}
          />
        </Suspense>
      )}
    </div>
  )
}

function wantAnswerOf(
  { messageId, annotationId }: FollowUpInputItem,
  anchor: { x: number; y: number } | undefined,
  last: WantedAnswer | undefined,
): WantedAnswer {
  const wanted = { messageId, nonce: (last?.nonce ?? 0) + 1 }
  if (!anchor) return wanted
  return {
    ...wanted,
    request: { ...wanted, annotationId, mode: 'view', anchorX: anchor.x, anchorY: anchor.y },
  }
}
