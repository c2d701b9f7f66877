import { Button } from '@lumet/ui/controls/Button'
import { Dialog, DialogContent, DialogFooter, DialogTitle } from '@lumet/ui/controls/Dialog'
import { useTranslation } from 'react-i18next'

interface ConfirmDialogProps {
  open: boolean
  question: string
  /** Names what happens. */
  action: string
  onConfirm: () => void
  onCancel: () => void
}

/** Asks before something is lost. */
export function ConfirmDialog({ open, question, action, onConfirm, onCancel }: ConfirmDialogProps) {
  const { t } = useTranslation()
  return (
    <Dialog open={open} onOpenChange={(isOpen) => !isOpen && onCancel()}>
      <DialogContent aria-describedby={undefined} showCloseButton={false}>
        <DialogTitle className="text-base">{question}</DialogTitle>
        <DialogFooter>
          <Button variant="secondary" onClick={onCancel}>
            {t('common.cancel')}
          </Button>
          <Button variant="destructive" onClick={onConfirm}>
            {action}
          </Button>
        </DialogFooter>
      </DialogContent>
    </Dialog>
  )
}
