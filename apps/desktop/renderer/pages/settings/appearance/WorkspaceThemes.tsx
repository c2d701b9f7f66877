import type { PresetTheme } from '@lumet/shared/config/appearance/themes'
import { useAtomValue } from 'jotai'
import { useTranslation } from 'react-i18next'
import { workspacesAtom } from '@/atoms/window-state'
import { SettingsCard } from '@/components/settings/SettingsCard'
import { SettingsLoading } from '@/components/settings/SettingsLoading'
import { MENU_IN_ROW, SettingsMenuSelect } from '@/components/settings/SettingsMenuSelect'
import { SettingsRow } from '@/components/settings/SettingsRow'
import { SettingsSection } from '@/components/settings/SettingsSection'
import { useStoredSettings } from '@/components/settings/use-stored-settings'
import { useWorkspaceIcons } from '@/components/workspace/use-workspace-icons'
import { getWorkspaceDisplayName } from '@/components/workspace/workspace-name'
import { WorkspaceAvatar } from '@/components/workspace/WorkspaceAvatar'
import { useTheme } from '@/contexts/theme/theme-context'
import { toThemeOptions } from './theme-options'

type ThemeByWorkspace = Record<string, string | undefined>

const load = (): Promise<ThemeByWorkspace> => window.desktopApi.getAllWorkspaceThemes()

/** Windows that show the workspace take the theme at once. */
async function save(workspaceId: string, themeId: string | undefined): Promise<void> {
  await window.desktopApi.setWorkspaceColorTheme(workspaceId, themeId ?? null)
  await window.desktopApi.broadcastWorkspaceThemeChange(workspaceId, themeId ?? null)
}

/** Workspaces that look different can't be mistaken for each other. */
export function WorkspaceThemes({ themes }: { themes: PresetTheme[] }) {
  const { t } = useTranslation()
  const workspaces = useAtomValue(workspacesAtom)
  const icons = useWorkspaceIcons(workspaces)
  const { colorTheme } = useTheme()
  const { values, error, reload, change } = useStoredSettings(load, save)
  if (workspaces.length === 0) return null

  const appTheme = themes.find(({ id }) => id === colorTheme)?.theme.name ?? colorTheme
  const options = toThemeOptions(
    colorTheme === 'default'
      ? t('settings.appearance.useDefault')
      : t('settings.appearance.useDefaultWithTheme', { theme: appTheme }),
    themes,
  )
  return (
    <SettingsSection
      title={t('settings.appearance.workspaceThemes')}
      description={t('settings.appearance.workspaceThemesDesc')}
    >
      {!values && <SettingsLoading error={error} onRetry={reload} />}
      {values && (
        <SettingsCard>
          {workspaces.map((workspace) => {
            const name = getWorkspaceDisplayName(t, workspace)
            return (
              <SettingsRow
                key={workspace.id}
                label={
                  <span className="flex items-center gap-2">
                    <WorkspaceAvatar name={name} iconUrl={icons[workspace.id]} />
                    <span className="truncate">{name}</span>
                  </span>
                }
              >
                <SettingsMenuSelect
                  aria-label={name}
                  className={MENU_IN_ROW}
                  value={values[workspace.id] ?? 'default'}
                  onValueChange={(themeId) =>
                    void change(workspace.id, themeId === 'default' ? undefined : themeId)
                  }
                  options={options}
                />
              </SettingsRow>
            )
          })}
        </SettingsCard>
      )}
    </SettingsSection>
  )
}
