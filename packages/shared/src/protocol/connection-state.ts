export type TransportMode = 'local' | 'remote'

export type TransportConnectionStatus =
  'idle' | 'connecting' | 'connected' | 'reconnecting' | 'disconnected' | 'failed'

export type TransportConnectionErrorKind = 'auth' | 'protocol' | 'timeout' | 'network' | 'server' | 'unknown'

export interface TransportConnectionError {
  kind: TransportConnectionErrorKind
  message: string
  code?: string
}

export interface TransportCloseInfo {
  code?: number
  reason?: string
  wasClean?: boolean
}

/** What a client tells others about its connection. */
export interface TransportConnectionState {
  mode: TransportMode
  status: TransportConnectionStatus
  url: string
  attempt: number
  /** Present while an automatic attempt is scheduled. */
  nextRetryInMs?: number
  lastError?: TransportConnectionError
  lastClose?: TransportCloseInfo
  /** How far the server's clock is ahead of this machine's, once it has said so. */
  serverAheadMs?: number
  /** By which it counts the hours of schedules that name none. */
  serverTimeZone?: string
  updatedAt: number
}

/** A client's own notice after a reconnect, with one flag: what the listener shows may be stale. Never on the wire. */
export const RECONNECTED_CHANNEL = '__transport:reconnected'

/** The code of a call's error when the line was cut, or had been: the server may have got the call, or not. */
export const CONNECTION_LOST = 'CONNECTION_LOST'

export function isConnectionLoss(error: unknown): boolean {
  const { code, kind } = (error ?? {}) as { code?: unknown; kind?: TransportConnectionErrorKind }
  return code === CONNECTION_LOST || kind === 'network' || kind === 'timeout'
}
