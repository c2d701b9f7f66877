/*
 * Turns a tool call's path, method and params, together with the source's credential, into the
 * address, headers and body of a request. The credential goes either into headers or, for `query`,
 * into the address, so the header and address builders must be given the same `auth` and
 * credential. Params follow the method: for GET they join the query, otherwise they become the
 * body.
 */
import { mergeHeaders } from '../merge-headers'
import { isBasicCredential, isMultiHeaderCredential, type ApiCredential } from '../source-credentials'
import { resolveApiUrl } from './api-address'

export type ApiMethod = 'GET' | 'POST' | 'PUT' | 'DELETE' | 'PATCH'

/** How a credential goes into a request. */
export type ApiAuth =
  | { type: 'bearer'; authScheme?: string }
  | { type: 'header'; headerName?: string }
  | { type: 'query'; queryParam?: string }
  | { type: 'basic' | 'none' }

/** Without a scheme word at all, the bare token. */
export function buildAuthorizationHeader(scheme: string | undefined, token: string): string {
  // Only an empty scheme gives the bare token; a missing one means `Bearer`.
  return scheme === '' ? token : `${scheme ?? 'Bearer'} ${token}`
}

/** The headers that carry the credential. */
export function buildCredentialHeaders(
  auth: ApiAuth | undefined,
  credential: ApiCredential,
): Record<string, string> {
  if (!auth || auth.type === 'none') return {}
  if (auth.type === 'basic') {
    if (!isBasicCredential(credential)) return {}
    const pair = `${credential.username}:${credential.password}`
    return { Authorization: `Basic ${Buffer.from(pair).toString('base64')}` }
  }
  // A credential made of several headers brings their names along, so `headerName`, `authScheme`
  // and `queryParam` play no part.
  if (isMultiHeaderCredential(credential)) return credential
  if (typeof credential !== 'string' || !credential) return {}
  if (auth.type === 'header') return { [auth.headerName || 'x-api-key']: credential }
  // For `query` there is no header, as `buildUrl` puts the key into the address.
  return auth.type === 'bearer'
    ? { Authorization: buildAuthorizationHeader(auth.authScheme, credential) }
    : {}
}

/** Some servers refuse to delete when they are told of JSON that doesn't come. */
export function buildHeaders(
  auth: ApiAuth | undefined,
  credential: ApiCredential,
  defaultHeaders?: Record<string, string>,
  isBareDeletion = false,
): Record<string, string> {
  // The order decides: defaults may replace the JSON type, and the credential comes last so that
  // no default header displaces it.
  return mergeHeaders(
    isBareDeletion ? {} : { 'Content-Type': 'application/json' },
    defaultHeaders,
    buildCredentialHeaders(auth, credential),
  )
}

function addToQuery(url: URL, query: string): void {
  // Joined as text, since a change through `searchParams` would write the whole query anew,
  // turning `a,b%20c` into `a%2Cb+c`.
  if (query) url.search += (url.search ? '&' : '?') + query
}

/** The address of a next page often repeats the key, which the agent only knows as `***`. */
function dropFromQuery(url: URL, name: string): void {
  // Each part is parsed only to compare its decoded name, and the parts that stay keep their
  // spelling.
  const parts = url.search.slice(1).split('&')
  url.search = parts.filter((part) => !new URLSearchParams(part).has(name)).join('&')
}

function encodeParams(params: Record<string, unknown>): string {
  // Null and undefined are left out, and what is no string goes as JSON: `{ page: 2, ids: [1, 2],
  // q: null }` gives `page=2&ids=%5B1%2C2%5D`.
  const entries = Object.entries(params)
    .filter(([, value]) => value !== undefined && value !== null)
    .map(([name, value]) => [name, typeof value === 'string' ? value : JSON.stringify(value)])
  return new URLSearchParams(entries).toString()
}

export function buildUrl(
  baseUrl: string,
  path: string,
  method: ApiMethod,
  params: Record<string, unknown> | undefined,
  auth: ApiAuth | undefined,
  credential: ApiCredential,
): string {
  const url = resolveApiUrl(baseUrl, path, method)
  if (method === 'GET' && params) addToQuery(url, encodeParams(params))
  if (auth?.type === 'query' && typeof credential === 'string' && credential) {
    const name = auth.queryParam || 'api_key'
    // Must come before the key is added, or it would remove that one as well.
    dropFromQuery(url, name)
    addToQuery(url, `${name}=${encodeURIComponent(credential)}`)
  }
  return url.href
}

/** The body with its type, which may replace the usual one. */
export function buildBody(
  method: ApiMethod,
  params: Record<string, unknown> = {},
): { body?: string; contentType?: string } {
  // Empty params give no body at all, by which the API tool knows a bare deletion.
  if (method === 'GET' || Object.keys(params).length === 0) return {}
  const { _rawBody: raw, _contentType: type } = params
  // With a raw body, any other params are not sent. A `_rawBody` that is no string is sent as part
  // of the JSON.
  if (typeof raw !== 'string') return { body: JSON.stringify(params) }
  return { body: raw, contentType: typeof type === 'string' ? type : 'text/plain' }
}
