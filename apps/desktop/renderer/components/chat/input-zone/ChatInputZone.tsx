/*
 * Joins the request that waits for an answer with the area where one writes: the pending request
 * and its answer function go down to the container, inside an error boundary and a wrapper that is
 * told where focus should go.
 */
import { CHAT_LAYOUT } from '@lumet/ui/chat/chat-layout'
import { FocusReturn } from '@lumet/ui/controls/FocusReturn'
import { cn } from '@lumet/ui/lib/cn'
import { memo, useCallback } from 'react'
import { ActiveOptionBadges } from '@/components/session-options/ActiveOptionBadges'
import { useChat } from '@/contexts/chat-context'
import { dispatchFocusInputEvent } from '@/lib/focus/focus-input-events'
import { isTouchDevice } from '@/lib/platform'
import { InputContainer } from './InputContainer'
import { InputErrorBoundary } from './InputErrorBoundary'
import { usePendingRequest } from './use-pending-request'

/** The band below a conversation in which one writes, or answers what the agent asks. */
export const ChatInputZone = memo(function ChatInputZone() {
  const { sessionId, isCompact, draft } = useChat()
  const { request, answer } = usePendingRequest()
  const goOnWriting = useCallback(() => {
    // On touch screens that would raise the keyboard.
    if (!isTouchDevice()) dispatchFocusInputEvent({ sessionId })
  }, [sessionId])
  // The boundary calls this before it tries again, so text and attachments are both emptied by
  // then.
  const clearDraft = () => {
    draft.setText('')
    draft.setAttachments([])
  }
  // The reset key joins session and request type, as in `s1::freeform`: a crashed composer is
  // tried again when either changes, but not when a request follows another of the same type.
  return (
    <div
      className={cn('mx-auto w-full shrink-0', CHAT_LAYOUT.maxWidth, isCompact ? 'px-3 pb-3' : 'px-4 pb-4')}
    >
      <FocusReturn to={goOnWriting}>
        {!isCompact && <ActiveOptionBadges />}
        <InputErrorBoundary
          resetKey={`${sessionId}::${request?.type ?? 'freeform'}`}
          onClearDraft={clearDraft}
        >
          <InputContainer request={request} onResponse={answer} />
        </InputErrorBoundary>
      </FocusReturn>
    </div>
  )
})
