import type { LoadedSkill } from '@lumet/shared/skills/skill-types'
import type { LoadedSource } from '@lumet/shared/sources/source-types'
import { cn } from '@lumet/ui/lib/cn'
import type { ClipboardEvent, ComponentProps, DragEvent, KeyboardEvent, Ref } from 'react'
import { useTranslation } from 'react-i18next'
import { getPastedFiles } from '@/lib/composer/attachment-files'
import { getSelectedBadgeText, leaveBadges } from './editable-content'
import './rich-text.css'
import type { RichTextInputHandle } from './rich-text-input-handle'
import { RotatingPlaceholder } from './RotatingPlaceholder'
import { useBadgeIcons } from './use-badge-icons'
import { useEditableText } from './use-editable-text'
import { useSelectedBadges } from './use-selected-badges'

/** More lines than these are no part of a message that one still reads while writing it. */
const LONG_TEXT_LINE_THRESHOLD = 100
/** Of a longer one, such as an export in a single line, the field would take seconds for each key. */
const LONG_TEXT_LENGTH = 50_000

export interface RichTextInputProps extends Omit<
  ComponentProps<'div'>,
  'children' | 'onChange' | 'onInput' | 'placeholder' | 'ref'
> {
  ref?: Ref<RichTextInputHandle>
  value: unknown
  onChange: (text: string) => void
  /** Right after `onChange`. The type is that of the browser's input event, `historyUndo` for instance. */
  onInput?: (text: string, cursor: number, inputType: string) => void
  placeholder?: string | string[]
  skills?: LoadedSkill[]
  sources?: LoadedSource[]
  slashCommandNames?: string[]
  workspaceId?: string
  disabled?: boolean
  onLongTextPaste?: (text: string) => void
}

const NONE: never[] = []

/** A field for plain text that shows mentions and commands as badges. The browser's own editing does the rest. */
export function RichTextInput({
  ref,
  value,
  onChange,
  onInput,
  placeholder,
  skills = NONE,
  sources = NONE,
  slashCommandNames = NONE,
  workspaceId,
  disabled = false,
  onKeyDown,
  onPaste,
  onBlur,
  onLongTextPaste,
  className,
  ...attributes
}: RichTextInputProps) {
  const known = { skills, sources, slashCommandNames, workspaceId }
  const field = useEditableText({ ref, value, known, onChange, onInput })
  useSelectedBadges(field.elementRef)
  useBadgeIcons(field.elementRef, field.text, known)
  const hints = usePlaceholderTexts(placeholder)

  const handleKeyDown = (event: KeyboardEvent<HTMLDivElement>) => {
    leaveBadges()
    // It ends the composition, and nothing else.
    if (isEscapeDuringComposition(event, field.isComposing)) event.stopPropagation()
    else onKeyDown?.(event)
  }

  const handlePaste = (event: ClipboardEvent<HTMLDivElement>) => {
    const { clipboardData } = event
    if (onPaste && getPastedFiles(clipboardData).length > 0) {
      event.preventDefault()
      onPaste(event)
      return
    }
    const text = clipboardData.getData('text/plain')
    const isLong = text.length > LONG_TEXT_LENGTH || text.split('\n').length > LONG_TEXT_LINE_THRESHOLD
    if (onLongTextPaste && isLong) {
      event.preventDefault()
      onLongTextPaste(text)
    }
    // Anything else the browser pastes itself: into a field of this kind, as plain text.
  }

  return (
    <div className="relative">
      <div
        key={field.generation}
        ref={field.elementRef}
        role="textbox"
        aria-multiline
        aria-placeholder={hints[0]}
        aria-disabled={disabled || undefined}
        tabIndex={disabled ? -1 : 0}
        contentEditable={disabled ? false : 'plaintext-only'}
        suppressContentEditableWarning
        className={cn(
          'min-h-[1.5em] wrap-anywhere whitespace-pre-wrap text-start outline-none [unicode-bidi:plaintext]',
          field.hasBadges ? 'leading-[1.6]' : 'leading-normal',
          disabled && 'cursor-not-allowed opacity-50',
          className,
        )}
        onInput={field.handleInput}
        onCompositionStart={field.handleCompositionStart}
        onCompositionEnd={field.handleCompositionEnd}
        onKeyDown={handleKeyDown}
        onPaste={handlePaste}
        onCopy={copyBadgeText}
        onCut={(event) => copyBadgeText(event) && document.execCommand('delete')}
        onDragStart={dragBadgeText}
        onBlur={(event) => {
          field.rememberCursor()
          onBlur?.(event)
        }}
        {...attributes}
      />
      {field.text === '' && !field.isComposing && hints.length > 0 && (
        <RotatingPlaceholder texts={hints} className={cn(className, 'overflow-hidden')} />
      )}
    </div>
  )
}

/** Badges travel as the text that they stand for. Elsewhere it can be read, and here it becomes a badge again. */
function copyBadgeText(event: ClipboardEvent): boolean {
  const text = getSelectedBadgeText()
  if (text === undefined) return false
  event.preventDefault()
  event.clipboardData.setData('text/plain', text)
  return true
}

function dragBadgeText(event: DragEvent): void {
  const text = getSelectedBadgeText()
  if (text === undefined) return
  event.dataTransfer.clearData()
  event.dataTransfer.setData('text/plain', text)
}

function isEscapeDuringComposition(
  event: Pick<KeyboardEvent, 'key' | 'nativeEvent'>,
  isComposing: boolean,
): boolean {
  return event.key === 'Escape' && (isComposing || event.nativeEvent.isComposing)
}

function usePlaceholderTexts(placeholder: string | string[] | undefined): string[] {
  const { t } = useTranslation()
  if (typeof placeholder === 'string') return placeholder.trim() ? [placeholder] : []
  const texts = placeholder?.filter((text) => text.trim()) ?? []
  return texts.length > 0 ? texts : [t('chatInput.placeholder.typeMessage')]
}
