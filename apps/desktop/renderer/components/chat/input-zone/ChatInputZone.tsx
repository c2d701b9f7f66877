import { CHAT_LAYOUT } from '@lumet/ui/chat/chat-layout'
import { cn } from '@lumet/ui/lib/cn'
import { memo } from 'react'
import { ActiveOptionBadges } from '@/components/session-options/ActiveOptionBadges'
import { useChat } from '@/contexts/chat-context'
import { InputContainer } from './InputContainer'
import { InputErrorBoundary } from './InputErrorBoundary'
import { usePendingRequest } from './use-pending-request'

/** The band below a conversation in which one writes, or answers what the agent asks. */
export const ChatInputZone = memo(function ChatInputZone() {
  const { sessionId, isCompact, draft } = useChat()
  const { request, answer } = usePendingRequest()
  const clearDraft = () => {
    draft.setText('')
    draft.setAttachments([])
  }
  return (
    <div
      className={cn('mx-auto w-full shrink-0', CHAT_LAYOUT.maxWidth, isCompact ? 'px-3 pb-3' : 'px-4 pb-4')}
    >
      {!isCompact && <ActiveOptionBadges />}
      <InputErrorBoundary resetKey={`${sessionId}::${request?.type ?? 'freeform'}`} onClearDraft={clearDraft}>
        <InputContainer request={request} onResponse={answer} />
      </InputErrorBoundary>
    </div>
  )
})
