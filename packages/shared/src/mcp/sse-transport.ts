import {
  SSEClientTransport,
  SseError,
  type SSEClientTransportOptions,
} from '@modelcontextprotocol/sdk/client/sse.js'
import type { FetchLike } from '@modelcontextprotocol/sdk/shared/transport.js'

/**
 * The library's own opens a stream that was cut again, where the server knows nobody: it refuses all that follows, and
 * what it was asked before is never answered. Here the connection ends with its stream.
 */
export function createSseTransport(
  url: URL,
  { fetch, ...options }: SSEClientTransportOptions & { fetch: FetchLike },
): SSEClientTransport {
  const transport = new SSEClientTransport(url, { ...options, fetch: tellStatus(fetch) })
  transport.onerror = (error) => {
    if (error instanceof SseError) void transport.close()
  }
  return transport
}

/** The library says only in words why a request was refused. */
function tellStatus(send: FetchLike): FetchLike {
  return async (url, init) => {
    const response = await send(url, init)
    if (response.ok || init?.method !== 'POST') return response
    const reason = await response.text().catch(() => '')
    throw Object.assign(new Error(`Error POSTing to endpoint: ${reason}`), { code: response.status })
  }
}
