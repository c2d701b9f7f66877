import type { OrvanHookEntry } from '@lumet/shared/dadud/core/engine-settings-types'
import { Button } from '@lumet/ui/controls/Button'
import { Plus } from 'lucide-react'
import { useState } from 'react'
import { useTranslation } from 'react-i18next'
import { SettingsCard } from '@/components/settings/SettingsCard'
import { SettingsSection } from '@/components/settings/SettingsSection'
import { SettingsToggle } from '@/components/settings/SettingsToggle'
import { removeHook, saveHook } from './change-hooks'
import { EmptyState } from './EmptyState'
import { EntryCard } from './EntryCard'
import { createEmptyHookDraft, hookToDraft, type HookDraft } from './hook-draft'
import { HookEditor } from './HookEditor'
import { UntrustedNote } from './UntrustedNote'
import type { EngineSettings } from './use-engine-settings'

interface Editing {
  /** Tells one opening of the editor from the next. */
  id: number
  start: HookDraft
  entry?: OrvanHookEntry
}

/** Commands and addresses that the engine calls at steps of its work. */
export function HooksTab({ settings: { snapshot, isBusy, run, saveSetting } }: { settings: EngineSettings }) {
  const { t } = useTranslation()
  const [editing, setEditing] = useState<Editing>()
  const { user, workspace, merged } = snapshot
  const entries = [
    ...user.hooks,
    ...workspace.hooks,
    ...merged.hooks.filter(({ scope }) => scope === 'extension'),
  ]
  const open = (start: HookDraft, entry?: OrvanHookEntry) =>
    setEditing((last) => ({ id: (last?.id ?? 0) + 1, start, entry }))
  const save = async (draft: HookDraft) => {
    if (await run((api) => saveHook(api, draft, editing?.entry))) setEditing(undefined)
  }

  return (
    <>
      <SettingsSection
        title={t('settings.orvan.hooks.hookControl')}
        description={t('settings.orvan.hooks.hookControlDesc')}
      >
        <SettingsCard>
          <SettingsToggle
            label={t('settings.orvan.hooks.disableAllHooks')}
            description={t('settings.orvan.hooks.disableAllHooksDesc')}
            checked={merged.values.disableAllHooks === true}
            onCheckedChange={(isOff) => void saveSetting('disableAllHooks', isOff)}
          />
        </SettingsCard>
      </SettingsSection>
      <SettingsSection
        title={t('settings.orvan.hooks.configuredHooks')}
        description={t('settings.orvan.hooks.configuredHooksDesc')}
        action={
          <Button size="sm" variant="outline" onClick={() => open(createEmptyHookDraft())}>
            <Plus />
            {t('settings.orvan.hooks.addHook')}
          </Button>
        }
      >
        <UntrustedNote snapshot={snapshot} />
        {entries.length === 0 && (
          <EmptyState
            title={t('settings.orvan.hooks.noHooksTitle')}
            description={t('settings.orvan.hooks.noHooksDesc')}
          />
        )}
        {entries.map((entry) => {
          const { event, scope, index, hook } = entry
          const [command] = hook.hooks
          const target = command?.command ?? command?.url
          return (
            <EntryCard
              key={`${scope}:${event}:${index}`}
              title={event}
              scope={scope}
              facts={[command?.type, hook.matcher || '*']}
              isBusy={isBusy}
              onEdit={() => open(hookToDraft(entry), entry)}
              onRemove={() => void run((api) => removeHook(api, entry))}
            >
              {target && (
                <p title={target} className="truncate font-mono text-xs text-muted-foreground">
                  {target}
                </p>
              )}
            </EntryCard>
          )
        })}
      </SettingsSection>
      {editing && (
        <HookEditor
          key={editing.id}
          start={editing.start}
          isBusy={isBusy}
          onSave={(draft) => void save(draft)}
          onClear={() => setEditing(undefined)}
        />
      )}
    </>
  )
}
