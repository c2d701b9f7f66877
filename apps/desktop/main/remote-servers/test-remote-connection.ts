/*
 * Asks a server for its workspaces over a connection opened for this one question, and turns the
 * answer or a failure into a result value.
 */
import type { RemoteConnectionTestResult } from '@lumet/shared/protocol/app-requests'
import { invoke } from '@lumet/shared/protocol/contract'
import { SERVER_INFO } from '@lumet/shared/protocol/contracts/server-info'
import { withRemoteServer } from './connect-to-remote'

/** Looks whether a server can be used, and for which workspaces. Changes nothing there. */
export async function testRemoteConnection(url: string, token: string): Promise<RemoteConnectionTestResult> {
  try {
    // Awaited inside the try: a bare return would let a rejection slip past the catch below.
    return await withRemoteServer({ url, token }, async (client) => {
      const remoteWorkspaces = await invoke(client, SERVER_INFO.getServerWorkspaces)
      if (!Array.isArray(remoteWorkspaces)) throw new Error('The server gave no list of workspaces')
      const result = { ok: true, serverVersion: client.getServerVersion() }
      const [first, second] = remoteWorkspaces
      if (!first) return { ...result, needsWorkspace: true }
      // Just a sole workspace is picked in advance; with two or more the caller gets the list
      // alone.
      const only = second ? {} : { remoteWorkspaceId: first.id, remoteWorkspaceName: first.name }
      return { ...result, remoteWorkspaces, ...only }
    })
  } catch (error) {
    return { ok: false, error: (error instanceof Error && error.message) || 'Unknown error' }
  }
}
