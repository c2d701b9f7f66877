/*
 * Loads the engine settings once for the page and renders the tab named by the prop with them.
 * Until settings are there, the loading view stands in, with the error and a way to retry.
 * Afterwards a button below the tab calls the same reload.
 */
import { Button } from '@lumet/ui/controls/Button'
import { RefreshCw } from 'lucide-react'
import type { ComponentType } from 'react'
import { useTranslation } from 'react-i18next'
import { SettingsLoading } from '@/components/settings/SettingsLoading'
import { SettingsPageFrame } from '@/components/settings/SettingsPageFrame'
import { ExtensionsTab } from './ExtensionsTab'
import { GeneralTab } from './GeneralTab'
import { HooksTab } from './HooksTab'
import { McpServersTab } from './McpServersTab'
import { useEngineSettings, type EngineSettings } from './use-engine-settings'

/**
 * satisfies checks that each tab accepts the settings and still keeps the exact keys, which
 * OrvanSettingsTab is derived from. A new entry here thus becomes a valid tab by itself.
 */
const TABS = {
  general: GeneralTab,
  mcpServers: McpServersTab,
  hooks: HooksTab,
  extensions: ExtensionsTab,
} satisfies Record<string, ComponentType<{ settings: EngineSettings }>>

export type OrvanSettingsTab = keyof typeof TABS

/** The settings of the agent engine. */
export function OrvanSettingsPage({ tab }: { tab: OrvanSettingsTab }) {
  const { t } = useTranslation()
  const { settings, error, reload } = useEngineSettings()
  const Tab = TABS[tab]
  return (
    <SettingsPageFrame page={tab}>
      {!settings && <SettingsLoading error={error} onRetry={() => void reload()} />}
      {settings && <Tab settings={settings} />}
      {settings && (
        <Button
          variant="ghost"
          size="sm"
          className="self-end text-muted-foreground"
          onClick={() => void reload()}
        >
          <RefreshCw />
          {t('settings.orvan.refresh')}
        </Button>
      )}
    </SettingsPageFrame>
  )
}
