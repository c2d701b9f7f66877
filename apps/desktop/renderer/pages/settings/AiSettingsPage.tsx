/*
 * Shows which model new chats begin with and the providers that models come from, and lets the
 * user connect or remove a provider. Data and actions both come from `useModelSettings`; the page
 * itself only remembers whether the connect dialog is open and which provider is about to be
 * removed. Connecting ends in a reload of the settings, and removing goes through a question
 * first.
 */
import { Button } from '@lumet/ui/controls/Button'
import { IconButton } from '@lumet/ui/controls/IconButton'
import { Plus, Trash2 } from 'lucide-react'
import { useState } from 'react'
import { useTranslation } from 'react-i18next'
import { ProviderConnectDialog } from '@/components/provider-connect/ProviderConnectDialog'
import { SettingsCard } from '@/components/settings/SettingsCard'
import { SettingsLoading } from '@/components/settings/SettingsLoading'
import { SettingsMenuSelectRow } from '@/components/settings/SettingsMenuSelect'
import { SettingsPageFrame } from '@/components/settings/SettingsPageFrame'
import { SettingsRow } from '@/components/settings/SettingsRow'
import { SettingsSection } from '@/components/settings/SettingsSection'
import { ConfirmDialog } from '@/components/ui/ConfirmDialog'
import { orSayWhyNot } from '@/operations/say-why-not'
import type { ProviderGroup } from './ai/provider-groups'
import { useModelSettings } from './ai/use-model-settings'

/** Where the agent's models come from, and which one new chats begin with. */
export function AiSettingsPage() {
  const { t } = useTranslation()
  // `providers` is unset until it has been loaded, which is not the same as an empty list: unset
  // shows the loading row with its error and retry, empty shows a hint. The actions stay together
  // in `settings`.
  const { models, defaultModel, providers, loadError, loadProviders, ...settings } = useModelSettings()
  const [isConnecting, setIsConnecting] = useState(false)
  // The group is also the sign that the question is open: `null` means no dialog.
  const [removing, setRemoving] = useState<ProviderGroup | null>(null)
  // Used in two places that exclude each other: within the hint when there is no provider, and
  // below the cards when there is at least one.
  const connectButton = (
    <Button variant="outline" size="sm" onClick={() => setIsConnecting(true)}>
      <Plus />
      {t('auth.connect')}
    </Button>
  )

  // A model without a name is listed by its id. The id is added as a description only if it says
  // something new: id `m1` with name `One` shows both, id `m1` with name `m1` shows it once.
  return (
    <SettingsPageFrame page="ai">
      <SettingsSection
        title={t('settings.ai.defaultSection')}
        description={t('settings.ai.defaultSectionDesc')}
      >
        <SettingsCard>
          <SettingsMenuSelectRow
            label={t('settings.ai.model')}
            description={t('settings.ai.modelDesc')}
            value={defaultModel?.id ?? ''}
            disabled={models.length === 0}
            placeholder={t('common.noAvailableModel')}
            onValueChange={(id) => void orSayWhyNot(settings.saveDefaultModel(id), 'toast.settingNotSaved')}
            options={models.map(({ id, name }) => ({
              value: id,
              label: name ?? id,
              description: name && name !== id ? id : undefined,
            }))}
          />
        </SettingsCard>
      </SettingsSection>
      <SettingsSection
        title={t('settings.ai.modelProvider')}
        description={t('settings.ai.modelProviderDesc')}
      >
        {!providers && <SettingsLoading error={loadError} onRetry={loadProviders} />}
        {providers?.length === 0 && (
          <SettingsCard>
            <SettingsRow
              label={t('settings.ai.noProvider')}
              description={t('settings.ai.noProviderModels')}
              action={connectButton}
            />
          </SettingsCard>
        )}
        {providers?.map((group) => (
          <SettingsCard key={group.baseUrl}>
            <SettingsRow
              label={group.label}
              description={t('settings.ai.modelsAvailable', { count: group.models.length })}
              action={
                <IconButton
                  icon={Trash2}
                  label={t('common.remove')}
                  of={group.label}
                  className="hover:text-destructive-text"
                  onClick={() => setRemoving(group)}
                />
              }
            />
          </SettingsCard>
        ))}
        {providers && providers.length > 0 && <div className="flex justify-end">{connectButton}</div>}
      </SettingsSection>
      <ProviderConnectDialog
        open={isConnecting}
        onOpenChange={setIsConnecting}
        onConnected={() => void orSayWhyNot(settings.reload(), 'settings.notLoaded')}
      />
      {removing && (
        <ConfirmDialog
          open
          question={t('settings.ai.confirmDeleteProvider')}
          description={removing.label}
          action={t('common.remove')}
          onCancel={() => setRemoving(null)}
          onConfirm={() => {
            // Closes the dialog at once, without waiting for the removal. `removing` on the next
            // line is still the chosen group, since setting the state does not change the constant
            // of this render.
            setRemoving(null)
            void orSayWhyNot(settings.removeProvider(removing), 'settings.ai.providerNotRemoved')
          }}
        />
      )}
    </SettingsPageFrame>
  )
}
