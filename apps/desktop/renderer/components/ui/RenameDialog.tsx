/*
 * Asks for a new name in a dialog that is open from mount to unmount. The text is kept here until
 * it is submitted; then the caller gets the trimmed name and is told to close. Cancelling, or
 * dismissing the dialog, only calls `onClose`.
 */
import { Button } from '@lumet/ui/controls/Button'
import { Dialog, DialogContent, DialogFooter, DialogHeader, DialogTitle } from '@lumet/ui/controls/Dialog'
import { Input } from '@lumet/ui/controls/Input'
import { useState, type FormEvent } from 'react'
import { useTranslation } from 'react-i18next'

export interface RenameDialogProps {
  title: string
  /** What the field begins with. */
  value: string
  placeholder?: string
  /** Gets the new name without spaces around it; never an empty one. */
  onSubmit: (name: string) => void
  /**
   * The dialog can't hide itself: the caller has to stop rendering it when this is called.
   */
  onClose: () => void
}

/** Shown for as long as it is there. */
export function RenameDialog(props: RenameDialogProps) {
  const { title, value, placeholder, onSubmit, onClose } = props
  const { t } = useTranslation()
  // `value` is read at mount only; a later change of the prop doesn't touch what is being typed.
  const [text, setText] = useState(value)
  // "  Notes " gives "Notes", and mere spaces give an empty name, which disables saving.
  const name = text.trim()
  const submit = (event: FormEvent) => {
    // Without this the browser would submit the form itself and reload the page.
    event.preventDefault()
    if (!name) return
    onSubmit(name)
    onClose()
  }
  return (
    <Dialog open onOpenChange={(isOpen) => !isOpen && onClose()}>
      <DialogContent aria-describedby={undefined}>
        <DialogHeader>
          <DialogTitle>{title}</DialogTitle>
        </DialogHeader>
        <form className="flex flex-col gap-4" onSubmit={submit}>
          <Input
            autoFocus
            aria-label={title}
            placeholder={placeholder ?? t('common.enterName')}
            value={text}
            onChange={(event) => setText(event.target.value)}
            onFocus={(event) => event.target.select()}
          />
          <DialogFooter>
            <Button type="button" variant="secondary" onClick={onClose}>
              {t('common.cancel')}
            </Button>
            <Button disabled={!name}>{t('common.save')}</Button>
          </DialogFooter>
        </form>
      </DialogContent>
    </Dialog>
  )
}
