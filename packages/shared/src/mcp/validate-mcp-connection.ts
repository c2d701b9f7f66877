/*
 * Connects once with a fresh client, lists the tools and turns the outcome into a result object. A
 * list that arrives goes to checkTools, which refuses bad parameter names; an error is sorted by
 * HTTP status and wording into a type with a message. The client is closed either way.
 */
import { debug } from '@lumet/core/scoped-logger'
import { errorText } from '@lumet/core/error-text'
import { hideWrittenSecrets } from '../resources/written-secrets'
import { LumetMcpClient } from './mcp-client'
import { httpStatusOf, type McpTool } from './mcp-requests'
import type { McpValidationResult } from './mcp-validation-result'
import { normalizeMcpUrl } from './mcp-url'
import { describeProxyPage, isProxyPage } from './proxy-page'
import { describeInvalidToolProperties, findInvalidToolProperties } from './tool-schema-check'
import { getValidationErrorMessage } from './validation-messages'

export interface McpConnectionSettings {
  mcpUrl: string
  mcpAccessToken?: string
  mcpHeaders?: Record<string, string>
  /** The older kind of address, with a stream of its own for the answers. */
  isSse?: boolean
}

/** Whether an MCP server answers at its address and offers tools that a model can use. */
export async function validateMcpConnection(settings: McpConnectionSettings): Promise<McpValidationResult> {
  const { mcpUrl, mcpAccessToken, mcpHeaders, isSse } = settings
  // The token is spread last, so it replaces an `Authorization` among the headers; a missing or
  // empty token adds nothing.
  const headers = { ...mcpHeaders, ...(mcpAccessToken && { Authorization: `Bearer ${mcpAccessToken}` }) }
  const url = normalizeMcpUrl(mcpUrl)
  debug('Validating MCP connection to', hideWrittenSecrets(url))
  const client = new LumetMcpClient({ transport: isSse ? 'sse' : 'http', url, headers })
  try {
    // The await must stay inside the try, or a failed listing would pass by the catch.
    return checkTools(await client.listTools())
  } catch (error) {
    const text = errorText(error)
    // Asked before the status is looked at, so a proxy's page is not reported as a missing login.
    if (isProxyPage(text)) return { success: false, errorType: 'unknown', error: describeProxyPage(text) }
    const errorType = classifyFailure(error)
    // Only an unknown failure shows its own words; the other types get a fixed message.
    const ownText = errorType === 'unknown' ? text || 'Validation failed' : undefined
    return { success: false, errorType, error: ownText ?? getValidationErrorMessage({ errorType }) }
  } finally {
    await client.close().catch(() => {})
  }
}

/**
 * The names are returned also on failure, so the caller can still show what the server offers.
 */
export function checkTools(tools: readonly McpTool[]): McpValidationResult {
  const names = tools.map(({ name }) => name)
  const invalidProperties = findInvalidToolProperties(tools)
  if (invalidProperties.length === 0) return { success: true, tools: names }
  const error = describeInvalidToolProperties(invalidProperties)
  return { success: false, error, errorType: 'invalid-schema', invalidProperties, tools: names }
}

function classifyFailure(error: unknown): 'needs-auth' | 'failed' | 'unknown' {
  const status = httpStatusOf(error)
  if (status === 401 || status === 403) return 'needs-auth'
  // A status means that something answered: an error with status 504 stays unknown even if its
  // text says "timed out".
  const isUnanswered = status === undefined && /fetch failed|timed out/i.test(errorText(error))
  return isUnanswered ? 'failed' : 'unknown'
}
