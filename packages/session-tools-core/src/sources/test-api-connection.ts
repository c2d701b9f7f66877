/*
 * Finds out whether an HTTP API answers within a time limit, and turns the status into an outcome
 * with lines for the report. With a credential it makes an authenticated call, where 2xx means
 * connected and 401 or 403 means failed. Without one it sends a bare probe, for which 401 and 403
 * count as connected, since a server that asks for a sign-in has been reached. The statuses left
 * over are described in one place for both ways, and come out as unconfirmed.
 */
import { describeFailure } from '@lumet/shared/sources/rest/api-tool'
import { buildCredentialHeaders, buildHeaders } from '@lumet/shared/sources/rest/build-request'
import { sendApiRequest } from '@lumet/shared/sources/rest/send-request'
import { getApiCredential, type ApiCredential } from '@lumet/shared/sources/source-credentials'
import { toApiAuth } from '@lumet/shared/sources/source-servers'
import type { FolderSourceConfig, LoadedSource } from '@lumet/shared/sources/source-types'
import { connected, failed, unconfirmed, type ConnectionOutcome } from './connection-outcome'

type Api = NonNullable<FolderSourceConfig['api']>

/**
 * The timeout line in `callWithCredential` spells out "10 seconds" and has to change along with
 * this value.
 */
const TIME_LIMIT_MS = 10_000

/** With the stored credential as far as there is one; else it only looks whether anybody answers. */
export async function testApiConnection(
  source: LoadedSource,
  hasCredential: boolean,
): Promise<ConnectionOutcome> {
  const { api, isAuthenticated } = source.config
  if (!api?.baseUrl) return failed('No base URL', '✗ No API base URL configured')
  // Null is what selects the probe: no valid sign-in, an API without authentication, or a
  // credential that could not be found.
  const credential = hasCredential && api.authType !== 'none' ? await getApiCredential(source) : null
  return credential === null ? probe(api, isAuthenticated === true) : callWithCredential(api, credential)
}

/**
 * Joined as plain text, with no slash added or removed: `/v1` and `/me` give `/v1/me`, while `/v1`
 * and `me` give `/v1me`.
 */
const getTestUrl = ({ baseUrl, testEndpoint }: Api) => baseUrl + (testEndpoint?.path ?? '')

async function callWithCredential(api: Api, credential: ApiCredential): Promise<ConnectionOutcome> {
  const auth = toApiAuth(api)
  const signal = AbortSignal.timeout(TIME_LIMIT_MS)
  let status: number
  try {
    const url = new URL(getTestUrl(api))
    // A path such as `.other.example/` makes another server of the address, which must not get the credential.
    if (url.origin !== new URL(api.baseUrl).origin)
      throw new Error('testEndpoint.path leads to another server')
    // The credential joins a query that the test path may already have. With the path `/me?x=1`,
    // the parameter `key` and the credential `a b`, the query becomes `?x=1&key=a%20b`; without
    // `?x=1` it starts with `?`.
    if (auth.type === 'query' && typeof credential === 'string') {
      url.search += `${url.search ? '&' : '?'}${auth.queryParam}=${encodeURIComponent(credential)}`
    }
    const { response } = await sendApiRequest({
      url: url.href,
      method: api.testEndpoint?.method ?? 'GET',
      headers: buildHeaders(auth, credential, api.defaultHeaders),
      secretHeaders: Object.keys({ ...buildCredentialHeaders(auth, credential), ...api.defaultHeaders }),
      signal,
    })
    status = response.status
  } catch (error) {
    const reason = describeFailure(error, auth, credential, api.defaultHeaders)
    // Nothing but the timer aborts this signal, so an aborted one means that the time ran out.
    const timeout = signal.aborted ? ['  Request timed out after 10 seconds'] : []
    return failed(reason, `✗ Connection failed: ${reason}`, ...timeout)
  }
  if (status >= 200 && status < 300) {
    return connected('✓ API connection successful (authenticated)', `  Status: ${status}`)
  }
  if (status === 401 || status === 403) {
    return failed(
      `Auth failed: ${status}`,
      `✗ API returned ${status} (credentials invalid or expired)`,
      '  Re-authenticate the source to refresh credentials',
    )
  }
  // Redirect statuses, 404 and server errors end up here: somebody answered, but that proves
  // nothing about the credential.
  return describeOddStatus(status, api)
}

/**
 * The flag changes only the advice given on 401 or 403, not the request. Neither a credential nor
 * the default headers are sent.
 */
async function probe(api: Api, isAuthenticated: boolean): Promise<ConnectionOutcome> {
  const url = getTestUrl(api)
  const signal = AbortSignal.timeout(TIME_LIMIT_MS)
  const send = async (method: string) => {
    const response = await fetch(url, { method, signal })
    // Only the status is of interest; an unread body could keep the connection occupied.
    await response.body?.cancel()
    return response.status
  }
  let status: number
  try {
    status = await send('HEAD')
    // Some servers do not allow HEAD. The GET runs under the same signal, so both requests
    // together have 10 seconds.
    if (status === 405) status = await send('GET')
  } catch {
    return failed(
      'Connection failed',
      `✗ Cannot reach API endpoint (${api.baseUrl})`,
      '  Check if the URL is correct and the service is running',
    )
  }
  if (status >= 200 && status < 300) return connected(`✓ API endpoint reachable (${url})`)
  if (status === 401 || status === 403) {
    return connected(
      `⚠ API returned ${status} (authentication required)`,
      isAuthenticated
        ? '  Source is marked authenticated but credentials could not be retrieved'
        : '  Authenticate the source to test with credentials',
    )
  }
  return describeOddStatus(status, api)
}

function describeOddStatus(status: number, { testEndpoint }: Api): ConnectionOutcome {
  if (status !== 404) return unconfirmed(`⚠ API returned ${status}`)
  const advice = testEndpoint
    ? `  Check if testEndpoint.path is correct: ${testEndpoint.path}`
    : '  Consider adding testEndpoint configuration'
  return unconfirmed('⚠ API returned 404 (endpoint not found)', advice)
}
