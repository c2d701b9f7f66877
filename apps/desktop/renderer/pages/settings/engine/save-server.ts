import type { OrvanMcpServerEntry } from '@lumet/shared/dadud/core/engine-settings-types'
import { normalizeOrvanSettingsSnapshot } from '@/lib/orvan-settings-snapshot'
import { draftToServer, type McpDraft } from './mcp-draft'

type Api = Pick<typeof window.desktopApi, 'getOrvanCoreSettings' | 'setOrvanMcpServer'>

/** Another window or an editor may have given the server a new key since its form was opened: that stays. */
export async function saveServer(api: Api, draft: McpDraft, edited?: OrvanMcpServerEntry): Promise<unknown> {
  const { scope, name } = edited ?? {}
  const snapshot = edited && normalizeOrvanSettingsSnapshot(await api.getOrvanCoreSettings())
  const servers = scope === 'user' || scope === 'workspace' ? snapshot?.[scope].mcpServers : undefined
  const stored = servers?.find((entry) => entry.name === name)?.server
  return api.setOrvanMcpServer(draft.scope, draft.name.trim(), draftToServer(draft, edited, stored))
}
