/*
 * Takes a user through a sign-in in the browser and returns the flow together with the code. A
 * callback server is started first, because its address goes into the flow; then the flow is
 * prepared, the page opened and the answer awaited. The server is closed however this ends.
 */
import { createCallbackServer } from './callback-server'
import type { PreparedOAuthFlow } from './prepared-oauth-flow'
import type { OAuthCallback } from './redirect-uri'
import { buildOAuthDeeplinkUrl, type OAuthSessionContext } from './session-deeplink'

export interface SignInHereOptions {
  sessionContext?: OAuthSessionContext
  /** Hears in words how far the sign-in is. */
  onStatus?: (text: string) => void
  /** Gives it up. */
  signal?: AbortSignal
  openUrl?: (url: string) => Promise<unknown>
}

const GOOGLE_NOT_VERIFIED = `Google has blocked this app (not yet verified).

To fix this, add your own Google OAuth credentials to the source config:
  "googleOAuthClientId": "...",
  "googleOAuthClientSecret": "..."

See: https://console.cloud.google.com/apis/credentials`

/** Hands a page to the user's own browser. */
export async function openUrl(url: string): Promise<void> {
  const { default: open } = await import('open')
  await open(url)
}

/** A whole sign-in in one call, for a process on the user's own machine. Gives the code that the browser brought. */
export async function signInHere(
  prepare: (callback: OAuthCallback) => PreparedOAuthFlow | Promise<PreparedOAuthFlow>,
  options: SignInHereOptions = {},
): Promise<{ flow: PreparedOAuthFlow; code: string }> {
  const { sessionContext, onStatus, signal } = options
  const server = await createCallbackServer({ deeplinkUrl: buildOAuthDeeplinkUrl(sessionContext) })
  try {
    // Stands inside the `try`, so that a sign-in given up early still closes the server.
    signal?.throwIfAborted()
    const flow = await prepare({ callbackUrl: `${server.url}/callback` })
    // Must come before the browser opens, as the answer may arrive at any time after that.
    server.expectState(flow.state)
    onStatus?.('Opening browser for authorization...')
    await (options.openUrl ?? openUrl)(flow.authUrl)
    onStatus?.('Waiting for you to authorize in browser...')
    // Without a signal the second promise never settles, and the server alone decides.
    const { query } = await Promise.race([server.promise, whenAborted(signal)])
    const { error, error_description: reason, code } = query
    // Only a denial whose description mentions verification gets the long advice; a user who
    // simply declines gets the plain reason below.
    if (error === 'access_denied' && flow.provider === 'google' && /verif/i.test(reason ?? '')) {
      throw new Error(GOOGLE_NOT_VERIFIED)
    }
    if (error) throw new Error(reason || error)
    if (!code) throw new Error('No authorization code received')
    onStatus?.('Authorization code received!')
    return { flow, code }
  } finally {
    server.close()
  }
}

function whenAborted(signal: AbortSignal | undefined): Promise<never> {
  return new Promise((_resolve, reject) => {
    const giveUp = () => reject(new Error('The sign-in was given up'))
    // A signal that has already fired sends no further event, so an abort during the steps before
    // this one would otherwise go unnoticed.
    if (signal?.aborted) giveUp()
    signal?.addEventListener('abort', giveUp, { once: true })
  })
}
