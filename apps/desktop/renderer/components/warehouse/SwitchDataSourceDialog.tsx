import { useTranslation } from 'react-i18next'
import { ConfirmDialog } from '@/components/ui/ConfirmDialog'

interface SwitchDataSourceDialogProps {
  /** The data source that is chosen; without one, nothing is asked. */
  name: string | undefined
  onConfirm: () => void
  onClose: () => void
}

/** Asks before the workspace's new chats and automations begin with another data source. */
export function SwitchDataSourceDialog({ name, onConfirm, onClose }: SwitchDataSourceDialogProps) {
  const { t } = useTranslation()
  if (name === undefined) return null
  return (
    <ConfirmDialog
      open
      question={t('dataSources.switchTitle')}
      description={t('dataSources.switchWarning', { name })}
      action={t('common.confirm')}
      isHarmless
      onConfirm={onConfirm}
      onCancel={onClose}
    />
  )
}
