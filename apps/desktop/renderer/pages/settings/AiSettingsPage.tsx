import { Button } from '@lumet/ui/controls/Button'
import { Select, SelectContent, SelectItem, SelectTrigger, SelectValue } from '@lumet/ui/controls/Select'
import { Plus, Trash2 } from 'lucide-react'
import { useState } from 'react'
import { useTranslation } from 'react-i18next'
import { PanelHeader } from '@/components/ui/PanelHeader'
import { ProviderConnectDialog } from '@/components/provider-connect/ProviderConnectDialog'
import { SettingsCard } from '@/components/settings/SettingsCard'
import { SettingsRow } from '@/components/settings/SettingsRow'
import { SettingsSection } from '@/components/settings/SettingsSection'
import { ConfirmDialog } from '@/components/ui/ConfirmDialog'
import { HeaderMenu } from '@/components/ui/HeaderMenu'
import { routes } from '@/navigation/routes'
import type { ProviderGroup } from './provider-groups'
import { useModelSettings } from './use-model-settings'

/** Where the agent's models come from, and which one new chats begin with. */
export function AiSettingsPage() {
  const { t } = useTranslation()
  const { models, defaultModel, providers, ...settings } = useModelSettings()
  const [isConnecting, setIsConnecting] = useState(false)
  const [removing, setRemoving] = useState<ProviderGroup | null>(null)
  const connectButton = (
    <Button variant="outline" size="sm" onClick={() => setIsConnecting(true)}>
      <Plus />
      {t('auth.connect')}
    </Button>
  )

  return (
    <div className="flex h-full flex-col">
      <PanelHeader
        title={t('settings.ai.title')}
        actions={<HeaderMenu route={routes.view.settings('ai')} />}
      />
      <div className="@container/panel min-h-0 flex-1 overflow-y-auto">
        <div className="mx-auto flex max-w-3xl flex-col gap-8 p-5">
          <SettingsSection
            title={t('settings.ai.defaultSection')}
            description={t('settings.ai.defaultSectionDesc')}
          >
            <SettingsCard>
              <SettingsRow label={t('settings.ai.model')} description={t('settings.ai.modelDesc')}>
                <Select
                  value={defaultModel?.id ?? ''}
                  disabled={models.length === 0}
                  onValueChange={(id) => void settings.saveDefaultModel(id)}
                >
                  <SelectTrigger aria-label={t('settings.ai.model')} className="max-w-60">
                    <SelectValue placeholder={t('common.noAvailableModel')} />
                  </SelectTrigger>
                  <SelectContent align="end">
                    {models.map(({ id, name }) => (
                      <SelectItem key={id} value={id}>
                        {name}
                      </SelectItem>
                    ))}
                  </SelectContent>
                </Select>
              </SettingsRow>
            </SettingsCard>
          </SettingsSection>
          <SettingsSection
            title={t('settings.ai.modelProvider')}
            description={t('settings.ai.modelProviderDesc')}
          >
            {providers.length === 0 && (
              <SettingsCard>
                <SettingsRow
                  label={t('settings.ai.noProvider')}
                  description={t('settings.ai.noProviderModels')}
                  action={connectButton}
                />
              </SettingsCard>
            )}
            {providers.map((group) => (
              <SettingsCard key={group.baseUrl}>
                <SettingsRow
                  label={group.label}
                  description={t('settings.ai.modelsAvailable', { count: group.models.length })}
                  action={
                    <Button
                      variant="ghost"
                      size="icon-sm"
                      aria-label={t('common.remove')}
                      className="text-muted-foreground hover:text-destructive-text"
                      onClick={() => setRemoving(group)}
                    >
                      <Trash2 />
                    </Button>
                  }
                />
              </SettingsCard>
            ))}
            {providers.length > 0 && <div className="flex justify-end">{connectButton}</div>}
          </SettingsSection>
        </div>
      </div>
      <ProviderConnectDialog
        open={isConnecting}
        onOpenChange={setIsConnecting}
        onConnected={() => void settings.reload()}
      />
      <ConfirmDialog
        open={removing !== null}
        question={t('settings.ai.confirmDeleteProvider')}
        action={t('common.remove')}
        onCancel={() => setRemoving(null)}
        onConfirm={() => {
          setRemoving(null)
          if (removing) void settings.removeProvider(removing)
        }}
      />
    </div>
  )
}
