/*
 * Posts a form to an OAuth token endpoint and turns the reply into tokens with an absolute expiry
 * time. The raw record from postTokenForm goes on to readTokens, which still looks for an `error`
 * field, because a reply with a success status can carry one. Text that is neither JSON nor
 * labelled as JSON is read as a form.
 */
import { isRecord } from '@lumet/core/is-record'
import { hideSecrets } from '../utils/hide-secrets'
import type { OAuthTokens } from './prepared-oauth-flow'
import { errorOfStatus, TokenRefusedError } from './token-refusal'

const TIMEOUT_MS = 30_000
const MAX_ERROR_LENGTH = 500
/** Errors after which the same request may succeed. */
const PASSING_ERRORS = ['temporarily_unavailable', 'server_error', 'slow_down']

export type TokenAnswer = Record<string, unknown>

/** Sends a form to a token endpoint. What fails begins with `failure`. */
export async function postTokenForm(
  endpoint: string,
  fields: Record<string, string | undefined>,
  failure: string,
  headers: Record<string, string> = {},
): Promise<TokenAnswer> {
  // Undefined and empty values are dropped here, so callers may pass optional fields as they are.
  const given = Object.entries(fields).filter((entry): entry is [string, string] => !!entry[1])
  // Chosen by field name: the values of `code_verifier` and `client_secret` count as secrets, that
  // of `grant_type` doesn't.
  const secrets = given.flatMap(([name, value]) => (/code|token|secret/.test(name) ? [value] : []))
  const response = await fetch(endpoint, {
    method: 'POST',
    headers: { Accept: 'application/json', ...headers },
    body: new URLSearchParams(given),
    // Another server must not get the secrets.
    redirect: 'error',
    signal: AbortSignal.timeout(TIMEOUT_MS),
  })
  const text = await response.text()
  if (!response.ok) {
    // Hiding comes before cutting: a secret split at the 500th character would no longer match as
    // a whole.
    const shown = hideSecrets(text, secrets).slice(0, MAX_ERROR_LENGTH)
    throw errorOfStatus(response.status, `${failure} (${response.status}): ${shown}`)
  }
  return parseTokenResponse(text, response.headers.get('content-type') ?? '')
}

/** Older services answer with a form. */
export function parseTokenResponse(text: string, contentType: string): TokenAnswer {
  if (contentType.includes('application/json')) return asAnswer(JSON.parse(text))
  try {
    // A JSON value that is no record, such as `[]`, throws in asAnswer and so is read as a form
    // too.
    return asAnswer(JSON.parse(text))
  } catch {
    return Object.fromEntries(new URLSearchParams(text))
  }
}

function asAnswer(value: unknown): TokenAnswer {
  if (!isRecord(value)) throw new Error('The token response is no record')
  return value
}

/** The tokens of an answer; what it lacks, or says instead, begins with `failure`. */
export function readTokens(answer: TokenAnswer, failure: string, defaultLifetime?: number): OAuthTokens {
  const error = readStringField(answer, 'error')
  if (error) {
    const text = `${failure}: ${error} — ${readStringField(answer, 'error_description') ?? ''}`
    throw PASSING_ERRORS.includes(error) ? new Error(text) : new TokenRefusedError(text)
  }
  const accessToken = readStringField(answer, 'access_token')
  if (!accessToken) throw new Error(`${failure}: the response has no access_token`)
  const refreshToken = readStringField(answer, 'refresh_token')
  // `??` lets a lifetime of 0 stand, which gives an expiry of now and not the default.
  const seconds = parseExpiresIn(answer.expires_in) ?? defaultLifetime
  return {
    accessToken,
    ...(refreshToken && { refreshToken }),
    ...(seconds !== undefined && { expiresAt: Date.now() + seconds * 1000 }),
  }
}

export function readStringField(answer: TokenAnswer, name: string): string | undefined {
  const value = answer[name]
  return typeof value === 'string' && value ? value : undefined
}

export function parseExpiresIn(value: unknown): number | undefined {
  if (value === undefined || value === null || value === '') return undefined
  // 3600 and " 3600 " both pass as 3600, while 3600.5, -1 and "1h" fail the digit test and throw.
  const text = typeof value === 'number' ? String(value) : typeof value === 'string' ? value.trim() : ''
  const seconds = /^\d+$/.test(text) ? Number(text) : NaN
  if (!Number.isSafeInteger(seconds)) throw new Error('Token response has invalid expires_in')
  return seconds
}
