import type { TransportConnectionState } from '@lumet/shared/protocol/connection-state'
import type { RpcClient } from '@lumet/shared/protocol/rpc-contracts'

/** What a window's bridge needs of its client, be it one connection or two behind a routed client. */
export interface TransportClient extends RpcClient {
  isChannelAvailable(channel: string): boolean
  getConnectionState(): TransportConnectionState
  /** Calls back at once and at every change. Gives back its undo. */
  onConnectionStateChanged(callback: (state: TransportConnectionState) => void): () => void
  reconnectNow(): void
}

/** One connection, which its owner opens and ends. */
export interface ConnectionClient extends TransportClient {
  connect(): void
  destroy(): void
  emitReconnected(isStale: boolean): void
}
