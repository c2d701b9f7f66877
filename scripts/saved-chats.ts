import { createNodeRpcClient } from '@lumet/server-core/transport/node-rpc-client'
import { getDefaultWorkspacesDir } from '@lumet/shared/config/workspaces/workspace-paths'
import type { StoredMessage } from '@lumet/shared/sessions/message-types'
import { EMPTY_TOKEN_USAGE } from '@lumet/shared/sessions/session-header'
import { saveSession } from '@lumet/shared/sessions/session-store'
import { join } from 'node:path'
import { startBuiltServer } from './app-in-browser'

/**
 * A new workspace with the chats "Chat <name>"; gives its id. They are written while no server runs, which would know
 * nothing of them.
 */
export async function createWorkspaceOfChats(chats: Map<string, StoredMessage[]>): Promise<string> {
  const server = await startBuiltServer()
  const client = createNodeRpcClient(server.url, { token: server.token })
  await client.invoke('onboarding:deferSetup')
  const { id } = (await client.invoke('server:createWorkspace', 'Bench')) as { id: string }
  client.destroy()
  await server.end('SIGTERM')
  for (const [name, messages] of chats) {
    await saveSession({
      id: `chat-${name}`,
      workspaceRootPath: join(getDefaultWorkspacesDir(), 'bench'),
      name: `Chat ${name}`,
      createdAt: 1,
      messages,
      tokenUsage: { ...EMPTY_TOKEN_USAGE },
    })
  }
  return id
}
