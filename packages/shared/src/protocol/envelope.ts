export const PROTOCOL_VERSION = '1.0'
export const HEARTBEAT_INTERVAL_MS = 30_000
export const HEARTBEAT_MAX_MISSED = 2
export const REQUEST_TIMEOUT_MS = 30_000
/** How long a server lets a handler work. Callers that must not give up before it use the same. */
export const HANDLER_TIMEOUT_MS = 150_000
/** A server ends a connection that sends it more in one message. */
export const MAX_REQUEST_BYTES = 100 * 1024 * 1024
export const EVENT_BUFFER_MAX_SIZE = 500
export const EVENT_BUFFER_TTL_MS = 30_000
export const DISCONNECTED_CLIENT_TTL_MS = 60_000
export const SEQUENCE_ACK_INTERVAL_MS = 5_000

export const MESSAGE_TYPES = [
  'handshake',
  'handshake_ack',
  'request',
  'response',
  'event',
  'error',
  'sequence_ack',
] as const
export type MessageType = (typeof MESSAGE_TYPES)[number]

export interface WireError {
  code: string | number
  message: string
  data?: unknown
}

/** One JSON text frame between a client and a server. Which fields are set depends on `type`. */
export interface MessageEnvelope {
  id: string
  type: MessageType
  channel?: string
  args?: unknown[]
  /** The whole request came before, in pieces. */
  isInPieces?: boolean
  /** Of a request whose answer may come in pieces. */
  takesPieces?: boolean
  /** Of an answer that has to be asked for: in so many pieces. */
  pieceCount?: number
  result?: unknown
  error?: WireError
  serverId?: string
  seq?: number
  protocolVersion?: string
  serverVersion?: string
  serverTime?: number
  serverTimeZone?: string
  workspaceId?: string
  webContentsId?: number
  writer?: string
  token?: string
  clientCapabilities?: string[]
  reconnectClientId?: string
  lastSeq?: number
  clientId?: string
  registeredChannels?: string[]
  reconnected?: boolean
  stale?: boolean
}
