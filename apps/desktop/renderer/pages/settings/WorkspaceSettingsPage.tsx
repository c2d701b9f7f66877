/*
 * Edits the settings of the window's workspace, one key at a time. The page picks the workspace or
 * says that there is none; the form inside loads the values and spreads them over four sections.
 * Their edits meet in `change`, backed by `save`, which writes the key and then notifies the rest
 * of the app for certain keys.
 */
import type { Workspace } from '@lumet/shared/config/workspaces/workspace-types'
import { useAtomValue } from 'jotai'
import { useCallback } from 'react'
import { useTranslation } from 'react-i18next'
import { windowWorkspaceAtom } from '@/atoms/window-state'
import { SettingsLoading } from '@/components/settings/SettingsLoading'
import { SettingsPageFrame } from '@/components/settings/SettingsPageFrame'
import { useStoredSettings } from '@/components/settings/use-stored-settings'
import { useAppShellContext } from '@/contexts/app-shell-context'
import { announceSettingsChange } from '@/lib/settings-changes'
import { AdvancedSettings } from './workspace/AdvancedSettings'
import { DefaultSources } from './workspace/DefaultSources'
import { PermissionModes } from './workspace/PermissionModes'
import { WorkspaceInfo } from './workspace/WorkspaceInfo'
import { toWorkspaceValues, type WorkspaceValues } from './workspace/workspace-values'

/** What the window's workspace has of its own. */
export function WorkspaceSettingsPage() {
  const { t } = useTranslation()
  const workspace = useAtomValue(windowWorkspaceAtom)
  // Keyed by id, the form starts anew when another workspace takes its place, without values of
  // the one before. A rename leaves the id, and so the form, as it is.
  return (
    <SettingsPageFrame page="workspace" title={t('settings.workspace.workspaceSettings')}>
      {workspace ? (
        <WorkspaceForm key={workspace.id} workspace={workspace} />
      ) : (
        <p className="py-12 text-center text-sm text-muted-foreground">
          {t('settings.workspace.noWorkspaceSelected')}
        </p>
      )}
    </SettingsPageFrame>
  )
}

function WorkspaceForm({ workspace }: { workspace: Workspace }) {
  const { id } = workspace
  const { onRefreshWorkspaces } = useAppShellContext()
  const load = useCallback(async () => {
    const settings = await window.desktopApi.getWorkspaceSettings(id)
    // An empty answer becomes a rejected load, so `toWorkspaceValues` is not called without
    // settings.
    if (!settings) throw new Error(`Workspace not found: ${id}`)
    return toWorkspaceValues(settings)
  }, [id])
  // `Key` ties the value to its setting, so a caller cannot pass the type of one setting under the
  // name of another.
  const save = async <Key extends keyof WorkspaceValues>(key: Key, value: WorkspaceValues[Key]) => {
    // Awaited before the notices below: if the write fails, it throws here and neither of them
    // goes out.
    await window.desktopApi.updateWorkspaceSetting(id, key, value as never)
    // The app shell is asked to refresh its workspaces after a rename. The callback is optional,
    // and without one this does nothing.
    if (key === 'name') onRefreshWorkspaces?.()
    // Just these two keys are announced. A further setting whose listeners rely on this notice has
    // to be added to the condition.
    if (key === 'cyclablePermissionModes' || key === 'localMcpEnabled') announceSettingsChange('workspace')
  }
  const settings = useStoredSettings<WorkspaceValues>(load, save)
  const { values, error, reload, change } = settings
  // The sections below read `values` without a check, so they must stay behind this return.
  if (!values) return <SettingsLoading error={error} onRetry={reload} />
  return (
    <>
      <WorkspaceInfo
        workspace={workspace}
        name={values.name}
        onRename={(name) => void change('name', name)}
      />
      <PermissionModes
        enabledModes={values.cyclablePermissionModes}
        onChange={(modes) => void change('cyclablePermissionModes', modes)}
      />
      <DefaultSources
        enabledSlugs={values.enabledSourceSlugs}
        onChange={(slugs) => void change('enabledSourceSlugs', slugs)}
      />
      <AdvancedSettings workspace={workspace} values={values} onChange={change} />
    </>
  )
}
