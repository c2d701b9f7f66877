import { useEffect, useRef, useState, type ComponentType, type KeyboardEvent } from 'react'
import { useTranslation } from 'react-i18next'
import { Button } from '../controls/Button'
import { Textarea } from '../controls/Textarea'

export interface MessageFieldProps {
  value: string
  /** Takes the focus, with the caret at the end. */
  autoFocus: boolean
  onChange: (text: string) => void
  onKeyDown: (event: KeyboardEvent) => void
  'aria-label': string
}

export interface MessageEditorProps {
  /** What the field begins with. */
  text: string
  /** As it was sent. */
  original: string
  sendMessageKey?: 'enter' | 'cmd-enter'
  /** Was begun before the chat was opened again: what is typed now is meant for the composer. */
  isLeftOver?: boolean
  /** In place of the plain field. */
  Field?: ComponentType<MessageFieldProps>
  onChange?: (text: string) => void
  onSave: (text: string) => void
  onCancel: () => void
}

/** Changes a sent message, which the agent then answers anew. */
export function MessageEditor({
  text,
  original,
  sendMessageKey = 'enter',
  isLeftOver = false,
  Field = PlainField,
  onChange,
  onSave,
  onCancel,
}: MessageEditorProps) {
  const { t } = useTranslation()
  const [changed, setChanged] = useState(text)
  const editor = useRef<HTMLDivElement>(null)
  useEffect(() => {
    // The browser only brings the text field into view, and not the buttons below it.
    if (!isLeftOver) editor.current!.scrollIntoView({ block: 'nearest' })
  }, [isLeftOver])
  const canSave = changed.trim() !== '' && changed !== original
  const press = (event: KeyboardEvent) => {
    if (event.nativeEvent.isComposing) return
    const isSave =
      event.key === 'Enter' &&
      (event.metaKey || event.ctrlKey || (sendMessageKey === 'enter' && !event.shiftKey))
    if (!isSave && event.key !== 'Escape') return
    event.preventDefault()
    event.stopPropagation()
    if (!isSave) onCancel()
    else if (canSave) onSave(changed)
  }
  return (
    <div
      ref={editor}
      data-search-exclude="true"
      className="ml-auto flex w-full max-w-[80%] scroll-my-10 flex-col items-end gap-2"
    >
      <Field
        aria-label={t('chat.editMessage')}
        value={changed}
        autoFocus={!isLeftOver}
        onChange={(next) => {
          setChanged(next)
          onChange?.(next)
        }}
        onKeyDown={press}
      />
      <div className="flex gap-2">
        <Button type="button" variant="ghost" size="sm" onClick={onCancel}>
          {t('common.cancel')}
        </Button>
        <Button type="button" size="sm" disabled={!canSave} onClick={() => onSave(changed)}>
          {t('chat.resend')}
        </Button>
      </div>
    </div>
  )
}

function PlainField({ onChange, ...props }: MessageFieldProps) {
  const field = useRef<HTMLTextAreaElement>(null)
  useEffect(() => {
    const { length } = field.current!.value
    field.current!.setSelectionRange(length, length)
  }, [])
  return (
    <Textarea
      ref={field}
      onChange={(event) => onChange(event.target.value)}
      className="max-h-96 w-full text-base"
      {...props}
    />
  )
}
