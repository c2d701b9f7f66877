import type { RemoteConnectionTestResult } from '@lumet/shared/protocol/app-requests'
import { RPC_CHANNELS } from '@lumet/shared/protocol/channel-names'
import { withRemoteServer } from './connect-to-remote'

/** Looks whether a server can be used, and for which workspaces. Changes nothing there. */
export async function testRemoteConnection(url: string, token: string): Promise<RemoteConnectionTestResult> {
  try {
    return await withRemoteServer({ url, token }, async (client) => {
      const listed = await client.invoke(RPC_CHANNELS.server.GET_WORKSPACES)
      if (!Array.isArray(listed)) throw new Error('The server gave no list of workspaces')
      const remoteWorkspaces = listed as { id: string; name: string }[]
      const result = { ok: true, serverVersion: client.getServerVersion() }
      const [first, second] = remoteWorkspaces
      if (!first) return { ...result, needsWorkspace: true }
      const only = second ? {} : { remoteWorkspaceId: first.id, remoteWorkspaceName: first.name }
      return { ...result, remoteWorkspaces, ...only }
    })
  } catch (error) {
    return { ok: false, error: (error instanceof Error && error.message) || 'Unknown error' }
  }
}
