/*
 * Lets the user set capitalisation, spell check and the key that sends a message. A choice takes
 * two ways: it goes into `inputPreferencesAtom` at once, so that message fields follow without
 * delay, and through `useStoredSettings` to `savePreference`, which stores it. Whatever comes of
 * the storing, a settings change is announced.
 */
import type { SendMessageKey } from '@lumet/shared/config/config-types'
import { useSetAtom } from 'jotai'
import { useTranslation } from 'react-i18next'
import {
  inputPreferencesAtom,
  readInputPreferences,
  type InputPreferences,
} from '@/components/composer/use-input-preferences'
import { SettingsCard } from '@/components/settings/SettingsCard'
import { SettingsLoading } from '@/components/settings/SettingsLoading'
import { SettingsMenuSelectRow } from '@/components/settings/SettingsMenuSelect'
import { SettingsPageFrame } from '@/components/settings/SettingsPageFrame'
import { SettingsSection } from '@/components/settings/SettingsSection'
import { SettingsToggle } from '@/components/settings/SettingsToggle'
import { useStoredSettings } from '@/components/settings/use-stored-settings'
import { isMac } from '@/lib/platform'
import { announceSettingsChange } from '@/lib/settings-changes'

/**
 * The casts are needed because checking `key` does not narrow the type of `value` in a generic
 * function. The last branch takes every key not named before it, so a new preference needs a
 * branch of its own or it would be stored as auto-capitalisation.
 */
async function savePreference<Key extends keyof InputPreferences>(key: Key, value: InputPreferences[Key]) {
  const api = window.desktopApi
  // There is no `catch`: a failure still reaches the caller after the announcement.
  try {
    if (key === 'sendKey') await api.setSendMessageKey(value as SendMessageKey)
    else if (key === 'spellCheck') await api.setSpellCheck(value as boolean)
    else await api.setAutoCapitalisation(value as boolean)
  } finally {
    // Also after a failure: the composers of this page follow a choice before it is stored.
    announceSettingsChange('input')
  }
}

/** How the message field behaves. */
export function InputSettingsPage() {
  const { t } = useTranslation()
  const { values, error, reload, change } = useStoredSettings(readInputPreferences, savePreference)
  const follow = useSetAtom(inputPreferencesAtom)
  const choose = <Key extends keyof InputPreferences>(key: Key, value: InputPreferences[Key]) => {
    // Only the chosen key is replaced; the other preferences in the atom stay as they are.
    follow((known) => ({ ...known, [key]: value }))
    void change(key, value)
  }
  // The stored values `enter` and `cmd-enter` are the same on each platform. Only the label
  // differs: `cmd-enter` reads "⌘ + Enter" on a Mac and "Ctrl + Enter" elsewhere.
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
                onCheckedChange={(on) => choose('autoCapitalisation', on)}
              />
              <SettingsToggle
                label={t('settings.input.spellCheck')}
                description={t('settings.input.spellCheckDesc')}
                checked={values.spellCheck}
                onCheckedChange={(on) => choose('spellCheck', on)}
              />
            </SettingsCard>
          </SettingsSection>
          <SettingsSection title={t('settings.input.sending')} description={t('settings.input.sendingDesc')}>
            <SettingsCard>
              <SettingsMenuSelectRow
                label={t('settings.input.sendMessageKey')}
                description={t('settings.input.sendMessageKeyDesc')}
                value={values.sendKey}
                onValueChange={(key) => choose('sendKey', key as SendMessageKey)}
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
