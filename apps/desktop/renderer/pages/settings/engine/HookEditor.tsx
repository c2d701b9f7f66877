/*
 * Edits the draft of one hook inside the common entry form. useDraft supplies the draft, the
 * setters and the check, and each input is bound to a draft field by its name. The type of the
 * hook decides which fields are on screen: a command has an environment, an HTTP hook has headers
 * and allowed variables. Saving hands the whole draft to the caller after the check has passed.
 */
import { useTranslation } from 'react-i18next'
import { SettingsInput } from '@/components/settings/SettingsInput'
import { SettingsSelect } from '@/components/settings/SettingsSelect'
import { SettingsTextarea } from '@/components/settings/SettingsTextarea'
import { SettingsToggle } from '@/components/settings/SettingsToggle'
import { EntryEditor, FieldRow } from './EntryEditor'
import { HOOK_EVENTS, validateHookDraft, type HookDraft } from './hook-draft'
import { ScopeSelect } from './ScopeSelect'
import { useDraft } from './use-draft'

/**
 * The names of the events double as labels and need no translation, so the list can be built once
 * outside the component.
 */
const EVENT_OPTIONS = HOOK_EVENTS.map((event) => ({ value: event, label: event }))

export interface HookEditorProps {
  /**
   * What the form begins with, for a new hook as well as for an existing one. HooksTab gives the
   * editor a new key along with a new start, so each opened draft gets its own state.
   */
  start: HookDraft
  isBusy: boolean
  /**
   * Goes to useDraft, which is how the owner of the editor learns of the draft while it is still
   * being typed.
   */
  onChange: (draft: HookDraft) => void
  onSave: (draft: HookDraft) => void
  onClear: () => void
}

export function HookEditor({ start, isBusy, onChange, onSave, onClear }: HookEditorProps) {
  const { t } = useTranslation()
  const { draft, set, field, check } = useDraft(start, validateHookDraft, onChange)
  // There are two types, so whatever isn't a command is treated as HTTP. This switches the label
  // and placeholder of commandOrUrl, which one draft field holds for both types.
  const isCommand = draft.type === 'command'
  // The last toggle is a different one for each type, and this name is used three ways: to read
  // the draft, to write it and to find the texts. For a command that gives draft.async with the
  // texts async and asyncDesc, for HTTP draft.once with once and onceDesc.
  const repeat = isCommand ? 'async' : 'once'
  // Two gates stand before a save. canSave disables the button while the settings are busy or the
  // command or URL is blank, so '  ' trims to '' and doesn't count. check then runs on submit, and
  // onSave isn't called unless it returns true.
  return (
    <EntryEditor
      title={t('settings.orvan.hooks.addOrEditHook')}
      description={t('settings.orvan.hooks.addOrEditHookDesc')}
      saveLabel={t('settings.orvan.hooks.saveHook')}
      canSave={!isBusy && Boolean(draft.commandOrUrl.trim())}
      onSave={() => check() && onSave(draft)}
      onClear={onClear}
    >
      <FieldRow>
        <ScopeSelect
          label={t('settings.orvan.common.scope')}
          value={draft.scope}
          onChange={(scope) => set({ scope })}
        />
        <SettingsSelect
          label={t('settings.orvan.hooks.event')}
          value={draft.event}
          onValueChange={(event) => set({ event })}
          options={EVENT_OPTIONS}
        />
        <SettingsSelect
          label={t('settings.orvan.hooks.type')}
          value={draft.type}
          onValueChange={(type) => set({ type: type as HookDraft['type'] })}
          options={[
            { value: 'command', label: t('settings.orvan.common.command') },
            { value: 'http', label: 'HTTP' },
          ]}
        />
      </FieldRow>
      <SettingsInput label={t('settings.orvan.hooks.matcher')} placeholder="*" {...field('matcher')} />
      <SettingsInput
        label={t(isCommand ? 'settings.orvan.common.command' : 'settings.orvan.common.url')}
        placeholder={isCommand ? '$ORVAN_PROJECT_DIR/.orvan/hooks/check.sh' : 'http://127.0.0.1:8080/hook'}
        {...field('commandOrUrl')}
      />
      <FieldRow>
        <SettingsInput label={t('settings.orvan.common.name')} {...field('name')} />
        <SettingsInput label={t('settings.orvan.common.timeout')} placeholder="10000" {...field('timeout')} />
      </FieldRow>
      <SettingsInput label={t('settings.orvan.common.description')} {...field('description')} />
      {isCommand ? (
        <SettingsTextarea
          key="env"
          rows={3}
          label={t('settings.orvan.common.environment')}
          description={t('settings.orvan.common.oneKeyValuePerLine')}
          {...field('env')}
        />
      ) : (
        <>
          <SettingsTextarea
            rows={3}
            label={t('settings.orvan.common.headers')}
            description={t('settings.orvan.common.oneKeyValuePerLine')}
            {...field('headers')}
          />
          <SettingsTextarea
            rows={3}
            label={t('settings.orvan.hooks.allowedEnvVars')}
            description={t('settings.orvan.hooks.allowedEnvVarsDesc')}
            {...field('allowedEnvVars')}
          />
        </>
      )}
      <FieldRow>
        <SettingsToggle
          inCard={false}
          label={t('settings.orvan.hooks.sequential')}
          description={t('settings.orvan.hooks.sequentialDesc')}
          checked={draft.sequential}
          onCheckedChange={(sequential) => set({ sequential })}
        />
        <SettingsToggle
          inCard={false}
          label={t(`settings.orvan.hooks.${repeat}`)}
          description={t(`settings.orvan.hooks.${repeat}Desc`)}
          checked={draft[repeat]}
          onCheckedChange={(isOn) => set({ [repeat]: isOn })}
        />
      </FieldRow>
    </EntryEditor>
  )
}
