/*
 * Shows the advanced part of a workspace's settings: the default working directory and the switch
 * for local MCP servers. It keeps no values of its own. They come in through `values`, and an edit
 * goes out through `onChange`, so a row changes once the parent passes new values down.
 */
import { isProtectedWorkspace } from '@lumet/shared/config/workspaces/protected-workspace'
import type { Workspace } from '@lumet/shared/config/workspaces/workspace-types'
import { Button } from '@lumet/ui/controls/Button'
import { nameWith } from '@lumet/ui/lib/name-with'
import { useTranslation } from 'react-i18next'
import { SettingsCard } from '@/components/settings/SettingsCard'
import { SettingsRow } from '@/components/settings/SettingsRow'
import { SettingsSection } from '@/components/settings/SettingsSection'
import { SettingsToggle } from '@/components/settings/SettingsToggle'
import type { StoredSettings } from '@/components/settings/use-stored-settings'
import { useDirectoryPicker } from '@/components/workspace/use-directory-picker'
import type { WorkspaceValues } from './workspace-values'

export interface AdvancedSettingsProps {
  workspace: Workspace
  values: WorkspaceValues
  /**
   * Takes a field's name and its new value; `undefined` as the working directory clears it. The
   * calls below drop the result with `void`, so this component doesn't wait for the change to be
   * stored.
   */
  onChange: StoredSettings<WorkspaceValues>['change']
}

export function AdvancedSettings({ workspace, values, onChange }: AdvancedSettingsProps) {
  const { t } = useTranslation()
  const { workingDirectory, localMcpEnabled } = values
  // The callback gets the chosen folder. `browser` is what the hook wants drawn, so it has to stay
  // in the returned tree.
  const { pick, browser } = useDirectoryPicker((folder) => void onChange('workingDirectory', folder), {
    ofWorkspace: true,
    initialPath: workingDirectory,
  })
  // A protected workspace gets no buttons for its folder, but the MCP switch stays. Clear is
  // offered only while a directory is set; an empty string counts as none and shows the explaining
  // text.
  return (
    <SettingsSection title={t('settings.workspace.advanced')}>
      <SettingsCard>
        <SettingsRow
          label={t('settings.workspace.defaultWorkingDir')}
          description={workingDirectory || t('settings.workspace.defaultWorkingDirDesc')}
          action={
            !isProtectedWorkspace(workspace) && (
              <>
                {workingDirectory && (
                  <Button
                    variant="ghost"
                    size="sm"
                    className="text-muted-foreground"
                    onClick={() => void onChange('workingDirectory', undefined)}
                  >
                    {t('common.clear')}
                  </Button>
                )}
                <Button
                  variant="outline"
                  size="sm"
                  aria-label={nameWith(t('settings.workspace.defaultWorkingDir'), t('common.change'))}
                  onClick={() => void pick()}
                >
                  {t('common.change')}
                </Button>
              </>
            )
          }
        />
        <SettingsToggle
          label={t('settings.workspace.localMcpServers')}
          description={t('settings.workspace.localMcpServersDesc')}
          checked={localMcpEnabled}
          onCheckedChange={(isOn) => void onChange('localMcpEnabled', isOn)}
        />
      </SettingsCard>
      {browser}
    </SettingsSection>
  )
}
