import { mayOpen } from './pane-address'
import type { PaneHost } from './shell-types'

/** What a page's scripts read, by `fetch` too. It may need a login like any page. */
const READING = 'XHR'

/** The requests that wait until it is decided about them. */
export const HELD_BACK = {
  patterns: [
    { urlPattern: '*', resourceType: 'Document', requestStage: 'Request' },
    { urlPattern: '*', resourceType: 'Document', requestStage: 'Response' },
    { urlPattern: '*', resourceType: READING, requestStage: 'Request' },
  ],
  handleAuthRequests: true,
}

export interface PausedRequest {
  requestId: string
  resourceType: string
  request: { url: string }
  responseStatusCode?: number
  responseHeaders?: { name: string; value: string }[]
}

export interface SignInRequest {
  requestId: string
  resourceType: string
  authChallenge: { origin: string }
}

/** A command for the browser. */
export type Decision = [method: string, params: object]

export async function decideRequest(paused: PausedRequest, { allowFile }: PaneHost): Promise<Decision> {
  const { requestId, resourceType } = paused
  const isAllowed = resourceType === READING || (await mayGoOn(paused, allowFile).catch(() => false))
  return isAllowed
    ? ['Fetch.continueRequest', { requestId }]
    : ['Fetch.failRequest', { requestId, errorReason: 'Aborted' }]
}

/** Fails when the site leads to an address that is none. */
async function mayGoOn(
  { request, responseStatusCode = 0, responseHeaders = [] }: PausedRequest,
  allowFile: PaneHost['allowFile'],
): Promise<boolean> {
  const next = responseHeaders.find(({ name }) => name.toLowerCase() === 'location')?.value
  const isRedirect = responseStatusCode >= 300 && responseStatusCode < 400 && next
  const url = isRedirect ? new URL(next, request.url).href : request.url
  return mayOpen(url, allowFile)
}

/** The browser's own dialog would wait for ever, where nobody sees it. A script is told that it lacks a login. */
export async function decideSignIn(
  { requestId, resourceType, authChallenge }: SignInRequest,
  host: PaneHost,
): Promise<Decision> {
  const mayAsk = resourceType !== READING
  const user = mayAsk && (await host.onSignIn?.(authChallenge.origin, requestId).catch(() => undefined))
  const authChallengeResponse = user
    ? { response: 'ProvideCredentials', ...user }
    : { response: 'CancelAuth' }
  return ['Fetch.continueWithAuth', { requestId, authChallengeResponse }]
}
