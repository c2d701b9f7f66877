/*
 * Trades an API's current token for a new one at the renew endpoint that the source's
 * configuration names. The old token is written into the endpoint's own headers and body wherever
 * the placeholder stands, the request goes out once, and the new token is read from the JSON
 * answer. Nothing is stored here: the caller gets a changed copy of the credential and saves it.
 */
import { isRecord } from '@lumet/core/is-record'
import type { StoredCredential } from '../credentials/credential-types'
import { errorOfStatus, TokenRefusedError } from '../oauth/token-refusal'
import { hasHeader, mergeHeaders } from './merge-headers'
import { buildAuthorizationHeader } from './rest/build-request'
import type { FolderSourceConfig } from './source-types'

const TIMEOUT_MS = 30_000
const PLACEHOLDER = '{{token}}'

/** With the token filled in, at any depth. */
function substituteToken(value: unknown, token: string): unknown {
  if (typeof value === 'string') return value.replaceAll(PLACEHOLDER, token)
  if (Array.isArray(value)) return value.map((item) => substituteToken(item, token))
  if (!isRecord(value)) return value
  // Only values are filled in, while keys stay as written: with token `abc`, `{ auth:
  // ['t={{token}}'] }` becomes `{ auth: ['t=abc'] }`.
  return Object.fromEntries(Object.entries(value).map(([key, item]) => [key, substituteToken(item, token)]))
}

function resolveRenewUrl(baseUrl: string, path: string): string {
  return new URL(path, baseUrl.endsWith('/') ? baseUrl : `${baseUrl}/`).href
}

/** Has the API itself give a new token for the current one. */
export async function renewApiToken(
  api: NonNullable<FolderSourceConfig['api']>,
  credential: StoredCredential,
): Promise<StoredCredential> {
  const { renewEndpoint, baseUrl, defaultHeaders, authScheme } = api
  if (!renewEndpoint) throw new Error('There is no renew endpoint')
  const {
    path,
    method = 'POST',
    body,
    tokenField = 'access_token',
    expiresInField = 'expires_in',
  } = renewEndpoint
  const token = credential.value
  const own = substituteToken(renewEndpoint.headers ?? {}, token) as Record<string, string>
  // The built header replaces an `Authorization` among `defaultHeaders`, because later layers win
  // in the merge below. One that the endpoint brings itself, in any casing, takes its place.
  const authorization = hasHeader(own, 'Authorization')
    ? undefined
    : { Authorization: buildAuthorizationHeader(authScheme, token) }
  const response = await fetch(resolveRenewUrl(baseUrl, path), {
    method,
    headers: mergeHeaders({ 'Content-Type': 'application/json' }, defaultHeaders, authorization, own),
    ...(body !== undefined && method !== 'GET' && { body: JSON.stringify(substituteToken(body, token)) }),
    // Another server must not get the token.
    redirect: 'error',
    signal: AbortSignal.timeout(TIMEOUT_MS),
  })
  if (!response.ok) {
    const text = await response.text().catch(() => '')
    throw errorOfStatus(
      response.status,
      `Renew endpoint returned ${response.status}: ${text.slice(0, 200).replaceAll(token, '***')}`,
    )
  }
  const answer: unknown = await response.json()
  const fields = isRecord(answer) ? answer : {}
  const value = fields[tokenField]
  // A successful status without a usable token counts as a refusal, too.
  if (typeof value !== 'string' || !value) {
    throw new TokenRefusedError(`Renew response missing "${tokenField}" field`)
  }
  const stated = fields[expiresInField]
  // Zero, a negative number or a text such as `"3600"` gives way to the configured fallback. A
  // stated 3600 sets the expiry 3,600,000 ms from now.
  const seconds = typeof stated === 'number' && stated > 0 ? stated : renewEndpoint.fallbackTtlSecs
  return { ...credential, value, ...(seconds && { expiresAt: Date.now() + seconds * 1000 }) }
}
