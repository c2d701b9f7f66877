/*
 * Shows the switch that turns off all hooks, the list of hooks, and the editor while a draft is
 * open. The list joins the hooks of the user, the workspace and the extensions. Adding opens an
 * empty draft, editing opens one made from the entry, and the entry itself is kept in editing so
 * that saving knows what to replace. Changes go through run, and the editor closes after a
 * successful save.
 */
import type { OrvanHookEntry } from '@lumet/shared/dadud/core/engine-settings-types'
import { useTranslation } from 'react-i18next'
import { SettingsCard } from '@/components/settings/SettingsCard'
import { SettingsSection } from '@/components/settings/SettingsSection'
import { SettingsToggle } from '@/components/settings/SettingsToggle'
import { removeHook, saveHook } from './change-hooks'
import { EntriesSection } from './EntriesSection'
import { EntryCard } from './EntryCard'
import { createEmptyHookDraft, hookToDraft, type HookDraft } from './hook-draft'
import { HookEditor } from './HookEditor'
import type { EngineSettings } from './use-engine-settings'
import { useEntryEditor } from './use-entry-editor'

/** Commands and addresses that the engine calls at steps of its work. */
export function HooksTab({ settings: { snapshot, isBusy, run, saveSetting } }: { settings: EngineSettings }) {
  const { t } = useTranslation()
  const { editing, open, keep, close } = useEntryEditor<HookDraft, OrvanHookEntry>('hook')
  const { user, workspace, merged } = snapshot
  // Extension hooks are taken from the merged view. The filter leaves out entries of other scopes
  // there, which would otherwise repeat the ones from the two lists above.
  const entries = [
    ...user.hooks,
    ...workspace.hooks,
    ...merged.hooks.filter(({ scope }) => scope === 'extension'),
  ]
  const save = async (draft: HookDraft) => {
    // For a new hook editing.entry is undefined, so saveHook gets no entry to replace. If run
    // doesn't report success, the editor stays open with what was typed.
    if (await run((api) => saveHook(api, draft, editing?.entry))) close()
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
      <EntriesSection
        texts={['settings.orvan.hooks', 'Hook']}
        snapshot={snapshot}
        onAdd={() => open(createEmptyHookDraft())}
      >
        {entries.map((entry) => {
          // The index counts within one event and scope, so all three are needed for a unique key,
          // as in 'user:Stop:0'.
          const { event, scope, index, hook } = entry
          // The card describes the first command of a definition. The list may be empty, hence the
          // optional access below.
          const [command] = hook.hooks
          // A command hook shows its command, an HTTP hook its URL. With neither, the line is left
          // out.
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
      </EntriesSection>
      {editing && (
        <HookEditor
          key={editing.id}
          start={editing.start}
          isBusy={isBusy}
          onChange={keep}
          onSave={(draft) => void save(draft)}
          onClear={close}
        />
      )}
    </>
  )
}
