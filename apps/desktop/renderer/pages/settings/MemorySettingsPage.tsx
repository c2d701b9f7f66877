/*
 * Shows the memory toggles and the places where memory is kept, for the workspace of the window.
 * Loading merges two answers of the desktop API, the settings and the paths, into one object,
 * which `useStoredSettings` hands back as `values`. A toggle goes through `change`, whose writer
 * sends just the key that was switched. The open buttons bypass that store and ask the desktop API
 * directly, by target and not by path. Until `values` is there, the loading view stands in, with
 * the error and a way to retry.
 */
import type {
  OrvanMemoryPaths,
  OrvanMemoryPathTarget,
  OrvanMemorySettings,
} from '@lumet/shared/config/engine-memory-settings'
import { Button } from '@lumet/ui/controls/Button'
import { useAtomValue } from 'jotai'
import { useCallback } from 'react'
import { nameWith } from '@lumet/ui/lib/name-with'
import { useTranslation } from 'react-i18next'
import { windowWorkspaceIdAtom } from '@/atoms/window-state'
import { SettingsCard } from '@/components/settings/SettingsCard'
import { SettingsLoading } from '@/components/settings/SettingsLoading'
import { SettingsPageFrame } from '@/components/settings/SettingsPageFrame'
import { SettingsRow } from '@/components/settings/SettingsRow'
import { SettingsSection } from '@/components/settings/SettingsSection'
import { SettingsToggle } from '@/components/settings/SettingsToggle'
import { useStoredSettings } from '@/components/settings/use-stored-settings'
import { orSayWhyNot } from '@/operations/say-why-not'

/**
 * Settings and paths lie flat in one object, so the page has a single thing to wait for. The paths
 * are just read here: no control on this page calls `change` for one of them.
 */
type Memory = OrvanMemorySettings & OrvanMemoryPaths

/** What the agent keeps in mind from one chat to the next. */
export function MemorySettingsPage() {
  const { t } = useTranslation()
  // Without a workspace the page is still shown, and its requests go out with `undefined` in place
  // of `null`.
  const workspaceId = useAtomValue(windowWorkspaceIdAtom) ?? undefined
  // The function stays the same between renders and is replaced when the workspace id changes,
  // which is when the answers can differ.
  const load = useCallback(async (): Promise<Memory> => {
    const api = window.desktopApi
    // Both requests run at once. If one fails, the whole load fails, so settings without their
    // paths are not passed on.
    const [settings, paths] = await Promise.all([
      api.getOrvanMemorySettings(workspaceId),
      api.getOrvanMemoryPaths(workspaceId),
    ])
    return { ...settings, ...paths }
  }, [workspaceId])
  // The computed key makes a partial update: switching auto memory off sends `{
  // enableManagedAutoMemory: false }`, so the values this page read earlier for the other toggles
  // are not written back.
  const { values, error, reload, change } = useStoredSettings(load, (key, value) =>
    window.desktopApi.setOrvanMemorySettings({ [key]: value }, workspaceId),
  )
  // The row's button is disabled while its path is empty, so this runs for targets that have a
  // path in `values`. `void` drops the promise, as the click handler has nothing to wait for.
  const open = (target: OrvanMemoryPathTarget) =>
    void orSayWhyNot(
      window.desktopApi.openOrvanMemoryPath(target, workspaceId),
      'settings.memory.failedToOpen',
    )

  // An empty path does not remove its row: the row then shows the "unavailable" text and a
  // disabled button.
  return (
    <SettingsPageFrame page="memory">
      {!values && <SettingsLoading error={error} onRetry={reload} />}
      {values && (
        <>
          <SettingsSection
            title={t('settings.memory.autoMemory')}
            description={t('settings.memory.autoMemoryDesc')}
          >
            <SettingsCard>
              <SettingsToggle
                label={t('settings.memory.enableManagedAutoMemory')}
                description={t('settings.memory.enableManagedAutoMemoryDesc')}
                checked={values.enableManagedAutoMemory}
                onCheckedChange={(on) => void change('enableManagedAutoMemory', on)}
              />
              {/* The engine keeps these two and does nothing with them yet. */}
              <SettingsToggle
                label={t('settings.memory.enableManagedAutoDream')}
                description={t('settings.memory.enableManagedAutoDreamDesc')}
                checked={values.enableManagedAutoDream}
                onCheckedChange={(on) => void change('enableManagedAutoDream', on)}
                disabled
              />
              <SettingsToggle
                label={t('settings.memory.enableAutoSkill')}
                description={t('settings.memory.enableAutoSkillDesc')}
                checked={values.enableAutoSkill}
                onCheckedChange={(on) => void change('enableAutoSkill', on)}
                disabled
              />
            </SettingsCard>
          </SettingsSection>
          <SettingsSection
            title={t('settings.memory.management')}
            description={t('settings.memory.managementDesc')}
          >
            <SettingsCard>
              {(
                [
                  ['user', 'settings.memory.userMemoryFile', values.userMemoryFile],
                  ['project', 'settings.memory.projectMemoryFile', values.projectMemoryFile],
                  ['auto', 'settings.memory.autoMemoryFolder', values.autoMemoryDir],
                ] as const
              ).map(([target, labelKey, path]) => (
                <SettingsRow
                  key={target}
                  label={t(labelKey)}
                  description={path || t('settings.memory.pathUnavailable')}
                  action={
                    <Button
                      variant="outline"
                      size="sm"
                      aria-label={nameWith(t('common.open'), t(labelKey))}
                      disabled={!path}
                      onClick={() => open(target)}
                    >
                      {t('common.open')}
                    </Button>
                  }
                />
              ))}
            </SettingsCard>
          </SettingsSection>
        </>
      )}
    </SettingsPageFrame>
  )
}
