import { useTranslation } from 'react-i18next'
import { SettingsCard } from '@/components/settings/SettingsCard'
import { SettingsLoading } from '@/components/settings/SettingsLoading'
import { SettingsSection } from '@/components/settings/SettingsSection'
import { SettingsToggle } from '@/components/settings/SettingsToggle'
import { useStoredSettings } from '@/components/settings/use-stored-settings'
import { announceSettingsChange } from '@/lib/settings-changes'

const load = async () => ({ richToolDescriptions: await window.desktopApi.getRichToolDescriptions() })

async function save(_key: string, isOn: boolean): Promise<void> {
  await window.desktopApi.setRichToolDescriptions(isOn)
  announceSettingsChange('toolDescriptions')
}

export function InterfaceSettings() {
  const { t } = useTranslation()
  const { values, error, reload, change } = useStoredSettings(load, save)
  return (
    <SettingsSection title={t('settings.appearance.interface')}>
      {!values && <SettingsLoading error={error} onRetry={reload} />}
      {values && (
        <SettingsCard>
          <SettingsToggle
            label={t('settings.appearance.richToolDescriptions')}
            description={t('settings.appearance.richToolDescriptionsDesc')}
            checked={values.richToolDescriptions}
            onCheckedChange={(isOn) => void change('richToolDescriptions', isOn)}
          />
        </SettingsCard>
      )}
    </SettingsSection>
  )
}
