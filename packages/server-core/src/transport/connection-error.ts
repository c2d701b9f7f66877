/*
 * Sorts connection failures into a few kinds, from either a named code or a socket's close code,
 * and carries the kind in an error that can be turned into plain state. Codes that neither mapping
 * lists end as `unknown`.
 */
import type {
  TransportConnectionError,
  TransportConnectionErrorKind,
} from '@lumet/shared/protocol/connection-state'

/** Why a connection could not be made or kept. */
export class ConnectionError extends Error {
  constructor(
    readonly kind: TransportConnectionErrorKind,
    message: string,
    readonly code?: string,
  ) {
    super(message)
    this.name = 'ConnectionError'
  }

  /**
   * An error's `message` is not enumerable, so a spread would lose it. `code` is left out when
   * there is none.
   */
  toState(): TransportConnectionError {
    const { kind, message, code } = this
    return code === undefined ? { kind, message } : { kind, message, code }
  }
}

const KINDS_BY_CODE: Record<string, TransportConnectionErrorKind> = {
  AUTH_FAILED: 'auth',
  PROTOCOL_VERSION_UNSUPPORTED: 'protocol',
  HANDSHAKE_TIMEOUT: 'timeout',
  REQUEST_TIMEOUT: 'timeout',
  CLIENT_REQUEST_TIMEOUT: 'timeout',
  WS_ERROR: 'network',
  CHANNEL_NOT_FOUND: 'server',
  HANDLER_ERROR: 'server',
}

export function classifyErrorKindFromCode(code: unknown): TransportConnectionErrorKind {
  // A code that is not a string becomes an empty name, which ends as `unknown`.
  const name = typeof code === 'string' ? code.toUpperCase() : ''
  // `WS_CLOSE_4005` gives 4005 and so `auth`.
  const closeCode = /^WS_CLOSE_(\d+)$/.exec(name)?.[1]
  if (closeCode) return classifyErrorKindFromCloseCode(Number(closeCode))
  return Object.hasOwn(KINDS_BY_CODE, name) ? KINDS_BY_CODE[name]! : 'unknown'
}

export function classifyErrorKindFromCloseCode(code: number | undefined): TransportConnectionErrorKind {
  switch (code) {
    case 4005:
      return 'auth'
    case 4004:
      return 'protocol'
    case 4001:
      return 'timeout'
    case 1006:
    case 1001:
      return 'network'
    default:
      return 'unknown'
  }
}
