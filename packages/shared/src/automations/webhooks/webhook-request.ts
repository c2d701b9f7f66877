import { isSecretName } from '@lumet/core/secret-names'
import type { WebhookResult } from '../../protocol/contracts/automations'
import { fetchFollowing } from '../../utils/fetch-following'
import type { WebhookAction } from '../automations-schema'
import { DEFAULT_WEBHOOK_METHOD } from '../history/history-entry'
import { buildWebhookBody } from './webhook-body'
import { describeUrl, fillIn, hideWebhookSecrets, type EventVariables } from './webhook-variables'

const DEFAULT_TIMEOUT_MS = 30_000
/** A gateway's word for a receiver that was too slow. */
const GATEWAY_TIMEOUT = 504
/** Characters of an answer that are read and kept. */
const MAX_RESPONSE_SIZE = 4096

/** Sends a webhook once. Never fails: what went wrong stands in the result. */
export async function executeWebhookRequest(
  action: WebhookAction,
  event?: EventVariables,
  { timeoutMs = DEFAULT_TIMEOUT_MS, stop }: { timeoutMs?: number; stop?: AbortSignal } = {},
): Promise<WebhookResult> {
  const start = performance.now()
  const shownUrl = describeUrl(action.url, event)
  const end = (statusCode: number, outcome: Partial<WebhookResult>): WebhookResult => ({
    type: 'webhook',
    url: shownUrl,
    statusCode,
    success: false,
    durationMs: Math.round(performance.now() - start),
    ...outcome,
  })
  const url = fillIn(action.url, event, encodeURIComponent)
  if (!URL.canParse(url)) {
    return end(0, { error: `Invalid URL after variable expansion: "${shownUrl.slice(0, 50)}"` })
  }
  const { protocol } = new URL(url)
  if (protocol !== 'http:' && protocol !== 'https:') {
    return end(0, { error: `Invalid URL scheme "${protocol}" — only http and https are allowed` })
  }
  const timeout = AbortSignal.timeout(timeoutMs)
  const signal = stop ? AbortSignal.any([timeout, stop]) : timeout
  let secrets: string[] = []
  try {
    const request = buildRequest(action, event)
    secrets = listSecrets(request.headers)
    const response = await fetchFollowing(url, { ...request, signal }, (name) => name === 'content-type')
    const responseBody = await readStart(response, secrets, action.captureResponse === true)
    const status = `HTTP ${response.status} ${response.statusText}`
    return end(response.status, {
      success: response.ok,
      ...(!response.ok &&
        (response.status === GATEWAY_TIMEOUT ? leaveUnanswered(status) : { error: status })),
      ...(responseBody && { responseBody }),
    })
  } catch (error) {
    if (timeout.aborted) return end(0, leaveUnanswered(`Request timed out after ${timeoutMs}ms`))
    if (stop?.aborted) return end(0, leaveUnanswered('No answer came before the app or its workspace closed'))
    const why = hideWebhookSecrets(explain(error), secrets)
    return end(0, hasHungUp(error) ? leaveUnanswered(why) : { error: why })
  }
}

/**
 * Small receivers do their work and close the line without a word, which arrives as a reset when they had not read all.
 * One without a system call came before the line was secure, and nothing had been sent.
 */
function hasHungUp(error: unknown): boolean {
  const { code = '', syscall } = ((error as Error).cause ?? {}) as NodeJS.ErrnoException
  return code === 'UND_ERR_SOCKET' || (['ECONNRESET', 'EPIPE'].includes(code) && syscall !== undefined)
}

function leaveUnanswered(why: string): Partial<WebhookResult> {
  return { error: `${why}. It may have arrived, so it is not sent again.`, isUnanswered: true }
}

/** Node's `fetch` says what failed only in the cause. */
function explain(error: unknown): string {
  const { message, cause } = error as Error
  const text = (cause instanceof Error && cause.message) || message || 'Unknown error'
  // It may be a token that was copied with a line end.
  return text.replace(/^[^"]*"[^]*"(?= is an invalid header value)/, 'What was given')
}

/** A receiver may repeat them as they were sent, the encoded credentials too. */
function listSecrets(headers: Headers): string[] {
  return [...headers]
    .filter(([name]) => isSecretName(name))
    .map(([, value]) => value.replace(/^(Basic|Bearer) /i, ''))
}

function buildRequest(
  action: WebhookAction,
  event: EventVariables,
): { method: string; headers: Headers; body?: Blob } {
  const { method = DEFAULT_WEBHOOK_METHOD, auth } = action
  const headers = new Headers()
  if (auth?.type === 'bearer') headers.set('Authorization', `Bearer ${fillIn(auth.token, event)}`)
  if (auth?.type === 'basic') {
    const credentials = `${fillIn(auth.username, event)}:${fillIn(auth.password, event)}`
    headers.set('Authorization', `Basic ${Buffer.from(credentials).toString('base64')}`)
  }
  for (const [name, value] of Object.entries(action.headers ?? {})) headers.set(name, fillIn(value, event))
  if (method === 'GET' || action.body === undefined) return { method, headers }
  const { body, contentType } = buildWebhookBody(action, event)
  if (contentType && !headers.has('Content-Type')) headers.set('Content-Type', contentType)
  // `fetch` would add a type of its own to a text, and could send bytes only once, though a redirect asks for them again.
  return { method, headers, body: new Blob([body]) }
}

/** Reads no more than is kept: an answer may never end. A failure on the way leaves the status as it is. */
async function readStart(
  { body }: Response,
  secrets: string[],
  isKept: boolean,
): Promise<string | undefined> {
  const reader = body?.getReader()
  try {
    if (!isKept) return undefined
    const decoder = new TextDecoder()
    let text = ''
    while (reader && text.length <= MAX_RESPONSE_SIZE) {
      const { done, value } = await reader.read()
      if (done) break
      text += decoder.decode(value, { stream: true })
    }
    const shown = hideWebhookSecrets(text, secrets)
    return shown.length > MAX_RESPONSE_SIZE ? `${shown.slice(0, MAX_RESPONSE_SIZE)}...(truncated)` : shown
  } catch {
    return undefined
  } finally {
    reader?.cancel().catch(() => {})
  }
}
