/*
 * Lists the MCP servers of the user, the workspace and the extensions, and shows the editor while
 * a draft is open. Within this tab a server is known by its scope and name together, which serve
 * as the key, for removal and for the test for taken names. Saving passes the draft and the entry
 * it came from through run, and success closes the editor.
 */
import type { OrvanMcpServerEntry } from '@lumet/shared/dadud/core/engine-settings-types'
import { EntriesSection } from './EntriesSection'
import { EntryCard } from './EntryCard'
import { createEmptyMcpDraft, serverToDraft, type McpDraft } from './mcp-draft'
import { McpServerEditor } from './McpServerEditor'
import { saveServer } from './save-server'
import type { EngineSettings } from './use-engine-settings'
import { useEntryEditor } from './use-entry-editor'

/** The engine's own MCP servers: of the user, of the workspace, and of extensions. */
export function McpServersTab({ settings: { snapshot, isBusy, run } }: { settings: EngineSettings }) {
  const { editing, open, keep, close } = useEntryEditor<McpDraft, OrvanMcpServerEntry>('MCP server')
  const { user, workspace, merged } = snapshot
  // The merged list adds just the servers of extensions, since those of the user and the workspace
  // are already here from their own lists.
  const entries = [
    ...user.mcpServers,
    ...workspace.mcpServers,
    ...merged.mcpServers.filter(({ scope }) => scope === 'extension'),
  ]
  const save = async (draft: McpDraft) => {
    // Without success the editor stays open and the draft is kept. The entry is undefined for a
    // new server.
    if (await run((api) => saveServer(api, draft, editing?.entry))) close()
  }
  /** Whether saving would take the place of another server, its keys included. */
  const isTaken = (draft: McpDraft) =>
    entries.some(({ scope, name }) => {
      // The server being edited may keep its own name. For a new server there is no entry, so this
      // is false for all of them.
      const isItself = editing?.entry?.scope === scope && editing.entry.name === name
      // Say 'docs' exists for the user and for the workspace. Editing the user's and saving it
      // again is fine, but switching its scope to workspace is taken. Trimming makes ' docs '
      // count as 'docs'.
      return scope === draft.scope && name === draft.name.trim() && !isItself
    })
  const remove = ({ scope, name }: OrvanMcpServerEntry) => {
    // The servers of an extension come with it, so no removal is sent for them.
    if (scope !== 'extension') void run((api) => api.removeOrvanMcpServer(scope, name))
  }

  return (
    <>
      <EntriesSection
        texts={['settings.orvan.mcp', 'Server']}
        snapshot={snapshot}
        onAdd={() => open(createEmptyMcpDraft())}
      >
        {entries.map((entry) => {
          const { name, scope, server } = entry
          return (
            <EntryCard
              key={`${scope}:${name}`}
              title={name}
              scope={scope}
              facts={[server.transport, server.command ?? server.httpUrl ?? server.url]}
              isBusy={isBusy}
              onEdit={() => open(serverToDraft(entry), entry)}
              onRemove={() => remove(entry)}
            >
              {server.description && <p className="text-muted-foreground">{server.description}</p>}
            </EntryCard>
          )
        })}
      </EntriesSection>
      {editing && (
        <McpServerEditor
          key={editing.id}
          start={editing.start}
          isBusy={isBusy}
          isTaken={isTaken}
          onChange={keep}
          onSave={(draft) => void save(draft)}
          onClear={close}
        />
      )}
    </>
  )
}
