import { useState } from 'react'
import { useTranslation } from 'react-i18next'
import { SaveFooter } from '@/components/settings/SaveFooter'
import { SettingsCard } from '@/components/settings/SettingsCard'
import { SettingsInput } from '@/components/settings/SettingsInput'
import { SettingsLoading } from '@/components/settings/SettingsLoading'
import { SettingsSection } from '@/components/settings/SettingsSection'
import { SettingsToggle } from '@/components/settings/SettingsToggle'
import { useSettingsForm } from '@/components/settings/use-settings-form'
import { toNetworkProxySettings, toProxyFormState, validateProxyUrl, type ProxyFormState } from './proxy-form'

const load = async () => toProxyFormState(await window.desktopApi.getNetworkProxySettings())
const save = (form: ProxyFormState) => window.desktopApi.setNetworkProxySettings(toNetworkProxySettings(form))

export function ProxySettings() {
  const { t } = useTranslation()
  const { form, loadError, reload, change, reset, ...state } = useSettingsForm(load, save)
  const [isChecked, setChecked] = useState(false)
  const errorOf = (address: string) => {
    const error = isChecked && validateProxyUrl(address)
    return error ? t(`settings.network.${error}`) : undefined
  }
  const hasBadAddress = form && [form.httpProxy, form.httpsProxy].some((address) => validateProxyUrl(address))
  // A bad address is stored with the others, so its field says what is wrong even while the proxy is off.
  const hasFields = form?.enabled || (isChecked && hasBadAddress)
  const onSave = () => {
    setChecked(true)
    if (!hasBadAddress) void state.save()
  }
  const onReset = () => {
    setChecked(false)
    reset()
  }

  return (
    <SettingsSection title={t('settings.network.title')}>
      {!form && <SettingsLoading error={loadError} onRetry={reload} />}
      {form && (
        <SettingsCard>
          <SettingsToggle
            label={t('settings.network.httpProxy')}
            description={t('settings.network.httpProxyDesc')}
            checked={form.enabled}
            onCheckedChange={(enabled) => change({ enabled })}
          />
          {hasFields && (
            <SettingsInput
              inCard
              label={t('settings.network.httpProxyLabel')}
              placeholder={t('settings.network.proxyPlaceholder')}
              value={form.httpProxy}
              onChange={(httpProxy) => change({ httpProxy })}
              error={errorOf(form.httpProxy)}
            />
          )}
          {hasFields && (
            <SettingsInput
              inCard
              label={t('settings.network.httpsProxyLabel')}
              placeholder={t('settings.network.proxyPlaceholder')}
              value={form.httpsProxy}
              onChange={(httpsProxy) => change({ httpsProxy })}
              error={errorOf(form.httpsProxy)}
            />
          )}
          {hasFields && (
            <SettingsInput
              inCard
              label={t('settings.network.bypassRules')}
              placeholder={t('settings.network.bypassPlaceholder')}
              value={form.noProxy}
              onChange={(noProxy) => change({ noProxy })}
            />
          )}
          {(state.isDirty || state.saveError) && (
            <SaveFooter
              isDirty={state.isDirty}
              isSaving={state.isSaving}
              error={state.saveError}
              onSave={onSave}
              onReset={onReset}
            />
          )}
        </SettingsCard>
      )}
    </SettingsSection>
  )
}
