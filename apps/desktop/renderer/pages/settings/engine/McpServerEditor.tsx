/*
 * Edits the draft of one MCP server inside the common entry form. The fields follow the transport:
 * stdio asks for a command, arguments and environment, while http and sse ask for a URL and
 * headers. useDraft holds the draft and runs the validation, which joins the checks of the draft
 * itself with the question whether its name is taken. The caller answers that question, as the
 * editor doesn't know the other servers.
 */
import { useTranslation } from 'react-i18next'
import { SettingsInput } from '@/components/settings/SettingsInput'
import { SettingsSelect } from '@/components/settings/SettingsSelect'
import { SettingsTextarea } from '@/components/settings/SettingsTextarea'
import { SettingsToggle } from '@/components/settings/SettingsToggle'
import { EntryEditor, FieldRow } from './EntryEditor'
import { validateMcpDraft, type McpDraft, type McpTransport } from './mcp-draft'
import { ScopeSelect } from './ScopeSelect'
import { useDraft } from './use-draft'

/**
 * These labels need no translation, so the list stays outside the component.
 */
const TRANSPORT_OPTIONS = [
  { value: 'http', label: 'HTTP' },
  { value: 'stdio', label: 'Stdio' },
  { value: 'sse', label: 'SSE' },
]

export interface McpServerEditorProps {
  start: McpDraft
  isBusy: boolean
  /**
   * Gets the whole draft and not just the name, because the same name may exist once in each
   * scope.
   */
  isTaken: (draft: McpDraft) => boolean
  onChange: (draft: McpDraft) => void
  onSave: (draft: McpDraft) => void
  onClear: () => void
}

export function McpServerEditor({ start, isBusy, isTaken, onChange, onSave, onClear }: McpServerEditorProps) {
  const { t } = useTranslation()
  // The messages are translation keys, not finished texts. The name check is added here because
  // validateMcpDraft sees a single draft and can't compare it with other servers.
  const validate = (draft: McpDraft) => ({
    ...validateMcpDraft(draft),
    name: isTaken(draft) ? 'settings.orvan.error.nameTaken' : undefined,
  })
  // Changes reach the owner through onChange as well, so the tab can keep the draft while it is
  // being edited.
  const { draft, set, field, check } = useDraft(start, validate, onChange)
  // Both remote transports share one set of fields, so switching between http and sse changes
  // nothing else in the form. Going to stdio swaps headers for arguments; their separate keys make
  // React mount a new textarea instead of reusing the old one.
  const isLocal = draft.transport === 'stdio'
  // Saving needs a name and a command or URL, both not blank: 'my-server' with an empty URL leaves
  // the button disabled. These two are tested while typing, and check has the last word on submit
  // before onSave gets the draft.
  return (
    <EntryEditor
      title={t('settings.orvan.mcp.addOrEditServer')}
      description={t('settings.orvan.mcp.addOrEditServerDesc')}
      saveLabel={t('settings.orvan.mcp.saveServer')}
      canSave={!isBusy && Boolean(draft.name.trim() && draft.commandOrUrl.trim())}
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
          label={t('settings.orvan.mcp.transport')}
          value={draft.transport}
          onValueChange={(transport) => set({ transport: transport as McpTransport })}
          options={TRANSPORT_OPTIONS}
        />
        <SettingsInput label={t('settings.orvan.common.name')} placeholder="my-server" {...field('name')} />
      </FieldRow>
      <SettingsInput
        label={t(isLocal ? 'settings.orvan.common.command' : 'settings.orvan.common.url')}
        placeholder={isLocal ? 'node' : 'http://localhost:3000/mcp'}
        {...field('commandOrUrl')}
      />
      {isLocal ? (
        <SettingsTextarea
          key="args"
          rows={3}
          label={t('settings.orvan.mcp.arguments')}
          description={t('settings.orvan.mcp.oneArgumentPerLine')}
          placeholder={'-m\nmy_mcp_server'}
          {...field('args')}
        />
      ) : (
        <SettingsTextarea
          key="headers"
          rows={3}
          label={t('settings.orvan.common.headers')}
          description={t('settings.orvan.common.oneKeyValuePerLine')}
          placeholder="Authorization=Bearer ${TOKEN}"
          {...field('headers')}
        />
      )}
      <FieldRow>
        <SettingsInput label={t('settings.orvan.common.timeout')} placeholder="15000" {...field('timeout')} />
        <SettingsInput
          label={t('settings.orvan.common.description')}
          placeholder="Internal tools"
          {...field('description')}
        />
      </FieldRow>
      {isLocal && (
        <SettingsTextarea
          rows={3}
          label={t('settings.orvan.common.environment')}
          description={t('settings.orvan.common.oneKeyValuePerLine')}
          placeholder="API_KEY=${API_KEY}"
          {...field('env')}
        />
      )}
      <SettingsToggle
        inCard={false}
        label={t('settings.orvan.mcp.trustThisServer')}
        description={t('settings.orvan.mcp.trustThisServerDesc')}
        checked={draft.trust}
        onCheckedChange={(trust) => set({ trust })}
      />
    </EntryEditor>
  )
}
