/*
 * Opens a short connection to an MCP source, asks for its tools and closes it again. An OAuth
 * token is refreshed first, because the token is read from the store right afterwards and would
 * otherwise be the stale one.
 */
import { LumetMcpClient } from '../mcp/mcp-client'
import type { McpTool } from '../mcp/mcp-requests'
import { toClientConfig } from '../mcp/wanted-sources'
import { isOAuthSource } from './source-auth'
import { getApiCredential, getSourceToken } from './source-credentials'
import { AUTH_REQUIRED, buildMcpServer } from './source-servers'
import type { LoadedSource } from './source-types'
import { TokenRefreshManager } from './token-refresh-manager'

/** Asks an MCP source for its tools, as a session would reach it. */
export async function listSourceTools(source: LoadedSource): Promise<McpTool[]> {
  if (isOAuthSource(source)) await new TokenRefreshManager().ensureFreshToken(source)
  const server = buildMcpServer({
    source,
    token: await getSourceToken(source),
    credential: await getApiCredential(source),
  })
  if (!server) throw new Error(AUTH_REQUIRED)
  const client = new LumetMcpClient(toClientConfig(server))
  try {
    return await client.listTools()
  } finally {
    // A failure to close is swallowed so that it can't replace the tools or the error from asking
    // for them.
    await client.close().catch(() => {})
  }
}
