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
const isValid = ({ httpProxy, httpsProxy }: ProxyFormState) =>
  !validateProxyUrl(httpProxy) && !validateProxyUrl(httpsProxy)

const FIELDS = [
  ['httpProxy', 'httpProxyLabel', 'proxyPlaceholder'],
  ['httpsProxy', 'httpsProxyLabel', 'proxyPlaceholder'],
  ['noProxy', 'bypassRules', 'bypassPlaceholder'],
] as const

export function ProxySettings() {
  const { t } = useTranslation()
  const { form, loadError, reload, change, reset, ...state } = useSettingsForm('proxy', load, save, isValid)
  const errorOf = (address: string) => {
    const error = state.isChecked && validateProxyUrl(address)
    return error ? t(`settings.network.${error}`) : undefined
  }
  // A bad address is stored with the others, so its field says what is wrong even while the proxy is off.
  const hasFields = form && (form.enabled || (state.isChecked && !isValid(form)))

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
          {hasFields &&
            FIELDS.map(([field, label, placeholder]) => (
              <SettingsInput
                key={field}
                inCard
                label={t(`settings.network.${label}`)}
                placeholder={t(`settings.network.${placeholder}`)}
                value={form[field]}
                onChange={(text) => change({ [field]: text })}
                error={field === 'noProxy' ? undefined : errorOf(form[field])}
              />
            ))}
          {(state.isDirty || state.saveError) && (
            <SaveFooter
              isDirty={state.isDirty}
              isSaving={state.isSaving}
              error={state.saveError}
              onSave={() => void state.save()}
              onReset={reset}
            />
          )}
        </SettingsCard>
      )}
    </SettingsSection>
  )
}
