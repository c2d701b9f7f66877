/*
 * Lays out the popover content that the label value editors share: their field as children, and
 * below it a button that removes the label. A click outside runs onLeave, which gives an editor
 * the chance to store; Escape does not run it.
 */
import { Button } from '@lumet/ui/controls/Button'
import { PopoverContent } from '@lumet/ui/controls/Popover'
import { Trash2 } from 'lucide-react'
import type { ReactNode } from 'react'
import { useTranslation } from 'react-i18next'
import { dispatchFocusInputEvent } from '@/lib/focus/focus-input-events'

export interface ValueEditorProps {
  value: string
  onValueChange: (value?: string) => void
  onRemove: () => void
  close: () => void
  sessionId?: string
}

interface ValueEditorFrameProps extends Pick<ValueEditorProps, 'onRemove' | 'close' | 'sessionId'> {
  /** The user clicks elsewhere. */
  onLeave?: () => void
  children?: ReactNode
}

export function ValueEditorFrame({ onRemove, close, sessionId, onLeave, children }: ValueEditorFrameProps) {
  const { t } = useTranslation()
  return (
    <PopoverContent
      side="top"
      align="start"
      collisionPadding={12}
      className="flex w-60 flex-col gap-1.5 p-1.5"
      // The badge may stand in a row that a click selects.
      onPointerDown={(event) => event.stopPropagation()}
      onInteractOutside={onLeave}
      onCloseAutoFocus={(event) => {
        // By default focus would go back to the badge that opened the popover.
        event.preventDefault()
        dispatchFocusInputEvent({ sessionId })
      }}
    >
      {children}
      <Button
        variant="ghost"
        size="sm"
        className="w-full justify-start text-destructive-text"
        onClick={() => {
          // Closing matters after removal too: the row tracks the open popover by index, and the
          // next label moves into this one's place.
          onRemove()
          close()
        }}
      >
        <Trash2 />
        {t('common.remove')}
      </Button>
    </PopoverContent>
  )
}
