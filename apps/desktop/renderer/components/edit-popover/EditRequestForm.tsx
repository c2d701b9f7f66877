/*
 * A form for one request to an agent, whose unsent text outlives the popover. Typing stores the
 * text under a key made of the edit and the server; mounting reads it back, and a successful
 * `onSubmit` removes it. Enter and the button both end in `submit`, which lets one request through
 * at a time and turns a rejection into a message above the field.
 */
import { Spinner } from '@lumet/ui/controls/Spinner'
import { Textarea } from '@lumet/ui/controls/Textarea'
import { Button } from '@lumet/ui/controls/Button'
import { ArrowUp } from 'lucide-react'
import { useAtomValue } from 'jotai'
import { useState } from 'react'
import { useTranslation } from 'react-i18next'
import { windowServerUrlAtom } from '@/atoms/window-state'
import { forgetBegunForm, keepBegunForm, readBegunForm } from '@/lib/storage/begun-forms'

interface EditRequestFormProps {
  /** What is to be changed: what was written for it is there again when the popover was closed unsent. */
  id: string
  question: string
  defaultValue?: string
  placeholder: string
  /** Failing, it says why, and what was written stays. */
  onSubmit: (text: string) => Promise<void>
  onEditFile?: () => void
}

/** What stands in the popover until the agent has been told what to do. */
export function EditRequestForm(props: EditRequestFormProps) {
  const { id, question, defaultValue = '', placeholder, onSubmit, onEditFile } = props
  const { t } = useTranslation()
  // The server's address is in the key, so the same path on two servers has two separate texts.
  const form = `edit:${id} ${useAtomValue(windowServerUrlAtom)}`
  // Read once, at mounting. A stored text goes before `defaultValue`, which counts only where
  // nothing was kept.
  const [text, setText] = useState(() => readBegunForm<string>(form) ?? defaultValue)
  const [isSending, setSending] = useState(false)
  const [error, setError] = useState<string>()
  const submit = async () => {
    // Needed besides the disabled button, since Enter in the field calls this directly. Text of
    // spaces alone counts as empty.
    if (!text.trim() || isSending) return
    setSending(true)
    setError(undefined)
    try {
      await onSubmit(text.trim())
      // Only after the request was taken: a rejection skips this line, and the text is still
      // stored for another try.
      forgetBegunForm(form)
    } catch (reason) {
      setError(reason instanceof Error ? reason.message : String(reason))
      // Makes the field writable again after a failure.
      setSending(false)
    }
  }
  return (
    <form
      className="flex min-h-0 flex-1 flex-col gap-3 p-3"
      onSubmit={(event) => {
        event.preventDefault()
        void submit()
      }}
    >
      <div className="m-auto p-4 text-center text-sm text-muted-foreground select-none">
        <p className="text-base font-medium text-foreground">{question}</p>
        <p className="mt-1">{t('editPopover.justDescribe')}</p>
      </div>
      {error && (
        <p role="alert" className="text-sm wrap-anywhere text-destructive-text">
          {error}
        </p>
      )}
      <div className="relative">
        <Textarea
          autoFocus
          rows={4}
          value={text}
          readOnly={isSending}
          placeholder={placeholder}
          aria-label={question}
          onChange={({ target: { value } }) => {
            setText(value)
            // Stored at each change, as closing the popover unmounts the form without a further
            // call.
            keepBegunForm(form, value)
          }}
          onKeyDown={(event) => {
            // Shift+Enter makes a new line. While an input method is composing, Enter confirms the
            // characters, so it must not send half a word.
            if (event.key !== 'Enter' || event.shiftKey || event.nativeEvent.isComposing) return
            event.preventDefault()
            void submit()
          }}
          className="resize-none pb-10"
        />
        {onEditFile && (
          <Button
            type="button"
            variant="ghost"
            size="sm"
            className="absolute bottom-2 left-2 text-muted-foreground"
            onClick={onEditFile}
          >
            {t('common.editFile')}
          </Button>
        )}
        <Button
          size="icon-sm"
          aria-label={t('shortcuts.sendMessage')}
          disabled={!text.trim() || isSending}
          className="absolute right-2 bottom-2 rounded-full"
        >
          {isSending ? <Spinner /> : <ArrowUp />}
        </Button>
      </div>
    </form>
  )
}
