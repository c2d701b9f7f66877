import type { MessageEnvelope } from '@lumet/shared/protocol/envelope'
import { deserializeEnvelope, serializeEnvelope } from '@lumet/shared/protocol/envelope-codec'

/** What the client needs of a WebSocket: the browser's own and Node's libraries all have it. */
export interface ClientSocket {
  readonly readyState: number
  /** What was given to it and has not left yet. */
  readonly bufferedAmount: number
  close(): void
  /* eslint-disable @typescript-eslint/no-explicit-any -- each implementation has messages and events of its own */
  send(message: any): void
  onopen: ((event: any) => void) | null
  onmessage: ((event: any) => void) | null
  onclose: ((event: any) => void) | null
  onerror: ((event: any) => void) | null
  /* eslint-enable */
}

export type ClientSocketConstructor = new (url: string) => ClientSocket

export const SOCKET_OPEN = 1

/** What envelopes become on a socket. `decode` fails on anything else. */
export interface MessageCodec {
  encode(envelope: MessageEnvelope): string | Uint8Array
  decode(message: unknown): MessageEnvelope
}

export const TEXT_CODEC: MessageCodec = {
  encode: (envelope) => serializeEnvelope(envelope),
  decode: (message) => deserializeEnvelope(message as string),
}
