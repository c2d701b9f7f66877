import type { Client } from '@modelcontextprotocol/sdk/client/index.js'
import { SSEClientTransport } from '@modelcontextprotocol/sdk/client/sse.js'
import {
  ContentBlockSchema,
  ErrorCode,
  ListToolsResultSchema,
  McpError,
  ToolSchema,
  type CallToolResult,
  type ContentBlock,
  type Tool,
} from '@modelcontextprotocol/sdk/types.js'
import { errorText } from '@lumet/core/error-text'
import { isRecord } from '@lumet/core/is-record'
import * as z from 'zod'

// The client's own methods compile every output schema that a server sends, which takes seconds for thousands of tools
// and lets a server's schema keep this process busy.

export type McpTool = Tool
export type McpToolResult = CallToolResult

const LIST_TIMEOUT_MS = 60_000
const LONGEST_CALL_MS = 10 * 60_000
const MAX_PAGES = 1000
const MAX_TOOLS = 20_000

const ToolPageSchema = ListToolsResultSchema.extend({ tools: z.array(z.unknown()) })

const ResultSchema = z.looseObject({})

const dropNulls = (fields: Record<string, unknown>) =>
  Object.fromEntries(Object.entries(fields).filter(([, field]) => field !== null))

/** Many servers are not exact in what nobody reads here. A tool that can't be used takes no other along. */
function readTool(value: unknown): McpTool[] {
  if (!isRecord(value)) return []
  const { inputSchema, outputSchema: _unread, ...fields } = value
  const schema = { ...(isRecord(inputSchema) && inputSchema), type: 'object' }
  const { data } = ToolSchema.safeParse({ ...dropNulls(fields), inputSchema: schema })
  // Nor one that answers only to clients that ask for its result later.
  return data && data.execution?.taskSupport !== 'required' ? [data] : []
}

/** Page after page, for a minute at most: a server may always name another one. */
export async function listTools(client: Client, { firstPageOnly = false } = {}): Promise<McpTool[]> {
  const deadline = Date.now() + LIST_TIMEOUT_MS
  const tools: McpTool[] = []
  let cursor: string | undefined
  for (let pages = 0; pages < MAX_PAGES && tools.length < MAX_TOOLS; pages++) {
    const page = await client.request(
      { method: 'tools/list', params: cursor === undefined ? {} : { cursor } },
      ToolPageSchema,
      { timeout: Math.max(deadline - Date.now(), 1) },
    )
    tools.push(...page.tools.flatMap(readTool))
    if (firstPageOnly || !page.nextCursor || page.nextCursor === cursor) break
    cursor = page.nextCursor
  }
  return tools
}

/** What is done is done, however badly its result is written: an agent that heard of a failure would do it again. */
function readBlock(value: unknown): ContentBlock {
  const block: Record<string, unknown> = isRecord(value) ? dropNulls(value) : { type: 'text', text: value }
  const read = (fields: unknown) => ContentBlockSchema.safeParse(fields).data
  const known = read(block) ?? read({ ...block, annotations: undefined })
  if (known) return known
  const { type, text = '' } = block
  // Its bytes, as a text, would only fill the conversation.
  if (type === 'image' || type === 'audio') return { type: 'text', text: `An ${type} that can't be read` }
  const said = type === 'text' ? text : block
  return { type: 'text', text: typeof said === 'string' ? said : JSON.stringify(said) }
}

export async function callTool(
  client: Client,
  name: string,
  args: Record<string, unknown>,
  { meta, ...options }: { timeout: number; signal?: AbortSignal; meta?: Record<string, unknown> },
): Promise<McpToolResult> {
  const params = { name, arguments: args, ...(meta && { _meta: meta }) }
  const result = await client.request({ method: 'tools/call', params }, ResultSchema, {
    ...options,
    // While the server tells that it gets on, the call goes on.
    onprogress: () => {},
    resetTimeoutOnProgress: true,
    maxTotalTimeout: Math.max(options.timeout, LONGEST_CALL_MS),
  })
  const content = [result.content ?? []].flat().map(readBlock)
  return { ...dropNulls(result), content }
}

/** The status of the answer that made a request fail, where there was one. */
export function httpStatusOf(error: unknown): number | undefined {
  for (let current = error; current instanceof Error; current = current.cause) {
    const { code } = current as { code?: unknown }
    if (typeof code === 'number' && code >= 100 && code <= 599) return code
    if (current.name === 'UnauthorizedError') return 401
  }
  return undefined
}

/** The server takes the token, but wants one with more rights for this request. */
export class MissingScopeError extends Error {
  override name = 'MissingScopeError'
  readonly code = 403

  constructor(readonly scope: string) {
    super(`The sign-in lacks rights: ${scope}`)
  }
}

/** Whether a server at an address tells its clients apart. */
export const hasSession = ({ transport }: Client): boolean =>
  transport?.sessionId !== undefined || transport instanceof SSEClientTransport

/** Whether the server may have forgotten the session, as one does that was started anew. */
export const maySessionBeForgotten = (client: Client, error: unknown): boolean =>
  [400, 404].includes(httpStatusOf(error) ?? 0) && hasSession(client)

/**
 * Of a server that may have: whether it has surely done nothing of what was asked. With 404 it says so by the protocol, but
 * some also say 400 when a tool fails, which may have done half of its work.
 */
export const isOnlySessionRefused = (error: unknown): boolean =>
  httpStatusOf(error) === 404 ||
  /session.?id|session not found|server not initialized/i.test(errorText(error))

const CUT_WHILE_IN_USE = [
  'ECONNRESET',
  'EPIPE',
  'UND_ERR_SOCKET',
  'UND_ERR_HEADERS_TIMEOUT',
  'UND_ERR_BODY_TIMEOUT',
]

/** Whether the line was cut behind a request that the server may have got. */
export function isCutWhileInUse(error: unknown): boolean {
  const { code } = ((error as Error).cause ?? {}) as { code?: string }
  return CUT_WHILE_IN_USE.includes(code ?? '')
}

/** Most servers refuse with the number that the library gives to a lost connection. */
const isRefusal = ({ code, message }: McpError): boolean =>
  code === Number(ErrorCode.ConnectionClosed) && !/closed|cancelled|timed? ?out/i.test(message)

/** Of a server that did not answer the greeting, and has got no call. */
export class GreetingError extends Error {
  override name = 'GreetingError'
}

/** The server got the call, and nobody knows what became of it; a proxy before it may be the one that says so. */
export function isUnanswered(error: unknown): boolean {
  if (error instanceof GreetingError) return false
  return error instanceof McpError
    ? [ErrorCode.RequestTimeout, ErrorCode.ConnectionClosed].includes(error.code) && !isRefusal(error)
    : isCutWhileInUse(error) || [502, 504].includes(httpStatusOf(error) ?? 0)
}

/** Behind the reason, for agents. */
export const LOOK_FIRST = '. It may have been done all the same: look before you call it again'
