import type { UpdateInfo } from '@lumet/shared/protocol/app-requests'
import { Button } from '@lumet/ui/controls/Button'
import { Spinner } from '@lumet/ui/controls/Spinner'
import type { TFunction } from 'i18next'
import { useTranslation } from 'react-i18next'
import { SettingsCard } from '@/components/settings/SettingsCard'
import { SettingsRow } from '@/components/settings/SettingsRow'
import { SettingsSection } from '@/components/settings/SettingsSection'
import { useUpdateChecker } from '@/hooks/use-update-checker'

export function UpdateSettings() {
  const { t } = useTranslation()
  const { updateInfo, isChecking, checkForUpdates, installUpdate } = useUpdateChecker()
  const { currentVersion, latestVersion, downloadState, downloadProgress } = updateInfo
  const isReady = downloadState === 'ready'
  const isBusy = isChecking || downloadState === 'downloading' || downloadState === 'installing'
  const action =
    downloadState === 'installing' || downloadState === 'downloading'
      ? downloadState
      : isReady
        ? 'restartToUpdate'
        : isChecking
          ? 'checking'
          : 'check'
  // The state tells its failures.
  const act = () => (isReady ? installUpdate().catch(() => {}) : checkForUpdates())

  return (
    <SettingsSection title={t('settings.updates.title')}>
      <SettingsCard>
        <SettingsRow
          label={t('settings.updates.currentVersion')}
          description={updateStatusDescription(t, updateInfo)}
          action={
            <Button variant="outline" size="sm" disabled={isBusy} onClick={() => void act()}>
              {isBusy && <Spinner />}
              {t(`settings.updates.${action}`)}
            </Button>
          }
        >
          <span className="text-sm text-muted-foreground tabular-nums">{currentVersion}</span>
        </SettingsRow>
        {latestVersion && latestVersion !== currentVersion && (
          <SettingsRow label={t('settings.updates.latestVersion')}>
            <span className="text-sm text-muted-foreground tabular-nums">{latestVersion}</span>
          </SettingsRow>
        )}
        {downloadState === 'downloading' && (
          <SettingsRow label={t('settings.updates.downloadProgress')}>
            <div
              role="progressbar"
              aria-label={t('settings.updates.downloadProgress')}
              aria-valuemin={0}
              aria-valuemax={100}
              aria-valuenow={downloadProgress}
              className="h-1.5 w-40 overflow-hidden rounded-full bg-foreground/10"
            >
              <div
                className="h-full rounded-full bg-accent-solid transition-[width] duration-150"
                style={{ width: `${Math.min(100, Math.max(0, downloadProgress))}%` }}
              />
            </div>
            <span className="text-sm text-muted-foreground tabular-nums">{downloadProgress}%</span>
          </SettingsRow>
        )}
      </SettingsCard>
    </SettingsSection>
  )
}

function updateStatusDescription(t: TFunction, info: UpdateInfo): string {
  const { available, currentVersion, latestVersion, downloadState, downloadProgress, error } = info
  const version = latestVersion ?? ''
  if (downloadState === 'error') return error || t('settings.updates.errorDesc')
  if (downloadState === 'installing') return t('settings.updates.installingDesc')
  if (downloadState === 'ready') return t('settings.updates.readyDesc', { version })
  if (downloadState === 'downloading') {
    return t('settings.updates.downloadingDesc', { progress: downloadProgress })
  }
  if (available && latestVersion) return t('settings.updates.availableDesc', { version })
  if (latestVersion) return t('settings.updates.upToDateDesc', { version: currentVersion })
  return t('settings.updates.idleDesc')
}
