import type { PreparedOAuthFlow } from './prepared-oauth-flow'
import type { OAuthCallback } from './redirect-uri'

const STATE_PREFIX = 'la1.'
const STATE_VERSION = 1

/** Tells the relay where to send the browser on to, and with which state. */
export function encodeOAuthRelayState(returnTo: string, state: string): string {
  const envelope = JSON.stringify({ v: STATE_VERSION, r: returnTo, s: state })
  return STATE_PREFIX + Buffer.from(envelope).toString('base64url')
}

/**
 * Leads a sign-in over the hosted relay, for services that return to registered addresses only. The flow keeps its own
 * state: the relay hands that back.
 */
function wrapPreparedOAuthFlowForRelay(
  flow: PreparedOAuthFlow,
  relayUrl: string,
  returnTo: string,
): PreparedOAuthFlow {
  const authUrl = new URL(flow.authUrl)
  authUrl.searchParams.set('redirect_uri', relayUrl)
  authUrl.searchParams.set('state', encodeOAuthRelayState(returnTo, flow.state))
  return { ...flow, authUrl: authUrl.href, redirectUri: relayUrl }
}

/** Without a relay, or for a port that the caller has registered, the browser comes back directly. */
export async function prepareOverRelay(
  callback: OAuthCallback,
  relayUrl: string | undefined,
  prepare: (callback: OAuthCallback) => PreparedOAuthFlow | Promise<PreparedOAuthFlow>,
): Promise<PreparedOAuthFlow> {
  if (!relayUrl || !('callbackUrl' in callback)) return prepare(callback)
  return wrapPreparedOAuthFlowForRelay(
    await prepare({ callbackUrl: relayUrl }),
    relayUrl,
    callback.callbackUrl,
  )
}
