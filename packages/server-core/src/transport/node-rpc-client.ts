import { WebSocket, type ClientOptions } from 'ws'
import { WsRpcClient, type WsRpcClientOptions } from './rpc-client'

// Else a closing connection waits half a minute for a peer that may be gone. (The types lack the option.)
const SOCKET_OPTIONS: ClientOptions & { closeTimeout: number } = { closeTimeout: 2000 }

class NodeSocket extends WebSocket {
  constructor(url: string) {
    super(url, SOCKET_OPTIONS)
  }
}

/** A client for processes that have no WebSocket of their own. */
export function createNodeRpcClient(url: string, options: WsRpcClientOptions = {}): WsRpcClient {
  return new WsRpcClient(url, { WebSocket: NodeSocket, ...options })
}
