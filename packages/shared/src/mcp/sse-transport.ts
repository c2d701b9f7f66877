import {
  SSEClientTransport,
  SseError,
  type SSEClientTransportOptions,
} from '@modelcontextprotocol/sdk/client/sse.js'

/**
 * The library's own opens a stream that was cut again, where the server knows nobody: it refuses all that follows, and
 * what it was asked before is never answered. Here the connection ends with its stream.
 */
export function createSseTransport(url: URL, options: SSEClientTransportOptions): SSEClientTransport {
  const transport = new SSEClientTransport(url, options)
  transport.onerror = (error) => {
    if (error instanceof SseError) void transport.close()
  }
  return transport
}
