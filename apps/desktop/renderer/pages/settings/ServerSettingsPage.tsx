/*
 * Edits the stored configuration of the server and shows it beside the status the server reports.
 * One load fetches both: the configuration becomes the form, while the status goes into a state of
 * its own and is fetched again after a reconnect. Edits stay in the form until the footer's save
 * button writes them, so `form` and `saved` can differ. Several parts of the page depend on that
 * difference, such as the footer and the connection section.
 */
import type { ServerStatus } from '@lumet/shared/protocol/app-requests'
import { Button } from '@lumet/ui/controls/Button'
import { RotateCw, TriangleAlert } from 'lucide-react'
import { useCallback, useEffect, useState } from 'react'
import { useTranslation } from 'react-i18next'
import { toast } from 'sonner'
import { SaveFooter } from '@/components/settings/SaveFooter'
import { SettingsCard } from '@/components/settings/SettingsCard'
import { SettingsInputRow } from '@/components/settings/SettingsInput'
import { SettingsLoading } from '@/components/settings/SettingsLoading'
import { SettingsPageFrame } from '@/components/settings/SettingsPageFrame'
import { SettingsSection } from '@/components/settings/SettingsSection'
import { SettingsToggle } from '@/components/settings/SettingsToggle'
import { useSettingsForm } from '@/components/settings/use-settings-form'
import { WarningStrip } from '@/components/settings/WarningStrip'
import { orSayWhyNot } from '@/operations/say-why-not'
import { RunningServerRows } from './server/RunningServerRows'
import {
  configToForm,
  formToConfig,
  validateServerForm,
  type ServerFormErrors,
  type ServerFormState,
} from './server/server-form'
import { TlsFileRow } from './server/TlsFileRow'

/**
 * The form has a shape of its own: `configToForm` makes it on loading, and this converts it back
 * before it is stored.
 */
const save = (form: ServerFormState) => window.desktopApi.setServerConfig(formToConfig(form))
/**
 * The validator answers with an object of errors by field, and no keys means valid. Since keys are
 * counted and not values, a field without an error must be left out, not set to undefined.
 */
const isValid = (form: ServerFormState) => Object.keys(validateServerForm(form)).length === 0

/** Whether and how other machines reach this app's server. What is stored holds from the next start on. */
export function ServerSettingsPage() {
  const { t } = useTranslation()
  // Kept apart from the form, so a fresh status after a reconnect does not touch what the user has
  // typed.
  const [status, setStatus] = useState<ServerStatus>()
  // The list of dependencies is empty because nothing from a render is used but a state setter,
  // which React keeps stable.
  const load = useCallback(async () => {
    const api = window.desktopApi
    const [config, status] = await Promise.all([api.getServerConfig(), api.getServerStatus()])
    // Set on the side, since the form hook takes just the form as the result of `load`. The page
    // waits for both below.
    setStatus(status)
    return configToForm(config)
  }, [])
  // It may have been started anew.
  useEffect(
    () =>
      window.desktopApi.onReconnected(() => {
        // If this request fails, the last known status stays on the page and no error is raised.
        // The result of `onReconnected` is returned to React as the cleanup of the effect.
        void window.desktopApi.getServerStatus().then(setStatus, () => {})
      }),
    [],
  )
  // What is not named here stays in `state`; that keeps the hook's `save`, which takes no
  // argument, apart from the module's `save` that is passed in.
  const { form, saved, loadError, reload, change, reset, ...state } = useSettingsForm(
    'server',
    load,
    save,
    isValid,
  )
  // Past this check `form`, `saved` and `status` are set, and the code below reads them without
  // asking again. It has to come after the hooks.
  if (!form || !saved || !status) {
    return (
      <SettingsPageFrame page="server">
        <SettingsLoading error={loadError} onRetry={reload} />
      </SettingsPageFrame>
    )
  }

  // Worked out anew on each render, so a corrected field loses its error without another attempt
  // to save.
  const found = validateServerForm(form)
  // An error is held back until `isChecked` is true. What the validator found is a text key,
  // translated here.
  const errorOf = (field: keyof ServerFormErrors) =>
    state.isChecked && found[field] ? t(found[field]) : undefined
  const onSave = async () => {
    // A falsy result shows no toast; the footer is where `saveError` appears.
    if (await state.save()) toast.success(t('settings.server.saved'))
  }
  // Switching off a server that is stored as on gives `form.enabled` false and `saved.enabled`
  // true, so the connection section stays until that change is saved. When both are false it
  // disappears.
  const hasConnection = form.enabled || saved.enabled
  // One footer serves two places: the end of the connection card, or under the toggle when that
  // card is hidden. The two conditions exclude each other, so it is not drawn twice. A failed save
  // keeps it visible too.
  const footer = (state.isDirty || state.saveError) && (
    <SaveFooter
      isDirty={state.isDirty}
      isSaving={state.isSaving}
      error={state.saveError}
      onSave={() => void onSave()}
      onReset={reset}
    />
  )

  // The warning about TLS follows the form and not what is stored: it shows while the toggle is on
  // and at least one of the two files is empty, so a certificate without a key still brings it up.
  // The status just picks its wording.
  return (
    <SettingsPageFrame page="server">
      <SettingsSection title={t('settings.server.remoteAccess')}>
        <SettingsCard>
          <SettingsToggle
            label={t('settings.server.enableServerMode')}
            description={t('settings.server.allowRemoteConnections')}
            checked={form.enabled}
            onCheckedChange={(enabled) => change({ enabled })}
          />
          {!hasConnection && footer}
        </SettingsCard>
        {status.problem && (
          <WarningStrip icon={TriangleAlert}>
            {t('settings.server.unreachable', { reason: status.problem })}
          </WarningStrip>
        )}
        {status.needsRestart && (
          <WarningStrip
            icon={RotateCw}
            action={
              <Button
                variant="outline"
                size="sm"
                onClick={() => void orSayWhyNot(window.desktopApi.restartServer(), 'common.failed')}
              >
                {t('settings.server.restartNow')}
              </Button>
            }
          >
            {t('settings.server.restartRequired')}
          </WarningStrip>
        )}
      </SettingsSection>
      {hasConnection && (
        <SettingsSection title={t('settings.server.connectionSection')}>
          <SettingsCard>
            <SettingsInputRow
              label={t('settings.server.port')}
              placeholder="9100"
              value={form.port}
              onChange={(port) => change({ port })}
              error={errorOf('port')}
            />
            {form.enabled && <RunningServerRows status={status} />}
            <TlsFileRow
              label={t('settings.server.certificate')}
              path={form.tlsCertPath}
              onChange={(tlsCertPath) => change({ tlsCertPath })}
              error={errorOf('tlsCertPath')}
            />
            <TlsFileRow
              label={t('settings.server.privateKey')}
              path={form.tlsKeyPath}
              onChange={(tlsKeyPath) => change({ tlsKeyPath })}
              error={errorOf('tlsKeyPath')}
            />
            {footer}
          </SettingsCard>
          {form.enabled && !(form.tlsCertPath && form.tlsKeyPath) && (
            <WarningStrip icon={TriangleAlert}>
              {t(status.insecureWarning ? 'settings.server.insecureWarning' : 'settings.server.noTlsWarning')}
            </WarningStrip>
          )}
        </SettingsSection>
      )}
    </SettingsPageFrame>
  )
}
