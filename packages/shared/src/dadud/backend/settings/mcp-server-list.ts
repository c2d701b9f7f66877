/*
 * Turns source servers into the entries an engine session is given: one with a command becomes a
 * process with arguments and environment, any other a remote server with headers. Secrets are read
 * from this process's environment when the list is built; the sources hold just the variable
 * names.
 */
import type { AcpMcpServer, SourceMcpServer } from '../../core/agent-types'

export const POOL_SERVER_NAME = 'lumet_sources'

const toPairs = (record: Record<string, string>) =>
  Object.entries(record).map(([name, value]) => ({ name, value }))

function toAcpServer(name: string, server: SourceMcpServer): AcpMcpServer {
  if (server.command !== undefined) {
    // A copy, so that the secrets added below do not end up in the source's own config.
    const env = { ...server.env }
    for (const variable of server.envVars ?? []) {
      const value = process.env[variable]
      // An unset variable is skipped; a set one replaces an entry of the same name.
      if (value !== undefined) env[variable] = value
    }
    return { name, command: server.command, args: server.args ?? [], env: toPairs(env) }
  }
  // An unset or empty token adds no Authorization header at all.
  const token = server.bearerTokenEnvVar && process.env[server.bearerTokenEnvVar]
  const headers = { ...server.headers, ...(token && { Authorization: `Bearer ${token}` }) }
  return { type: server.type ?? 'http', name, url: server.url ?? '', headers: toPairs(headers) }
}

/** The MCP servers of an engine session: the pool that serves every source, or else each source's own; then the extra ones. */
export function buildAcpMcpServers(
  poolServerUrl: string | undefined,
  sourceServers: Record<string, SourceMcpServer>,
  extraServers: AcpMcpServer[],
): AcpMcpServer[] {
  // An empty pool address counts as none.
  const sources = poolServerUrl
    ? [{ type: 'http', name: POOL_SERVER_NAME, url: poolServerUrl, headers: [] }]
    : Object.entries(sourceServers).map(([name, server]) => toAcpServer(name, server))
  return [...sources, ...extraServers]
}
