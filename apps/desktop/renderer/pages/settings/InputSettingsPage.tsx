import type { SendMessageKey } from '@lumet/shared/config/config-types'
import { useTranslation } from 'react-i18next'
import { SettingsCard } from '@/components/settings/SettingsCard'
import { SettingsLoading } from '@/components/settings/SettingsLoading'
import { SettingsMenuSelectRow } from '@/components/settings/SettingsMenuSelect'
import { SettingsPageFrame } from '@/components/settings/SettingsPageFrame'
import { SettingsSection } from '@/components/settings/SettingsSection'
import { SettingsToggle } from '@/components/settings/SettingsToggle'
import { useStoredSettings } from '@/components/settings/use-stored-settings'
import { isMac } from '@/lib/platform'
import { announceSettingsChange } from '@/lib/settings-changes'

interface InputSettings {
  autoCapitalisation: boolean
  spellCheck: boolean
  sendMessageKey: SendMessageKey
}

async function loadInputSettings(): Promise<InputSettings> {
  const api = window.desktopApi
  const [autoCapitalisation, spellCheck, sendMessageKey] = await Promise.all([
    api.getAutoCapitalisation(),
    api.getSpellCheck(),
    api.getSendMessageKey(),
  ])
  return { autoCapitalisation, spellCheck, sendMessageKey }
}

async function saveInputSetting<Key extends keyof InputSettings>(key: Key, value: InputSettings[Key]) {
  const api = window.desktopApi
  if (key === 'sendMessageKey') await api.setSendMessageKey(value as SendMessageKey)
  else if (key === 'spellCheck') await api.setSpellCheck(value as boolean)
  else await api.setAutoCapitalisation(value as boolean)
  announceSettingsChange('input')
}

/** How the message field behaves. */
export function InputSettingsPage() {
  const { t } = useTranslation()
  const { values, error, reload, change } = useStoredSettings(loadInputSettings, saveInputSetting)
  return (
    <SettingsPageFrame page="input">
      {!values && <SettingsLoading error={error} onRetry={reload} />}
      {values && (
        <>
          <SettingsSection title={t('settings.input.typing')} description={t('settings.input.typingDesc')}>
            <SettingsCard>
              <SettingsToggle
                label={t('settings.input.autoCapitalisation')}
                description={t('settings.input.autoCapitalisationDesc')}
                checked={values.autoCapitalisation}
                onCheckedChange={(on) => void change('autoCapitalisation', on)}
              />
              <SettingsToggle
                label={t('settings.input.spellCheck')}
                description={t('settings.input.spellCheckDesc')}
                checked={values.spellCheck}
                onCheckedChange={(on) => void change('spellCheck', on)}
              />
            </SettingsCard>
          </SettingsSection>
          <SettingsSection title={t('settings.input.sending')} description={t('settings.input.sendingDesc')}>
            <SettingsCard>
              <SettingsMenuSelectRow
                label={t('settings.input.sendMessageKey')}
                description={t('settings.input.sendMessageKeyDesc')}
                value={values.sendMessageKey}
                onValueChange={(key) => void change('sendMessageKey', key as SendMessageKey)}
                options={[
                  { value: 'enter', label: isMac ? 'Enter ↵' : 'Enter' },
                  { value: 'cmd-enter', label: isMac ? '⌘ + Enter' : 'Ctrl + Enter' },
                ]}
              />
            </SettingsCard>
          </SettingsSection>
        </>
      )}
    </SettingsPageFrame>
  )
}
