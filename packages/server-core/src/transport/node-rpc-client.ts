import { WebSocket, type ClientOptions } from 'ws'
import type { ClientSocket, MessageCodec } from './client-socket'
import { decodeFrame, encodeFrame } from './frame-codec'
import { isPrivateLine } from './private-line'
import { WsRpcClient, type WsRpcClientOptions } from './rpc-client'

// Else a closing connection waits half a minute for a peer that may be gone. (The types lack the option.)
const SOCKET_OPTIONS: ClientOptions & { closeTimeout: number } = {
  closeTimeout: 2000,
  // An exported session holds up to 100 MiB of files, which travel as longer texts.
  maxPayload: 256 * 1024 * 1024,
  // As in a browser, whoever waits for an answer takes it in before the events that came behind it.
  allowSynchronousEvents: false,
}

/**
 * Masks keep proxies that read the line from taking a message's content for requests. Where nobody reads it, an empty
 * mask spares both sides a walk over every byte.
 */
const PRIVATE_SOCKET_OPTIONS: ClientOptions = { ...SOCKET_OPTIONS, generateMask: (mask) => mask.fill(0) }

const FRAME_CODEC: MessageCodec = {
  encode: encodeFrame,
  decode: (frame) => decodeFrame(frame as Buffer),
}

/** Gives the bytes of text messages, which costs less than their texts. */
class NodeSocket implements ClientSocket {
  private readonly socket: WebSocket
  onopen: ClientSocket['onopen'] = null
  onmessage: ClientSocket['onmessage'] = null
  onclose: ClientSocket['onclose'] = null
  onerror: ClientSocket['onerror'] = null

  constructor(url: string) {
    this.socket = new WebSocket(url, isPrivateLine(url) ? PRIVATE_SOCKET_OPTIONS : SOCKET_OPTIONS)
    this.socket.onopen = (event) => this.onopen?.(event)
    this.socket.onclose = (event) => this.onclose?.(event)
    this.socket.onerror = (event) => this.onerror?.(event)
    this.socket.on('message', (data) => this.onmessage?.({ data }))
  }

  get readyState(): number {
    return this.socket.readyState
  }

  get bufferedAmount(): number {
    return this.socket.bufferedAmount
  }

  send(frame: string | Uint8Array): void {
    // The library writes a text more slowly than its bytes.
    this.socket.send(typeof frame === 'string' ? Buffer.from(frame) : frame, { binary: false })
  }

  close(): void {
    this.socket.close()
  }
}

/** A client for processes that have no WebSocket of their own. */
export function createNodeRpcClient(url: string, options: WsRpcClientOptions = {}): WsRpcClient {
  return new WsRpcClient(url, { WebSocket: NodeSocket, codec: FRAME_CODEC, ...options })
}
