import { Button } from '@lumet/ui/controls/Button'
import {
  Dialog,
  DialogContent,
  DialogDescription,
  DialogFooter,
  DialogTitle,
} from '@lumet/ui/controls/Dialog'
import { useTranslation } from 'react-i18next'

interface SwitchDataSourceDialogProps {
  /** The data source that is chosen; without one, nothing is asked. */
  name: string | undefined
  onConfirm: () => void
  onClose: () => void
}

/** Asks before the workspace's new chats and automations begin with another data source. */
export function SwitchDataSourceDialog({ name, onConfirm, onClose }: SwitchDataSourceDialogProps) {
  const { t } = useTranslation()
  return (
    <Dialog open={name !== undefined} onOpenChange={(isOpen) => !isOpen && onClose()}>
      {name !== undefined && (
        <DialogContent>
          <DialogTitle className="text-base">{t('dataSources.switchTitle')}</DialogTitle>
          <DialogDescription>{t('dataSources.switchWarning', { name })}</DialogDescription>
          <DialogFooter>
            <Button variant="secondary" onClick={onClose}>
              {t('common.cancel')}
            </Button>
            <Button onClick={onConfirm}>{t('common.confirm')}</Button>
          </DialogFooter>
        </DialogContent>
      )}
    </Dialog>
  )
}
