import { Button } from '@lumet/ui/controls/Button'
import {
  Dialog,
  DialogContent,
  DialogDescription,
  DialogFooter,
  DialogTitle,
} from '@lumet/ui/controls/Dialog'
import type { ReactNode } from 'react'
import { useTranslation } from 'react-i18next'

interface ConfirmDialogProps {
  open: boolean
  question: string
  /** Of the question, where it is not the page's. */
  questionLang?: string
  /** Stands below the question. */
  description?: ReactNode
  /** Names what happens. */
  action: string
  /** Nothing is lost by it. */
  isHarmless?: boolean
  onConfirm: () => void
  onCancel: () => void
}

/** Asks before something is lost, or reaches others. */
export function ConfirmDialog(props: ConfirmDialogProps) {
  const { open, question, description, action, isHarmless, onConfirm, onCancel } = props
  const { t } = useTranslation()
  return (
    <Dialog open={open} onOpenChange={(isOpen) => !isOpen && onCancel()}>
      <DialogContent {...(!description && { 'aria-describedby': undefined })} showCloseButton={false}>
        <DialogTitle lang={props.questionLang} className="text-base">
          {question}
        </DialogTitle>
        {description && <DialogDescription className="wrap-anywhere">{description}</DialogDescription>}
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
