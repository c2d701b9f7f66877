/*
 * Draws a message of the user, or an editor in its place while it is being changed. For the
 * bubble, `content` is split into the text and its follow-ups, and the text into plain pieces,
 * badges and links. The state `edited` decides between the two views: the pencil or a `begunEdit`
 * sets it, and saving or cancelling clears it. Unsent changes are reported through `onEditing`, so
 * that the owner can hand them back as `begunEdit` at the next mount. A save that fails brings the
 * editor back with the changed text.
 */
import type { MessageTextElement, StoredAttachment } from '@lumet/shared/sessions/message-types'
import { Clock, Pencil } from 'lucide-react'
import { useMemo, useRef, useState } from 'react'
import { useTranslation } from 'react-i18next'
import { CopyButton } from '../controls/CopyButton'
import { IconButton } from '../controls/IconButton'
import { cn } from '../lib/cn'
import { CodesInOrder } from '../lib/CodesInOrder'
import { serverNow } from '../lib/server-clock'
import { Markdown } from '../markdown/Markdown'
import { MessageAttachments } from './MessageAttachments'
import { MessageBadge } from './MessageBadge'
import { MessageEditor, type MessageEditorProps } from './MessageEditor'
import { splitFollowUps, splitMessageText } from './message-parts'

/** A change of a sent message that is not sent yet. */
export interface BegunEdit {
  text: string
  /** The message as it was then: somebody else may change it meanwhile. */
  original: string
}

export interface UserMessageBubbleProps {
  content: string
  attachments?: StoredAttachment[]
  textElements?: MessageTextElement[]
  /** Not confirmed by the server yet. */
  isPending?: boolean
  /**
   * Dims the bubble as `isPending` does, and adds the clock below it.
   */
  isQueued?: boolean
  timestamp?: number
  compactMode?: boolean
  /** Sends a changed message, too. */
  sendMessageKey?: 'enter' | 'cmd-enter'
  /**
   * Must be set at mount for a `begunEdit` to open. The pencil needs `onEdit` as well.
   */
  canEdit?: boolean
  /** Where the message is changed. */
  EditField?: MessageEditorProps['Field']
  /** A change that was begun before the message went out of view. */
  begunEdit?: BegunEdit
  /** Hears of each change that is not sent yet, and of its end. */
  onEditing?: (edit: BegunEdit | undefined) => void
  onUrlClick?: (url: string) => void
  onFileClick?: (path: string) => void
  /** Copies by itself without it. */
  onCopy?: (text: string) => void
  /** When it fails, the text can be changed again. */
  onEdit?: (text: string, original: string) => unknown
}

export function UserMessageBubble({
  content,
  attachments = [],
  textElements,
  isPending,
  isQueued,
  timestamp,
  compactMode,
  sendMessageKey,
  canEdit,
  EditField,
  begunEdit,
  onEditing,
  onUrlClick,
  onFileClick,
  onCopy,
  onEdit,
}: UserMessageBubbleProps) {
  const { t, i18n } = useTranslation()
  // Only the first draw reads `begunEdit`. What the owner stores from `onEditing` and passes back
  // in later neither opens nor resets the editor.
  const [edited, setEdited] = useState(canEdit ? begunEdit : undefined)
  // True only if the editor opened from `begunEdit`; a change begun with the pencil starts as
  // false.
  const [isLeftOver, setLeftOver] = useState(edited !== undefined)
  // A ref and not state, as it is only a note from `onCancel` to the pencil button, which mounts
  // again after the editor is gone.
  const isCancelled = useRef(false)
  const { text, followUps } = useMemo(() => splitFollowUps(content), [content])
  const parts = useMemo(() => splitMessageText(text, textElements), [text, textElements])

  const files = attachments.length > 0 && (
    <MessageAttachments attachments={attachments} onFileClick={onFileClick} />
  )

  if (edited !== undefined) {
    const save = async (changed: string) => {
      // The editor closes before the sending, so the bubble shows `content` while `onEdit` runs.
      // `edited` in this closure still holds the change and its original.
      setEdited(undefined)
      setLeftOver(false)
      onEditing?.(undefined)
      try {
        // Passes the message as it was when the change began, not the present `content`. The await
        // inside the try catches a rejected promise as well as an error thrown at once.
        await onEdit?.(changed, edited.original)
      } catch {
        // The next try starts from the `content` of the draw that made this function. If 'a' was
        // changed to 'b' while the message became 'c', `onEdit` gets 'b' and 'a'; after a failure
        // the change is kept as 'b' with the original 'c', and saving again passes 'c'.
        const again = { text: changed, original: content }
        setEdited(again)
        onEditing?.(again)
      }
    }
    // `onChange` only reports to the owner. `edited.text` stays the text that the editor was
    // opened with, so typing alone sets no state here.
    return (
      // They stay with the message, however it is changed.
      <div className="flex flex-col items-end gap-1.5">
        {files}
        <MessageEditor
          text={edited.text}
          original={content}
          sendMessageKey={sendMessageKey}
          isLeftOver={isLeftOver}
          Field={EditField}
          onChange={(text) => onEditing?.({ ...edited, text })}
          onSave={(changed) => void save(changed)}
          onCancel={() => {
            isCancelled.current = true
            setEdited(undefined)
            setLeftOver(false)
            onEditing?.(undefined)
          }}
        />
      </div>
    )
  }
  // Without any `content`, as with attachments alone, there is no bubble, but the line with the
  // time and the buttons is still drawn.
  return (
    <div role="article" aria-label={t('chat.you')} className="group/message flex flex-col items-end gap-1.5">
      {files}
      {content !== '' && (
        <div
          className={cn(
            'max-w-[80%] rounded-2xl bg-user-message-bubble px-4 py-2.5 wrap-anywhere whitespace-pre-wrap transition-opacity text-start [unicode-bidi:plaintext]',
            compactMode ? 'text-sm' : 'text-base',
            (isPending || isQueued) && 'opacity-65',
          )}
        >
          {parts.map((part, i) => {
            if (part.type === 'text') return <CodesInOrder key={i}>{part.text}</CodesInOrder>
            if (part.type === 'badge') {
              return <MessageBadge key={i} badge={part.badge} onFileClick={onFileClick} />
            }
            return (
              <a
                key={i}
                href={part.url}
                className="text-accent-text underline underline-offset-3"
                onClick={(event) => {
                  // Keeps the browser from following the link by itself; the owner opens it, and
                  // without `onUrlClick` a click does nothing.
                  event.preventDefault()
                  onUrlClick?.(part.url)
                }}
              >
                {part.url}
              </a>
            )
          })}
          {followUps && (
            <Markdown
              className={cn(
                'text-sm whitespace-normal [&_p]:whitespace-pre-line',
                text && 'mt-3 border-t pt-3',
              )}
              onUrlClick={onUrlClick}
              onFileClick={onFileClick}
            >
              {followUps}
            </Markdown>
          )}
        </div>
      )}
      <div
        data-search-exclude="true"
        className="flex h-7 items-center text-xs text-faint-foreground select-none"
      >
        <div className="flex items-center opacity-0 transition-opacity group-focus-within/message:opacity-100 group-hover/message:opacity-100">
          {timestamp !== undefined && (
            <time className="px-2 tabular-nums" dateTime={new Date(timestamp).toISOString()}>
              {formatTime(timestamp, i18n.language)}
            </time>
          )}
          {canEdit && onEdit && (
            <IconButton
              // The field is gone, and the focus with it.
              ref={(button) => {
                // Only cancelling brings the focus back here, not saving. The flag is cleared
                // right after, since this function can run on later draws too and would take the
                // focus again. `preventScroll` keeps the chat where it is.
                if (button && isCancelled.current) button.focus({ preventScroll: true })
                isCancelled.current = false
              }}
              icon={Pencil}
              label={t('chat.editMessage')}
              onClick={() => setEdited({ text: content, original: content })}
            />
          )}
          <CopyButton text={content} onCopy={onCopy} />
        </div>
        {isQueued && (
          <span className="flex items-center gap-1.5 pr-2">
            <Clock className="size-3" />
            {t('chat.queued')}
          </span>
        )}
      </div>
    </div>
  )
}

/** The time alone for a message of today; one of last year would look like a recent one without its year. */
function formatTime(timestamp: number, language: string): string {
  // Today is taken from `serverNow()` and not straight from the device's clock.
  const [date, now] = [new Date(timestamp), new Date(serverNow())]
  const time: Intl.DateTimeFormatOptions = { hour: 'numeric', minute: '2-digit' }
  // Calendar days in the device's time zone are compared, not hours: a message of 23:50 read at
  // 0:10 already gets its date.
  if (date.toDateString() === now.toDateString()) return date.toLocaleString(language, time)
  // An undefined `year` leaves the year out. Calendar years count here, too: a message of late
  // December read in early January shows its year, though it is only days old.
  const year = date.getFullYear() === now.getFullYear() ? undefined : 'numeric'
  return date.toLocaleString(language, { ...time, month: 'short', day: 'numeric', year })
}
