import type { Transport } from '@modelcontextprotocol/sdk/shared/transport.js'
import { asRecord } from '../settings/settings-file'

/** One server, whoever named it: the client of the session, the settings, or a single call. */
export interface McpServer {
  name: string
  transport: 'stdio' | 'http' | 'sse' | 'client'
  command?: string
  args?: string[]
  env?: Record<string, string>
  cwd?: string
  url?: string
  headers?: Record<string, string>
  /** Of a server that lives in the client's process. */
  openTransport?: () => Transport
  /** Milliseconds for one call. */
  timeout?: number
  trust?: boolean
  includeTools?: string[]
  excludeTools?: string[]
}

function pairs(value: unknown): Record<string, string> {
  if (!Array.isArray(value)) return asRecord(value) as Record<string, string>
  return Object.fromEntries(value.map(asRecord).map((entry) => [String(entry.name), String(entry.value)]))
}

/** Reads a server as clients, settings and single calls write it. */
export function toMcpServer(name: string, value: unknown): McpServer {
  const { type, transport, httpUrl, url, env, headers, ...server } = asRecord(value)
  const address = (httpUrl ?? url) as string | undefined
  return {
    ...(server as Partial<McpServer>),
    name,
    transport: !address ? 'stdio' : (transport ?? type) === 'sse' ? 'sse' : 'http',
    ...(address && { url: address, headers: pairs(headers) }),
    ...(!address && { env: pairs(env) }),
  }
}
