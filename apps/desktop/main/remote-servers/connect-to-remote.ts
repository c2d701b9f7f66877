import { createNodeRpcClient } from '@lumet/server-core/transport/node-rpc-client'
import type { WsRpcClient, WsRpcClientOptions } from '@lumet/server-core/transport/rpc-client'

/** Works over a connection of its own, which the first call opens; that call says why when it can't. */
export async function withRemoteServer<Result>(
  { url, ...options }: { url: string } & Pick<WsRpcClientOptions, 'token' | 'workspaceId' | 'requestTimeout'>,
  work: (client: WsRpcClient) => Promise<Result>,
): Promise<Result> {
  const client = createNodeRpcClient(url, { ...options, autoReconnect: false })
  try {
    return await work(client)
  } finally {
    client.destroy()
  }
}
