/*
 * Runs a complete sign-in to Google, Microsoft or Slack and reports the outcome as a value. Each
 * starter passes a way to prepare the flow and a way to exchange the code to one shared runner,
 * which lets signInHere do the part with the browser in between.
 */
import { errorText } from '@lumet/core/error-text'
import { BRAND } from '../config/branding'
import { exchangeGoogleOAuth, prepareGoogleOAuth } from './google-oauth'
import { exchangeMicrosoftOAuth, prepareMicrosoftOAuth } from './microsoft-oauth'
import { prepareOverRelay } from './oauth-relay'
import type { OAuthExchange, OAuthTokens, PreparedOAuthFlow } from './prepared-oauth-flow'
import { getRedirectUri, type OAuthCallback } from './redirect-uri'
import { signInHere, type SignInHereOptions } from './sign-in-here'
import { exchangeSlackOAuth, prepareSlackOAuth } from './slack-oauth'

export type OneCallResult =
  | ({ success: true; clientId: string; clientSecret?: string } & OAuthTokens)
  | { success: false; error: string }

/**
 * The redirect address is left out because it is known only once the callback server listens;
 * `prepare` fills it in then.
 */
type Options<Prepare extends (options: never) => unknown> = Omit<Parameters<Prepare>[0], 'redirectUri'> &
  SignInHereOptions

// Each signs the user in to a service without a source for it, and gives the tokens to its caller.

export const startGoogleOAuth = (options: Options<typeof prepareGoogleOAuth>): Promise<OneCallResult> =>
  run(
    (callback) => prepareGoogleOAuth({ ...options, redirectUri: getRedirectUri(callback) }),
    exchangeGoogleOAuth,
    options,
  )

export const startMicrosoftOAuth = (options: Options<typeof prepareMicrosoftOAuth>): Promise<OneCallResult> =>
  run(
    (callback) => prepareMicrosoftOAuth({ ...options, redirectUri: getRedirectUri(callback) }),
    exchangeMicrosoftOAuth,
    options,
  )

export const startSlackOAuth = (
  options: Options<typeof prepareSlackOAuth>,
  relayUrl = BRAND.oauthRelayUrl,
): Promise<OneCallResult> => {
  // Receives the relay's address instead of the local one when a relay is set. The flow's redirect
  // address is then the relay's, and the local one travels inside the state.
  const prepare = (callback: OAuthCallback) =>
    prepareSlackOAuth({ ...options, redirectUri: getRedirectUri(callback) })
  return run((callback) => prepareOverRelay(callback, relayUrl, prepare), exchangeSlackOAuth, options)
}

async function run(
  prepare: (callback: OAuthCallback) => PreparedOAuthFlow | Promise<PreparedOAuthFlow>,
  exchange: (flow: OAuthExchange, code: string) => Promise<OAuthTokens>,
  options: SignInHereOptions,
): Promise<OneCallResult> {
  try {
    const { flow, code } = await signInHere(prepare, options)
    const { clientId, clientSecret } = flow
    // The client goes back with the tokens, since a later refresh may have to name the same one.
    return { success: true, ...(await exchange(flow, code)), clientId, clientSecret }
  } catch (error) {
    // Failures in preparing, in the browser or in the exchange all end up here, so callers check
    // `success` instead of catching.
    return { success: false, error: errorText(error) }
  }
}
