import { CHAT_LAYOUT } from '@lumet/ui/chat/chat-layout'
import { cn } from '@lumet/ui/lib/cn'
import { memo, type ReactNode } from 'react'
import { InputContainer, type InputContainerProps } from './InputContainer'
import { InputErrorBoundary } from './InputErrorBoundary'

export interface ChatInputZoneProps {
  sessionId: string
  compactMode?: boolean
  /** The row above the composer that shows what is set for the session. */
  optionBadges?: ReactNode
  className?: string
  inputProps: InputContainerProps
}

/** The band below a conversation in which one writes, or answers what the agent asks. */
export const ChatInputZone = memo(function ChatInputZone({
  sessionId,
  compactMode,
  optionBadges,
  className,
  inputProps,
}: ChatInputZoneProps) {
  const { structuredInput, onInputChange, onAttachmentsChange } = inputProps
  const clearDraft = () => {
    onInputChange?.('')
    onAttachmentsChange?.([])
  }
  return (
    <div
      className={cn(
        'mx-auto w-full shrink-0',
        CHAT_LAYOUT.maxWidth,
        compactMode ? 'px-3 pb-3' : 'px-4 pb-4',
        className,
      )}
    >
      {optionBadges}
      <InputErrorBoundary
        resetKey={`${sessionId}::${structuredInput?.type ?? 'freeform'}`}
        onClearDraft={clearDraft}
      >
        <InputContainer {...inputProps} sessionId={sessionId} compactMode={compactMode} />
      </InputErrorBoundary>
    </div>
  )
})
