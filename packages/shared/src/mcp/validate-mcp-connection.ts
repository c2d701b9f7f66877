import { LumetMcpClient } from './mcp-client'
import type { McpValidationResult } from './mcp-validation-result'
import { describeInvalidToolProperties, findInvalidToolProperties } from './tool-schema-check'

export interface McpConnectionSettings {
  mcpUrl: string
  mcpAccessToken?: string
  mcpHeaders?: Record<string, string>
}

/** Whether an MCP server answers at its address and offers tools that a model can use. */
export async function validateMcpConnection(settings: McpConnectionSettings): Promise<McpValidationResult> {
  const { mcpUrl, mcpAccessToken, mcpHeaders } = settings
  const headers = { ...mcpHeaders, ...(mcpAccessToken && { Authorization: `Bearer ${mcpAccessToken}` }) }
  const url = mcpUrl.replace(/\/+(?=$|[?#])/, '')
  const client = new LumetMcpClient({ transport: 'http', url, headers })
  try {
    const tools = await client.listTools()
    const names = tools.map(({ name }) => name)
    const invalidProperties = findInvalidToolProperties(tools)
    if (invalidProperties.length === 0) return { success: true, tools: names }
    const error = describeInvalidToolProperties(invalidProperties)
    return { success: false, error, errorType: 'invalid-schema', invalidProperties, tools: names }
  } catch (error) {
    const { message } = error as Error
    const errorType = isRefusal(error) ? 'needs-auth' : 'unknown'
    return { success: false, error: message || 'Validation failed', errorType }
  } finally {
    await client.close().catch(() => {})
  }
}

/** The server wants to know who asks. */
function isRefusal(error: unknown): boolean {
  const { code, cause, name } = error as { code?: unknown; cause?: unknown; name?: string }
  return code === 401 || code === 403 || name === 'UnauthorizedError' || (!!cause && isRefusal(cause))
}
