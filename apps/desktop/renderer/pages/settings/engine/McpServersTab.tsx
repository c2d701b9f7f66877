import type { OrvanMcpServerEntry } from '@lumet/shared/dadud/core/engine-settings-types'
import { Button } from '@lumet/ui/controls/Button'
import { Plus } from 'lucide-react'
import { useState } from 'react'
import { useTranslation } from 'react-i18next'
import { SettingsSection } from '@/components/settings/SettingsSection'
import { EmptyState } from './EmptyState'
import { EntryCard } from './EntryCard'
import { createEmptyMcpDraft, draftToServer, serverToDraft, type McpDraft } from './mcp-draft'
import { McpServerEditor } from './McpServerEditor'
import { UntrustedNote } from './UntrustedNote'
import type { EngineSettings } from './use-engine-settings'

interface Editing {
  /** Tells one opening of the editor from the next. */
  id: number
  start: McpDraft
  entry?: OrvanMcpServerEntry
}

/** The engine's own MCP servers: of the user, of the workspace, and of extensions. */
export function McpServersTab({ settings: { snapshot, isBusy, run } }: { settings: EngineSettings }) {
  const { t } = useTranslation()
  const [editing, setEditing] = useState<Editing>()
  const { user, workspace, merged } = snapshot
  const entries = [
    ...user.mcpServers,
    ...workspace.mcpServers,
    ...merged.mcpServers.filter(({ scope }) => scope === 'extension'),
  ]
  const open = (start: McpDraft, entry?: OrvanMcpServerEntry) =>
    setEditing((last) => ({ id: (last?.id ?? 0) + 1, start, entry }))
  const save = async (draft: McpDraft) => {
    const server = draftToServer(draft, editing?.entry)
    if (await run((api) => api.setOrvanMcpServer(draft.scope, draft.name.trim(), server))) {
      setEditing(undefined)
    }
  }
  const remove = ({ scope, name }: OrvanMcpServerEntry) => {
    if (scope !== 'extension') void run((api) => api.removeOrvanMcpServer(scope, name))
  }

  return (
    <>
      <SettingsSection
        title={t('settings.orvan.mcp.configuredServers')}
        description={t('settings.orvan.mcp.configuredServersDesc')}
        action={
          <Button size="sm" variant="outline" onClick={() => open(createEmptyMcpDraft())}>
            <Plus />
            {t('settings.orvan.mcp.addServer')}
          </Button>
        }
      >
        <UntrustedNote snapshot={snapshot} />
        {entries.length === 0 && (
          <EmptyState
            title={t('settings.orvan.mcp.noServersTitle')}
            description={t('settings.orvan.mcp.noServersDesc')}
          />
        )}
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
      </SettingsSection>
      {editing && (
        <McpServerEditor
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
