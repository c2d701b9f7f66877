/*
 * Lists the extensions of the merged snapshot as cards, or an empty state when there are none.
 * Each card sums up one extension and puts a row below for each of its settings. A save travels
 * from the row through settings.run to the engine's API, and the result goes back to the row.
 */
import type { OrvanExtensionSettingsEntry } from '@lumet/shared/dadud/core/engine-settings-types'
import { useTranslation } from 'react-i18next'
import { SettingsCard, SettingsCardContent } from '@/components/settings/SettingsCard'
import { SettingsSection } from '@/components/settings/SettingsSection'
import { EmptyState } from './EmptyState'
import { ExtensionSettingRow } from './ExtensionSettingRow'
import type { EngineSettings } from './use-engine-settings'

/** What the engine was extended with, and the settings that came along. */
export function ExtensionsTab({ settings }: { settings: EngineSettings }) {
  const { t } = useTranslation()
  // Both the cards and the empty state come from this one list, so exactly one of the two is on
  // screen.
  const { extensions } = settings.snapshot.merged
  return (
    <SettingsSection
      title={t('settings.orvan.extensions.installedExtensions')}
      description={t('settings.orvan.extensions.installedExtensionsDesc')}
    >
      {extensions.length === 0 && (
        <EmptyState
          title={t('settings.orvan.extensions.noExtensionsTitle')}
          description={t('settings.orvan.extensions.noExtensionsDesc')}
        />
      )}
      {extensions.map((extension) => (
        <ExtensionCard key={extension.id} extension={extension} settings={settings} />
      ))}
    </SettingsSection>
  )
}

/**
 * Binds each row to its extension: the row knows just scope and value, and the card adds the
 * extension's id and the setting's envVar. run's result has to be returned to the row, which
 * empties the field of a secret on success. isBusy is shared, so while it is set the save buttons
 * of all rows are disabled.
 */
function ExtensionCard({
  extension,
  settings,
}: {
  extension: OrvanExtensionSettingsEntry
  settings: EngineSettings
}) {
  const { t } = useTranslation()
  // The id serves for saving and as the key in the list, while displayName, or name where that is
  // missing, is just for reading. Of commands, skills and mcpServers the card shows the counts
  // alone.
  const { id, name, displayName, version, isActive, path, commands, skills, mcpServers } = extension
  return (
    <SettingsCard>
      <SettingsCardContent className="text-sm text-muted-foreground">
        <p className="font-medium text-foreground">{displayName ?? name}</p>
        <p>
          {version} ·{' '}
          {t(isActive ? 'settings.orvan.extensions.active' : 'settings.orvan.extensions.inactive')}
        </p>
        {path && <p className="truncate font-mono text-xs text-faint-foreground">{path}</p>}
        <p>
          {t('settings.orvan.extensions.summary', {
            commands: commands.length,
            skills: skills.length,
            mcpServers: mcpServers.length,
          })}
        </p>
        {extension.settings.length === 0 && <p>{t('settings.orvan.extensions.noConfigurableSettings')}</p>}
      </SettingsCardContent>
      {extension.settings.map((setting) => (
        <ExtensionSettingRow
          key={setting.envVar}
          setting={setting}
          isBusy={settings.isBusy}
          onSave={(scope, value) =>
            settings.run((api) => api.setOrvanExtensionSetting(id, setting.envVar, scope, value))
          }
        />
      ))}
    </SettingsCard>
  )
}
