import type { LabelConfig } from '@lumet/shared/labels/label-types'
import { Popover, PopoverTrigger } from '@lumet/ui/controls/Popover'
import { lazy, Suspense, type ReactElement } from 'react'
import { TextValueEditor } from './TextValueEditor'
import { ValueEditorFrame } from './ValueEditorFrame'

/** With its calendar and its reading of dates it is large, and seldom needed. */
const DateValueEditor = lazy(() => import('./DateValueEditor'))

export interface LabelValuePopoverProps {
  label: LabelConfig
  /** As it is stored. */
  value?: string
  /** Without a value, it is taken away. */
  onValueChange: (value?: string) => void
  onRemove: () => void
  open: boolean
  onOpenChange: (isOpen: boolean) => void
  /** The chat whose text field gets the focus afterwards; without one, that of the window's. */
  sessionId?: string
  /** What it hangs from. */
  children: ReactElement
}

/** Changes the value of a label that is applied, in the way of its type, or takes the label away. */
export function LabelValuePopover({
  label,
  value = '',
  onValueChange,
  onRemove,
  open,
  onOpenChange,
  sessionId,
  children,
}: LabelValuePopoverProps) {
  const close = () => onOpenChange(false)
  const editor = { value, onValueChange, onRemove, close, sessionId }
  return (
    <Popover open={open} onOpenChange={onOpenChange}>
      <PopoverTrigger asChild>{children}</PopoverTrigger>
      {open && !label.valueType && <ValueEditorFrame {...editor} />}
      {open && label.valueType === 'date' && (
        <Suspense>
          <DateValueEditor {...editor} />
        </Suspense>
      )}
      {open && (label.valueType === 'number' || label.valueType === 'string') && (
        <TextValueEditor valueType={label.valueType} {...editor} />
      )}
    </Popover>
  )
}
