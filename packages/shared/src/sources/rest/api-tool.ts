import { decodeText, findCharset } from '@lumet/core/decode-text'
import { isSecretName } from '@lumet/core/secret-names'
import type { McpServer } from '@modelcontextprotocol/sdk/server/mcp.js'
import type { CallToolResult } from '@modelcontextprotocol/sdk/types.js'
import { errorTextWithCause } from '@lumet/core/error-text'
import { debug } from '@lumet/core/scoped-logger'
import * as z from 'zod'
import { createLocalMcpServer, localTool, type LocalTool } from '../../mcp/local-server'
import { LOOK_FIRST } from '../../mcp/mcp-requests'
import { looksLikeBinary } from '../../tool-results/binary-content'
import { guardLargeResult } from '../../tool-results/guard-large-result'
import type { SummarizeCallback } from '../../tool-results/large-response'
import { createKeyHider, hideKeys, hideSecrets } from '../../utils/hide-secrets'
import { mergeHeaders } from '../merge-headers'
import type { ApiCredential } from '../source-credentials'
import { buildBody, buildCredentialHeaders, buildHeaders, buildUrl, type ApiAuth } from './build-request'
import { isUnanswered, ResponseTooLargeError, sendApiRequest, type ApiAnswer } from './send-request'

/** What the tool has to know of its source. */
export interface ApiConfig {
  /** The source's slug. */
  name: string
  baseUrl: string
  /** The source's guide, the only place where the agent learns of the endpoints. */
  documentation: string
  defaultHeaders?: Record<string, string>
  auth?: ApiAuth
}

/**
 * Gives the present token, renewed where that is due, or fails with the reason. In place of one that the server refused,
 * it gives another, or the same when there is none.
 */
export type TokenGetter = (refused?: string) => Promise<string>

export interface ApiToolOptions {
  /** Without it, no answer is kept in a file. */
  sessionPath?: string
  summarize?: SummarizeCallback
  /** How long a server may take until it begins to answer. */
  responseTimeoutMs?: number
}

const INPUT = {
  path: z.string().describe('API endpoint path, e.g., "/search" or "/v1/completions"'),
  method: z
    .enum(['GET', 'POST', 'PUT', 'DELETE', 'PATCH'])
    .describe('HTTP method - check documentation for correct method per endpoint'),
  params: z
    .record(z.string(), z.any())
    .optional()
    .describe(
      'Request body (POST/PUT/PATCH) or query parameters (GET). For non-JSON bodies, pass { _rawBody: "raw string content", _contentType: "text/plain" } — _rawBody is sent as-is without JSON encoding, _contentType defaults to text/plain if omitted',
    ),
  _intent: z
    .string()
    .optional()
    .describe('REQUIRED: Describe what you are trying to accomplish with this API call (1-2 sentences)'),
}

export function buildToolDescription({ name, baseUrl, documentation }: ApiConfig): string {
  const head = `Make authenticated requests to ${name} API (${baseUrl})

Authentication is handled automatically - just specify path, method, and params.
For non-JSON request bodies, use params: { _rawBody: "raw content", _contentType: "text/plain" }. The _rawBody value is sent as-is without JSON encoding.

`
  if (!documentation) {
    return `${head}⚠️ This API was cached with an older format. You can still make requests but you'll need to figure out the endpoints yourself.`
  }
  return `${head}${documentation}

**Binary Files:** Binary responses (PDFs, images, archives, etc.) are automatically detected and saved to the session downloads folder. You'll receive a message with the file path and size. Reference the path when telling users about downloaded files.`
}

function textResult(text: string, isError = false, notes: string[] = []): CallToolResult {
  return {
    content: [text, ...notes].filter(Boolean).map((each) => ({ type: 'text', text: each })),
    ...(isError && { isError }),
  }
}

const LED_ELSEWHERE =
  'The server led this request on to another address, and this is only what can be read there. It may not have been done: look before you call it again.'

/** Some lists tell only there how long they are, and that they go on. */
const LIST_HEADER = /^(content-range|x-(wp-)?(total.*|next-page|pagination.*|has-more))$/

/** What an answer says beside its content: the first page of a list would pass as the whole, and an empty answer as none. */
function listNotes({ response, bytes, isOfAnotherRequest }: ApiAnswer): string[] {
  const { ok, status, headers } = response
  const tell = (name: string) => (headers.has(name) ? [`${name}: ${headers.get(name)}`] : [])
  return [
    ...(isOfAnotherRequest ? [LED_ELSEWHERE] : []),
    ...(ok && bytes.length === 0 ? [`Status ${status}, without content.`] : []),
    ...(/\brel="?next\b/i.test(headers.get('link') ?? '')
      ? ['This is one page of several.', ...tell('Link')]
      : []),
    ...[...headers.keys()].filter((name) => LIST_HEADER.test(name)).flatMap(tell),
    ...tell('Location'),
    ...tell('Retry-After'),
  ]
}

/** Who signs in, as in `username` or `X-Auth-Email`, is no secret: the data of many services names that person. */
const IS_PERSON = /(user(name)?|e-?mail)$/i

function listSecrets(
  auth: ApiAuth | undefined,
  credential: ApiCredential,
  defaultHeaders: Record<string, string> = {},
): string[] {
  const given: Record<string, string> = typeof credential === 'string' ? { credential } : { ...credential }
  const sent = Object.entries({ ...buildCredentialHeaders(auth, credential), ...given })
  const written = Object.entries(defaultHeaders).flatMap(([name, value]) =>
    isSecretName(name) ? [value, value.replace(/^\S+ /, '')] : [],
  )
  // Some services take their key for the name, and no password or an `x`.
  const isKey = given.password !== undefined && given.password.length < 2
  const isPerson = (name: string) => IS_PERSON.test(name) && !isKey
  return [...sent.flatMap(([name, value]) => (isPerson(name) ? [] : value)), ...written]
}

/** Without the credential, which an error may quote. */
export function describeFailure(
  error: unknown,
  auth: ApiAuth | undefined,
  credential: ApiCredential,
  defaultHeaders?: Record<string, string>,
): string {
  return hideSecrets(errorTextWithCause(error), listSecrets(auth, credential, defaultHeaders))
}

export function createApiTool(
  config: ApiConfig,
  credential: ApiCredential | TokenGetter | (() => Promise<ApiCredential>),
  { sessionPath, summarize, responseTimeoutMs }: ApiToolOptions = {},
): LocalTool {
  const { name, baseUrl, auth, defaultHeaders } = config
  const toolName = `api_${name}`
  return localTool(
    toolName,
    buildToolDescription(config),
    INPUT,
    async ({ path, method, params, _intent: intent }, signal) => {
      let present: ApiCredential = ''
      try {
        present = typeof credential === 'function' ? await credential() : credential
        const { body, contentType } = buildBody(method, params)
        const isBareDeletion = method === 'DELETE' && body === undefined
        const send = () =>
          sendApiRequest({
            url: buildUrl(baseUrl, path, method, params, auth, present),
            method,
            headers: mergeHeaders(
              buildHeaders(auth, present, defaultHeaders, isBareDeletion),
              contentType ? { 'Content-Type': contentType } : {},
            ),
            secretHeaders: [
              ...Object.keys(buildCredentialHeaders(auth, present)),
              ...Object.keys(defaultHeaders ?? {}),
            ],
            body,
            signal,
            responseTimeoutMs,
          })
        let answer = await send()
        // A token may end before its time, also because this machine's clock was wrong.
        if (
          answer.response.status === 401 &&
          typeof credential === 'function' &&
          typeof present === 'string'
        ) {
          const refused = present
          present = await credential(refused)
          if (present !== refused) answer = await send()
        }
        const { response, bytes } = answer
        debug(`[api-tools] ${name}: ${method} ${response.status}, ${bytes.length} bytes`)
        const charset = findCharset(response.headers.get('content-type'))
        const secrets = listSecrets(auth, present, defaultHeaders)
        const notes = listNotes(answer).map(createKeyHider(secrets))
        if (!response.ok) {
          const text = `API Error ${response.status}: ${decodeText(bytes, { charset })}`
          return textResult(hideSecrets(text, secrets), true, notes)
        }
        const content = hideKeys(bytes, secrets)
        const result = looksLikeBinary(content) ? content : decodeText(content, { charset })
        const replacement =
          sessionPath &&
          (await guardLargeResult(result, { sessionPath, toolName, input: params, intent, summarize }))
        return textResult(replacement || result.toString(), false, notes)
      } catch (error) {
        if (error instanceof ResponseTooLargeError) return textResult(error.message, true)
        const reason = describeFailure(error, auth, present, defaultHeaders)
        const advice = method !== 'GET' && isUnanswered(error) ? LOOK_FIRST : ''
        return textResult(`Request failed: ${reason}${advice}`, true)
      }
    },
  )
}

/** The server of one API, with its one tool. */
export function createApiServer(
  config: ApiConfig,
  credential: ApiCredential | TokenGetter,
  options?: ApiToolOptions,
): McpServer {
  debug(`[api-tools] Creating server for ${config.name}`)
  return createLocalMcpServer({
    name: `api_${config.name}`,
    version: '1.0.0',
    tools: [createApiTool(config, credential, options)],
  })
}
