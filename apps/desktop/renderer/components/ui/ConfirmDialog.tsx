import { Button } from '@lumet/ui/controls/Button'
import { Dialog, DialogContent, DialogFooter, DialogTitle } from '@lumet/ui/controls/Dialog'
import { useTranslation } from 'react-i18next'

interface ConfirmDialogProps {
  open: boolean
  question: string
  /** Names what happens. */
  action: string
  /** Nothing is lost by it. */
  isHarmless?: boolean
  onConfirm: () => void
  onCancel: () => void
}

/** Asks before something is lost, or reaches others. */
export function ConfirmDialog(props: ConfirmDialogProps) {
  const { open, question, action, isHarmless, onConfirm, onCancel } = props
  const { t } = useTranslation()
  return (
    <Dialog open={open} onOpenChange={(isOpen) => !isOpen && onCancel()}>
      <DialogContent aria-describedby={undefined} showCloseButton={false}>
        <DialogTitle className="text-base">{question}</DialogTitle>
        <DialogFooter>
          <Button variant="secondary" onClick={onCancel}>
            {t('common.cancel')}
          </Button>
          <Button variant={isHarmless ? 'default' : 'destructive'} onClick={onConfirm}>
            {action}
          </Button>
        </DialogFooter>
      </DialogContent>
    </Dialog>
  )
}
