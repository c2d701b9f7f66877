/*
 * Draws one message that stands outside the agent's answers, choosing its look by role. A user's
 * message becomes a bubble that can be edited, an error gets a bubble with a retry, and status,
 * info and warning become short lines or boxes. Edits that have been begun are kept under a key
 * made of the message and the server, so that a bubble drawn anew can start from them.
 */
import type { SendMessageKey } from '@lumet/shared/config/config-types'
import { ORVAN_RESPONSE_INTERRUPTED_MESSAGE } from '@lumet/shared/sessions/interruption-note'
import type { Message } from '@lumet/shared/sessions/message-types'
import { SystemMessage } from '@lumet/ui/chat/SystemMessage'
import { UserMessageBubble } from '@lumet/ui/chat/UserMessageBubble'
import { Spinner } from '@lumet/ui/controls/Spinner'
import { useAtomValue } from 'jotai'
import { useTranslation } from 'react-i18next'
import { windowServerUrlAtom } from '@/atoms/window-state'
import { forgetBegunForm, keepBegunForm, readBegunForm } from '@/lib/storage/begun-forms'
import { EditedMessageField } from './EditedMessageField'
import { ErrorBubble } from './ErrorBubble'

export interface MessageBubbleProps {
  message: Message
  onOpenFile: (path: string) => void
  onOpenUrl: (url: string) => void
  sessionId?: string
  compactMode?: boolean
  sendMessageKey?: SendMessageKey
  onRetry?: () => void
  canRetry?: boolean
  canEditUserMessage?: boolean
  /**
   * The bubble puts the message id in front of what the edit field reports. Left out, the bubble
   * gets no edit handler at all.
   */
  onEditUserMessage?: (messageId: string, text: string, original: string) => unknown
}

/** A message that stands by itself: the user's, or a line of the app. */
export function MessageBubble({
  message,
  onOpenFile,
  onOpenUrl,
  sessionId,
  compactMode,
  sendMessageKey,
  onRetry,
  canRetry,
  canEditUserMessage,
  onEditUserMessage,
}: MessageBubbleProps) {
  const { t } = useTranslation()
  const { id, role, content } = message
  // The server is part of the key, so equal message ids on two servers keep separate edits. The
  // atom is read before the switch because hooks must run in the same order for every role.
  const form = `message ${id} ${useAtomValue(windowServerUrlAtom)}`
  switch (role) {
    // An edit that is reported with a value is kept under the key; a report without one removes
    // what was kept, so an edit that is over doesn't come back.
    case 'user':
      return (
        <UserMessageBubble
          content={content}
          attachments={message.attachments}
          textElements={message.textElements}
          isPending={message.isPending}
          isQueued={message.isQueued}
          timestamp={message.timestamp}
          compactMode={compactMode}
          sendMessageKey={sendMessageKey}
          canEdit={canEditUserMessage}
          EditField={EditedMessageField}
          begunEdit={readBegunForm(form)}
          onEditing={(edit) => (edit ? keepBegunForm(form, edit) : forgetBegunForm(form))}
          onUrlClick={onOpenUrl}
          onFileClick={onOpenFile}
          onEdit={onEditUserMessage && ((...edit) => onEditUserMessage(id, ...edit))}
        />
      )
    case 'error':
      return (
        <ErrorBubble
          message={message}
          sessionId={sessionId}
          onOpenUrl={onOpenUrl}
          onRetry={onRetry}
          canRetry={canRetry}
        />
      )
    // The spinner turns for as long as the message has this role; nothing here ends it.
    case 'status':
      return (
        <p className="flex items-center gap-2 px-2 py-1 text-sm text-muted-foreground">
          <Spinner className="size-3.5" />
          {content}
        </p>
      )
    case 'info':
      // Comes before the plain info line: a finished compaction is a divider with a translated
      // label, and its content isn't shown.
      if (message.statusType === 'compaction_complete')
        return <Divider label={t('chat.conversationCompacted')} />
      // Only a content that equals the interruption note as a whole is translated; anything else
      // is shown as it came. Without an infoLevel the line counts as info.
      return (
        <SystemMessage
          content={content === ORVAN_RESPONSE_INTERRUPTED_MESSAGE ? t('chat.responseInterrupted') : content}
          type={message.infoLevel ?? 'info'}
        />
      )
    case 'warning':
      return (
        <div className="w-fit max-w-full rounded-xl bg-info/6 px-4 py-3 text-sm shadow-tinted [--shadow-color:var(--info-rgb)] sm:max-w-[80%]">
          <p className="font-medium text-info-text">{t('common.warning')}</p>
          <p className="mt-1 wrap-anywhere whitespace-pre-wrap">{content}</p>
        </div>
      )
    // A role without a case draws nothing instead of failing.
    default:
      return null
  }
}

function Divider({ label }: { label: string }) {
  return (
    <div role="separator" className="flex items-center gap-3 py-6 text-xs text-muted-foreground select-none">
      <span className="h-px flex-1 bg-border" />
      {label}
      <span className="h-px flex-1 bg-border" />
    </div>
  )
}
