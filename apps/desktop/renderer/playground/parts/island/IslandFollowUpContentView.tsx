/*
 * Draws an island view with a text field and buttons to cancel and submit. The text lives with the
 * caller, who hears of each change and passes it back as `value`; the remaining props go on to
 * `IslandContentView`. Keys and buttons lead to the same two callbacks.
 */
import { useTranslation } from 'react-i18next'
import { Button } from '@lumet/ui/controls/Button'
import { Textarea } from '@lumet/ui/controls/Textarea'
import { IslandContentView, type IslandContentViewProps } from './IslandContentView'

export interface IslandFollowUpContentViewProps extends Omit<IslandContentViewProps, 'children'> {
  value: string
  onValueChange: (text: string) => void
  onCancel: () => void
  onSubmit: (text: string) => void
  /** In pixels; longer texts scroll. */
  maxInputHeight?: number
  submitLabel?: string
}

/** A view to write a note in. */
export function IslandFollowUpContentView({
  value,
  onValueChange,
  onCancel,
  onSubmit,
  maxInputHeight = 240,
  submitLabel,
  ...view
}: IslandFollowUpContentViewProps) {
  const { t } = useTranslation()
  return (
    <IslandContentView {...view}>
      <form
        className="flex w-80 max-w-full flex-col gap-2 p-2"
        onSubmit={(event) => {
          // Otherwise the browser would send the form itself and load a page.
          event.preventDefault()
          onSubmit(value)
        }}
      >
        <Textarea
          autoFocus
          value={value}
          placeholder={t('chat.annotationPlaceholder')}
          aria-label={t('chat.followUp')}
          style={{ maxHeight: maxInputHeight }}
          onChange={(event) => onValueChange(event.target.value)}
          onKeyDown={(event) => {
            // Both keys also belong to input methods while a word is being written.
            if (event.nativeEvent.isComposing) return
            if (event.key === 'Escape') {
              // The island's own Escape handler skips prevented events, so the key cancels the
              // note without also asking to close the dialog.
              event.preventDefault()
              event.stopPropagation()
              onCancel()
            } else if (event.key === 'Enter' && !event.shiftKey) {
              // Stands before the test for blank text, so Enter never adds a line; Shift+Enter
              // still does.
              event.preventDefault()
              // Trimming is only for the test, the same one that disables the submit button; the
              // text goes out as typed.
              if (value.trim()) onSubmit(value)
            }
          }}
        />
        <div className="flex justify-end gap-2">
          <Button type="button" size="sm" variant="ghost" onClick={onCancel}>
            {t('common.cancel')}
          </Button>
          <Button type="submit" size="sm" disabled={!value.trim()}>
            {submitLabel ?? t('chat.followUp')}
          </Button>
        </div>
      </form>
    </IslandContentView>
  )
}
