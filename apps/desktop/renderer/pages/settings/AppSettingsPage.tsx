/*
 * Shows the switches that belong to the app as a whole, followed by the proxy and update settings.
 * `useStoredSettings` fills the switches through `loadSwitches` and writes a single one through
 * `saveSwitch`, while the table `SWITCHES` decides their order, texts and what each needs from the
 * server. The proxy and update parts do not wait for the switches to load.
 */
import { BROWSER_PANE } from '@lumet/shared/protocol/contracts/browser-pane'
import { SETTINGS_GUI } from '@lumet/shared/protocol/contracts/settings-gui'
import { useTranslation } from 'react-i18next'
import { SettingsCard } from '@/components/settings/SettingsCard'
import { SettingsLoading } from '@/components/settings/SettingsLoading'
import { SettingsPageFrame } from '@/components/settings/SettingsPageFrame'
import { SettingsSection } from '@/components/settings/SettingsSection'
import { SettingsToggle } from '@/components/settings/SettingsToggle'
import { useStoredSettings } from '@/components/settings/use-stored-settings'
import { announceSettingsChange } from '@/lib/settings-changes'
import { ProxySettings } from './app/ProxySettings'
import { UpdateSettings } from './app/UpdateSettings'

/**
 * The keys tie the parts together: the table, the loaded values and `saveSwitch` all use them.
 */
interface AppSwitches {
  notifications: boolean
  keepAwake: boolean
  browserTool: boolean
}

async function loadSwitches(): Promise<AppSwitches> {
  const api = window.desktopApi
  // Asked for side by side. If one question fails the whole load fails, so the page never shows
  // just some of the values.
  const [notifications, keepAwake, browserTool] = await Promise.all([
    api.getNotificationsEnabled(),
    api.getKeepAwakeWhileRunning(),
    api.getBrowserToolEnabled(),
  ])
  return { notifications, keepAwake, browserTool }
}

async function saveSwitch(key: keyof AppSwitches, isOn: boolean): Promise<void> {
  const api = window.desktopApi
  if (key === 'keepAwake') await api.setKeepAwakeWhileRunning(isOn)
  else if (key === 'browserTool') await api.setBrowserToolEnabled(isOn)
  else {
    await api.setNotificationsEnabled(isOn)
    // Reached only when the setting was stored, as a failed call throws before it.
    announceSettingsChange('notifications')
  }
}

const { setKeepAwakeWhileRunning, setNetworkProxySettings } = SETTINGS_GUI

/**
 * Each entry holds the key, the title, the label and, where there is one, the contract whose
 * channel must be available. Notifications name none and are therefore offered everywhere. The
 * description's key is the label's with `Desc` added, as in `settings.tools.builtInBrowser` and
 * `settings.tools.builtInBrowserDesc`, so both texts must exist.
 */
const SWITCHES = [
  ['notifications', 'settings.notifications.title', 'settings.notifications.desktopNotifications'],
  ['keepAwake', 'settings.power.title', 'settings.power.keepScreenAwake', setKeepAwakeWhileRunning],
  ['browserTool', 'settings.tools.title', 'settings.tools.builtInBrowser', BROWSER_PANE['browserPane.list']],
] as const

/** A server without windows has none of what some of these are about. */
const isOffered = (needed?: { channel: string }) =>
  !needed || window.desktopApi.isChannelAvailable(needed.channel)

/** What concerns the app itself, whatever workspace a window shows. */
export function AppSettingsPage() {
  const { t } = useTranslation()
  const { values, error, reload, change } = useStoredSettings(loadSwitches, saveSwitch)
  return (
    <SettingsPageFrame page="app">
      {!values && <SettingsLoading error={error} onRetry={reload} />}
      {values &&
        SWITCHES.filter(([, , , needed]) => isOffered(needed)).map(([key, titleKey, labelKey]) => (
          <SettingsSection key={key} title={t(titleKey)}>
            <SettingsCard>
              <SettingsToggle
                label={t(labelKey)}
                description={t(`${labelKey}Desc`)}
                checked={values[key]}
                onCheckedChange={(isOn) => void change(key, isOn)}
              />
            </SettingsCard>
          </SettingsSection>
        ))}
      {isOffered(setNetworkProxySettings) && <ProxySettings />}
      <UpdateSettings />
    </SettingsPageFrame>
  )
}
