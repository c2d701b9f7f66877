/*
 * Asks for confirmation of a full reset and lets it through only when the sum of two random
 * numbers has been typed in. The dialog is controlled: its caller holds the open state and learns
 * the outcome through onConfirm or onCancel. The inner form holds the numbers and the typed
 * answer, and compares them on each render to enable the destructive button.
 */
import { Button } from '@lumet/ui/controls/Button'
import {
  Dialog,
  DialogContent,
  DialogDescription,
  DialogFooter,
  DialogHeader,
  DialogTitle,
} from '@lumet/ui/controls/Dialog'
import { Input } from '@lumet/ui/controls/Input'
import { TriangleAlert } from 'lucide-react'
import { useState, type FormEvent } from 'react'
import { Trans, useTranslation } from 'react-i18next'

export interface ResetConfirmationDialogProps {
  open: boolean
  onConfirm: () => void
  onCancel: () => void
}

/** Nobody deletes everything by a slip: a small sum must be solved first. */
export function ResetConfirmationDialog({ open, onConfirm, onCancel }: ResetConfirmationDialogProps) {
  // Only closing is passed on, and any way of closing that the dialog reports counts as
  // cancelling. The caller must then set open to false itself.
  return (
    <Dialog open={open} onOpenChange={(isOpen) => !isOpen && onCancel()}>
      <DialogContent>
        <ResetForm onConfirm={onConfirm} onCancel={onCancel} />
      </DialogContent>
    </Dialog>
  )
}

/**
 * Gives a whole number from 10 to 59, so the sum lies between 20 and 118.
 */
const drawNumber = () => 10 + Math.floor(Math.random() * 50)

function ResetForm({ onConfirm, onCancel }: Omit<ResetConfirmationDialogProps, 'open'>) {
  const { t } = useTranslation()
  // Drawn in the initialiser, so the numbers stay the same while the user types. Drawing them in
  // the render body would change the sum with each key.
  const [[a, b]] = useState(() => [drawNumber(), drawNumber()] as const)
  const [answer, setAnswer] = useState('')
  // With 12 and 30 the answer must be 42. An empty field parses to NaN, which equals nothing, so
  // the button starts out disabled.
  const isCorrect = parseInt(answer, 10) === a + b
  const confirm = (event: FormEvent) => {
    // Without this the browser would submit the form itself and reload the page.
    event.preventDefault()
    // Repeats the button's condition, so that a submit arriving by another way does nothing.
    if (!isCorrect) return
    // Emptying the field makes the answer wrong again, so a form that stays mounted cannot confirm
    // twice on one answer.
    setAnswer('')
    onConfirm()
  }
  return (
    <form className="contents" onSubmit={confirm}>
      <DialogHeader>
        <DialogTitle className="flex items-center gap-2 text-destructive-text">
          <TriangleAlert className="size-4.5 shrink-0" />
          {t('dialog.reset.title')}
        </DialogTitle>
        <DialogDescription>
          <Trans i18nKey="dialog.reset.description" components={{ strong: <strong /> }} />
        </DialogDescription>
      </DialogHeader>
      <ul className="list-disc space-y-1 pl-5">
        <li>{t('dialog.reset.credentials')}</li>
        <li>{t('dialog.reset.preferences')}</li>
      </ul>
      <p>{t('dialog.reset.workspaces')}</p>
      <div className="rounded-md bg-warning/12 p-3 text-warning-text">
        <p className="font-semibold">{t('dialog.reset.backupWarning')}</p>
        <p>{t('dialog.reset.cannotUndo')}</p>
      </div>
      <label className="flex flex-wrap items-center gap-2">
        {t('dialog.reset.confirmSolve', { a, b })}
        <Input
          className="max-w-32"
          inputMode="numeric"
          placeholder={t('dialog.reset.enterAnswer')}
          value={answer}
          onChange={(event) => setAnswer(event.target.value)}
        />
      </label>
      <DialogFooter>
        <Button type="button" variant="secondary" onClick={onCancel}>
          {t('common.cancel')}
        </Button>
        <Button variant="destructive" disabled={!isCorrect}>
          {t('dialog.reset.title')}
        </Button>
      </DialogFooter>
    </form>
  )
}
