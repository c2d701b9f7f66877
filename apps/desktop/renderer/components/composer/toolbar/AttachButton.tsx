import { Paperclip } from 'lucide-react'
import { useRef } from 'react'
import { useTranslation } from 'react-i18next'
import { useChat } from '@/contexts/chat-context'
import { useSessionValue } from '@/hooks/use-session-field'
import { dispatchFocusInputEvent } from '@/lib/focus/focus-input-events'
import { FreeFormInputContextBadge } from './ContextBadge'
import { hasNoMessages } from './has-no-messages'

export interface AttachButtonProps {
  count: number
  onFiles: (files: File[]) => void
}

/** In a chat without messages it shows its name. */
export function AttachButton({ count, onFiles }: AttachButtonProps) {
  const { t } = useTranslation()
  const { sessionId, isCompact, isDisabled } = useChat()
  const isEmpty = useSessionValue(sessionId, hasNoMessages)
  const picker = useRef<HTMLInputElement>(null)
  const invitation = isCompact ? t('chat.attach') : t('chat.attachFiles')
  return (
    <>
      <input
        ref={picker}
        type="file"
        multiple
        hidden
        onChange={({ currentTarget }) => {
          onFiles([...(currentTarget.files ?? [])])
          // The same file can be chosen again.
          currentTarget.value = ''
        }}
      />
      <FreeFormInputContextBadge
        icon={<Paperclip />}
        label={count > 0 ? t('chat.filesCount', { count }) : invitation}
        tooltip={t('chat.attachFilesTooltip')}
        hasSelection={count > 0}
        isExpanded={isEmpty && !isCompact}
        disabled={isDisabled}
        className="shrink-0"
        onClick={({ detail }) => {
          // A double click would open a second dialog behind the first, and the same file be chosen in both.
          if (detail > 1) return
          // Also when no file is chosen.
          dispatchFocusInputEvent({ sessionId })
          picker.current?.click()
        }}
      />
    </>
  )
}
