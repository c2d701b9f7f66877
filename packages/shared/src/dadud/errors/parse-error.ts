import { errorText } from '@lumet/core/error-text'
import { getProviderMetadata } from '../../config/connections/provider-metadata'
import type { TypedError } from '../backend-events'
import { ERROR_DEFINITIONS, type ErrorCode } from './error-definitions'
import { describeProxyError, isLikelyProxyInterception } from './html-error-page'
import { MODEL_FAILURES, type ModelFailure } from './model-failures'

const NO_TOOLS =
  /no endpoints found that support tool use|does not support tool|doesn't support tool|tool_use is not supported|function calling not available|tools are not supported|tool use is not supported/
const LONGEST_ERROR_LINE = 200

const hasAll = (text: string, ...words: string[]): boolean => words.every((word) => text.includes(word))

/** The first that holds, over the whole text in lower case. Status numbers count as whole words: a port may hold one. */
const RULES: [code: ErrorCode, holds: (text: string) => boolean][] = [
  ['data_policy_error', (text) => /data policy|privacy/.test(text)],
  [
    'model_no_tool_support',
    (text) =>
      NO_TOOLS.test(text) ||
      hasAll(text, 'invalid_request_error', 'tool') ||
      hasAll(text, 'tool', 'not', 'support'),
  ],
  [
    'invalid_model',
    (text) => /is not a valid model|model not found|invalid model|model identifier is invalid/.test(text),
  ],
  ['proxy_error', isLikelyProxyInterception],
  ['billing_error', (text) => /\b402\b|payment required/.test(text)],
  ['expired_oauth_token', (text) => isRefusedSignIn(text) && /oauth|token|session/.test(text)],
  ['invalid_api_key', isRefusedSignIn],
  ['rate_limited', (text) => /\b429\b|rate limit|too many requests/.test(text)],
  ['service_error', (text) => /\b50[0234]\b|internal server error|service unavailable/.test(text)],
  ['network_error', (text) => /network|econnrefused|enotfound|fetch failed|connection/.test(text)],
  ['mcp_auth_required', (text) => hasAll(text, 'mcp', 'auth')],
  [
    'image_too_large',
    (text) => text.includes('image') && /dimension|8000|5mb/.test(text) && /exceed|too large/.test(text),
  ],
  ['invalid_api_key', (text) => hasProcessEnded(text) && /api|key|credential/.test(text)],
  ['service_error', hasProcessEnded],
]

function isRefusedSignIn(text: string): boolean {
  return /\b401\b|unauthorized|invalid api key|invalid x-api-key|authentication failed|token is expired|token expired/.test(
    text,
  )
}

function hasProcessEnded(text: string): boolean {
  return /exited with code|process exited/.test(text)
}

/** Says of any failure between the app and a model what it is and what the user can do. Never fails itself. */
export function parseError(
  error: unknown,
  provider?: { providerType?: string },
): TypedError & { code: ErrorCode } {
  const originalError = errorText(error)
  const fullText = collectTexts(error)
  const lowered = fullText.toLowerCase()
  const code = RULES.find(([, holds]) => holds(lowered))?.[0] ?? 'unknown_error'
  const definition = ERROR_DEFINITIONS[code]
  let { message } = definition
  if (code === 'proxy_error') message = describeProxyError(originalError, fullText)
  const model = code === 'model_no_tool_support' ? findModelName(fullText) : undefined
  if (model) {
    message = `Model "${model}" does not support tool/function calling, which is required for Orvan Code. Please choose a different model with tool support in Settings.`
  }
  const providerInfo = provider && getProviderMetadata(provider.providerType ?? 'orvan')
  return { code, ...definition, message, originalError, ...(providerInfo && { providerInfo }) }
}

const CODES: Partial<Record<ModelFailure, ErrorCode>> = {
  modelAway: 'network_error',
  modelBrokeOff: 'network_error',
  answerCut: 'answer_cut',
  answerFiltered: 'answer_cut',
  modelCredit: 'billing_error',
  modelKey: 'invalid_api_key',
  modelGone: 'invalid_model',
  modelBusy: 'rate_limited',
  modelFailed: 'service_error',
}

/**
 * For a turn that ended in the engine's words for a failed request to a model; nothing for any other text. Those words
 * stay the message, as they hold the endpoint's reason, and pages say above them what they mean.
 */
export function parseModelFailure(text: string): TypedError | undefined {
  const failure = MODEL_FAILURES.find(([pattern]) => pattern.test(text))?.[1]
  // The first is mended by connecting a model, the other by one that takes more: no row of the table says so.
  if (!failure || failure === 'noModel' || failure === 'chatTooLong') return undefined
  const parsed = parseError(text, {})
  const code = CODES[failure] ?? (parsed.code === 'unknown_error' ? 'invalid_request' : parsed.code)
  const { providerInfo } = parsed
  return { code, ...ERROR_DEFINITIONS[code], title: '', message: text, providerInfo }
}

/** With those of its causes, and what a program printed before it ended. */
function collectTexts(error: unknown): string {
  const texts: string[] = []
  const seen = new Set<unknown>()
  for (let next = error; next !== undefined && !seen.has(next);) {
    seen.add(next)
    texts.push(errorText(next))
    if (!(next instanceof Error)) break
    const { stdout, stderr, output } = next as { stdout?: unknown; stderr?: unknown; output?: unknown }
    texts.push(...[stdout, stderr, output].filter((text) => typeof text === 'string'))
    next = next.cause
  }
  return texts.join(' ')
}

function findModelName(text: string): string | undefined {
  return (/model[:\s]+['"]?([\w\-/:.]+)/i.exec(text) ??
    /['"]([\w\-/:.]+)['"]\s+does not support/i.exec(text))?.[1]
}

/** For an answer that is nothing but an error line of the API; nothing for any other text. */
export function parseSDKErrorText(text: string): TypedError | undefined {
  const line = text.trim()
  if (line.includes('\n')) return undefined
  const isErrorLine =
    line.startsWith('API Error:') || (line.includes(' · ') && line.length < LONGEST_ERROR_LINE)
  return isErrorLine ? parseError(new Error(line)) : undefined
}

export function isSDKErrorText(text: string): boolean {
  return parseSDKErrorText(text) !== undefined
}
