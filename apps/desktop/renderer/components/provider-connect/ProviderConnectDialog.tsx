/*
 * Shows ProviderConnectForm in a dialog whose open state belongs to the caller. Cancelling,
 * connecting and the dialog's own ways of closing all end in onOpenChange, so the dialog goes only
 * when the caller changes open. Its title is for screen readers alone.
 */
import type { OrvanProviderConnectResult } from '@lumet/shared/dadud/core/engine-settings-types'
import { Dialog, DialogContent, DialogTitle } from '@lumet/ui/controls/Dialog'
import { useTranslation } from 'react-i18next'
import { ProviderConnectForm } from './ProviderConnectForm'

export interface ProviderConnectDialogProps {
  open: boolean
  onOpenChange: (open: boolean) => void
  onConnected: (result: OrvanProviderConnectResult) => void
}

export function ProviderConnectDialog(props: ProviderConnectDialogProps) {
  const { open, onOpenChange, onConnected } = props
  const { t } = useTranslation()
  const close = () => onOpenChange(false)
  return (
    <Dialog open={open} onOpenChange={onOpenChange}>
      <DialogContent aria-describedby={undefined} className="max-h-[90vh] max-w-lg">
        <DialogTitle className="sr-only">{t('providerConnect.title')}</DialogTitle>
        <ProviderConnectForm
          onCancel={close}
          onConnected={(result) => {
            // Comes before the closing, so if it throws, the dialog stays open. A promise it
            // returns is not awaited.
            onConnected(result)
            close()
          }}
        />
      </DialogContent>
    </Dialog>
  )
}
