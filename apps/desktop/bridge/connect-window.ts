import { isPrivateLine } from '@lumet/server-core/transport/private-line'
import { WsRpcClient } from '@lumet/server-core/transport/rpc-client'
import type { RemoteServerConfig } from '@lumet/shared/config/workspaces/workspace-types'
import { DRAFTS } from '@lumet/shared/protocol/contracts/drafts'
import { FILES } from '@lumet/shared/protocol/contracts/files'
import { LOCAL_CLIENT_CAPABILITIES } from '@lumet/shared/protocol/client-capabilities'
import { RoutedClient } from '../transport/routed-client'
import type { TransportClient } from '../transport/transport-client'
import { getDraftWriter, SERVER_OWNER } from './draft-writer'
import type { LocalServer, OnlyServer } from './main-requests'

/** As long as a server lets its handlers work. */
const REQUEST_TIMEOUT_MS = 150_000

/** What carries whole files. On the way to another machine they take a while, and the user goes on meanwhile. */
export const OVERTAKABLE = [
  FILES.storeAttachment,
  FILES.readFile,
  FILES.readFileStart,
  FILES.readFileDataUrl,
  FILES.readFileBinary,
  DRAFTS.setDraft,
].map(({ channel }) => channel)

/** Opens the window's connections. Calls may be made at once: they wait for the line. */
export function connectWindow(server: LocalServer | OnlyServer, webContentsId: number): TransportClient {
  const makeClient = (
    url: string,
    options: { mode: 'local' | 'remote'; token: string; workspaceId?: string },
  ) =>
    new WsRpcClient(url, {
      ...options,
      webContentsId,
      writer: options.mode === 'local' ? SERVER_OWNER : getDraftWriter(),
      autoReconnect: true,
      requestTimeout: REQUEST_TIMEOUT_MS,
      clientCapabilities: [...LOCAL_CLIENT_CAPABILITIES],
      overtakable: options.mode === 'remote' ? OVERTAKABLE : undefined,
    })

  if (server.kind === 'only') {
    const { url, token, workspaceId } = server
    refuseOpenLine(url)
    const client = makeClient(url, { mode: 'remote', token, workspaceId: workspaceId || undefined })
    client.connect()
    return client
  }

  const { port, token, workspaceId, remoteServer } = server
  const makeRemoteClient = ({ url, token, remoteWorkspaceId }: RemoteServerConfig) =>
    makeClient(url, { mode: 'remote', token, workspaceId: remoteWorkspaceId })
  const localClient = makeClient(`ws://127.0.0.1:${port}`, { mode: 'local', token, workspaceId })
  const remoteClient = remoteServer && makeRemoteClient(remoteServer)
  remoteClient?.connect()
  const client = new RoutedClient(localClient, remoteClient ?? localClient)
  if (remoteServer) client.setWorkspaceMapping(workspaceId, remoteServer.remoteWorkspaceId)
  client.setClientFactory(makeRemoteClient)
  localClient.connect()
  return client
}

/** The token must not cross a network where others can read it. */
function refuseOpenLine(url: string): void {
  if (isPrivateLine(url)) return
  throw new Error(
    'Refusing to connect to remote server over unencrypted ws://. Use wss:// (TLS) for non-localhost ' +
      'connections. Set LUMET_RPC_TLS_CERT/KEY on the server to enable TLS.',
  )
}
