/*
 * Connects to a source's MCP server and reports the tools it offers, either at a URL or as a
 * program started on this machine. Both ways have `buildMcpServer` describe the server, pass that
 * to a validator, and turn its result into an outcome. For a URL, a demand for sign-in is kept
 * apart from other errors, and is a failure only if the stored sign-in was held to be valid.
 */
import { isLocalMcpEnabled } from '@lumet/shared/config/workspaces/workspace-folder'
import type { McpValidationResult } from '@lumet/shared/mcp/mcp-validation-result'
import { validateMcpConnection } from '@lumet/shared/mcp/validate-mcp-connection'
import { validateStdioMcpConnection } from '@lumet/shared/mcp/validate-stdio-mcp-connection'
import { hideWrittenSecrets } from '@lumet/shared/resources/written-secrets'
import { getAuthToolName } from '@lumet/shared/sources/source-auth'
import { getApiCredential, getSourceToken } from '@lumet/shared/sources/source-credentials'
import { buildMcpServer } from '@lumet/shared/sources/source-servers'
import type { LoadedSource } from '@lumet/shared/sources/source-types'
import { connected, failed, unconfirmed, type ConnectionOutcome } from './connection-outcome'

const SHOWN_TOOLS = 5

/** Reaches the server as a chat would, and asks for its tools. */
export async function testMcpConnection(
  source: LoadedSource,
  hasCredential: boolean,
): Promise<ConnectionOutcome> {
  const { mcp } = source.config
  if (mcp?.transport === 'stdio') return testProgram(source)
  if (!mcp?.url) return failed('No MCP URL or command configured')
  // The URL may carry a secret of its own, and this line ends up in the report.
  const about = `ℹ Testing MCP server: ${String(hideWrittenSecrets(mcp.url))}`
  // Token and credential are looked up whatever `hasCredential` says; that flag only decides how a
  // demand for sign-in is judged below.
  const server = buildMcpServer({
    source,
    token: await getSourceToken(source),
    credential: await getApiCredential(source),
  })
  // Without a server, the source's sign-in no longer holds.
  const result: McpValidationResult =
    server && server.type !== 'stdio'
      ? await validateMcpConnection({
          mcpUrl: server.url,
          mcpHeaders: server.headers,
          isSse: server.type === 'sse',
        })
      : { success: false, errorType: 'needs-auth' }
  if (result.success) return connected(about, '✓ MCP server connected', ...describeTools(result))
  if (result.errorType !== 'needs-auth') {
    const error = result.error ?? 'MCP connection failed'
    return failed(error, about, `✗ ${error}`)
  }
  const authTool = getAuthToolName(source)
  const advice = authTool ? [`  Use ${authTool} to authenticate`] : []
  // A key with a typing error, or one that has run out.
  if (hasCredential)
    return failed('Credentials refused', about, '✗ MCP server refused the stored credentials', ...advice)
  // No sign-in was known to be valid, so this is a warning and not an error. If the sign-in is
  // missing, `noteResult` stores it as `needs_auth`.
  return connected(about, '⚠ MCP server requires authentication', ...advice)
}

async function testProgram(source: LoadedSource): Promise<ConnectionOutcome> {
  const server = buildMcpServer({ source })
  if (server?.type !== 'stdio')
    return failed('No command configured', '✗ No command configured for stdio MCP source')
  // Has to be asked before the validation, which starts the program. The outcome is unconfirmed,
  // as nothing was tried.
  if (!isLocalMcpEnabled(source.workspaceRootPath)) {
    return unconfirmed('ℹ Local MCP servers are switched off in this workspace: the program was not started')
  }
  const about = `ℹ Testing stdio MCP: ${server.command}`
  const result = await validateStdioMcpConnection(server)
  if (result.success) return connected(about, '✓ MCP server started successfully', ...describeTools(result))
  const error = result.error ?? 'MCP validation failed'
  return failed(error, about, `✗ ${error}`)
}

/**
 * Seven tools give the count 7 and the first five names followed by `...`; five are listed in
 * full; with none, or no list at all, only the count 0 is shown.
 */
function describeTools({ tools = [] }: McpValidationResult): string[] {
  const shown = tools.slice(0, SHOWN_TOOLS).join(', ')
  const names = tools.length > SHOWN_TOOLS ? `  Examples: ${shown}, ...` : `  Tools: ${shown}`
  return [`  Tools available: ${tools.length}`, ...(tools.length > 0 ? [names] : [])]
}
