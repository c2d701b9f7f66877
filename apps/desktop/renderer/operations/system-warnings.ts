import { i18n } from '@lumet/shared/i18n/setup'
import { toast } from 'sonner'
import type { DesktopApi } from '../../transport/desktop-api'
import { openOutside } from './open-url'

const REDISTRIBUTABLE_URL = 'https://aka.ms/vs/17/release/vc_redist.x64.exe'

/** Tells of what the machine lacks, until the notice is closed. */
export async function showSystemWarnings(api: DesktopApi): Promise<void> {
  const { vcredistMissing, downloadUrl = REDISTRIBUTABLE_URL } = await api.getSystemWarnings()
  if (!vcredistMissing) return
  toast.warning(i18n.t('toast.vcRedistNotFound'), {
    description: i18n.t('toast.vcRedistNotFoundDesc'),
    duration: Infinity,
    action: {
      label: i18n.t('toast.install'),
      onClick: () => openOutside(downloadUrl),
    },
  })
}

/** Else the user would only hear of each connection that its password is wrong. */
export async function showCredentialWarning(api: DesktopApi): Promise<void> {
  const { issues } = await api.checkCredentialHealth()
  if (!issues.some(({ type }) => type === 'decryption_failed' || type === 'file_corrupted')) return
  const description = i18n.t('toast.credentialsUnreadableDesc')
  toast.warning(i18n.t('toast.credentialsUnreadable'), { id: 'credentials', duration: Infinity, description })
}
