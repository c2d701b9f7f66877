/*
 * Signs a user in to a source over OAuth in two steps that may lie far apart. prepareOAuth picks
 * the provider's way of building the authorization URL and gives back a flow; when the browser has
 * returned with a code, exchangeAndStore trades it for tokens with that same flow and hands them
 * to completeSignIn, which stores them and marks the source as signed in. authenticate joins both
 * steps for a browser on this machine and turns errors into results.
 */
import { errorText } from '@lumet/core/error-text'
import { BRAND } from '../config/branding'
import { exchangeCodeForTokens } from '../oauth/code-exchange'
import { prepareGenericOAuth } from '../oauth/generic-oauth'
import { exchangeGoogleOAuth, prepareGoogleOAuth } from '../oauth/google-oauth'
import { exchangeMicrosoftOAuth, prepareMicrosoftOAuth } from '../oauth/microsoft-oauth'
import { prepareOverRelay } from '../oauth/oauth-relay'
import { prepareMcpOAuth } from '../oauth/prepare-mcp-oauth'
import type { OAuthExchange, OAuthTokens, PreparedOAuthFlow } from '../oauth/prepared-oauth-flow'
import { getRedirectUri, type OAuthCallback } from '../oauth/redirect-uri'
import { signInHere, type SignInHereOptions } from '../oauth/sign-in-here'
import { exchangeSlackOAuth, prepareSlackOAuth } from '../oauth/slack-oauth'
import { completeSignIn } from './save-source'
import {
  inferGoogleServiceFromUrl,
  inferMicrosoftServiceFromUrl,
  inferSlackServiceFromUrl,
} from './service-from-url'
import { detectOAuthProvider, isOAuthSource } from './source-auth'
import { loadSourceCredential } from './source-credentials'
import type { LoadedSource } from './source-types'

export interface SourceAuthResult {
  success: boolean
  /** Who signed in, as the service names them. */
  email?: string
  /**
   * Set when success is false.
   */
  error?: string
}

/** Begins the sign-in to a source. The browser and what waits for its return may be on another machine. */
export function prepareOAuth(
  source: LoadedSource,
  callback: OAuthCallback,
  relayUrl = BRAND.oauthRelayUrl,
): Promise<PreparedOAuthFlow> {
  return prepareOverRelay(callback, relayUrl, (redirect) => prepareFlow(source, redirect))
}

/**
 * Being async, it turns its own throws into rejections, so callers handle one kind of failure.
 * Settings in the configuration go before what the URL suggests.
 */
async function prepareFlow(source: LoadedSource, callback: OAuthCallback): Promise<PreparedOAuthFlow> {
  const { slug, api, mcp } = source.config
  const redirectUri = getRedirectUri(callback)
  switch (detectOAuthProvider(source)) {
    case 'google': {
      const service = api?.googleService ?? inferGoogleServiceFromUrl(api?.baseUrl)
      // Scopes of the source's own are enough without a service; with neither, there would be
      // nothing to ask for.
      if (!service && !api?.googleScopes?.length) throw unknownService('Google', slug)
      return prepareGoogleOAuth({
        redirectUri,
        service,
        scopes: api?.googleScopes,
        clientId: api?.googleOAuthClientId,
        clientSecret: api?.googleOAuthClientSecret,
      })
    }
    case 'microsoft': {
      const service = api?.microsoftService ?? inferMicrosoftServiceFromUrl(api?.baseUrl)
      if (!service && !api?.microsoftScopes?.length) throw unknownService('Microsoft', slug)
      return prepareMicrosoftOAuth({ redirectUri, service, scopes: api?.microsoftScopes })
    }
    case 'slack': {
      const service = api?.slackService ?? inferSlackServiceFromUrl(api?.baseUrl)
      return prepareSlackOAuth({ redirectUri, service, userScopes: api?.slackUserScopes })
    }
    case 'generic': {
      if (api?.oauth) return prepareGenericOAuth(api.oauth, redirectUri)
      if (!api?.baseUrl) throw new Error(`Source '${slug}' missing api.baseUrl for OAuth discovery`)
      // Without stated endpoints they are discovered from the base URL, as for a tool server. The
      // provider is set anew so that the flow still counts as generic.
      return { ...(await prepareMcpOAuth(api.baseUrl, callback)), provider: 'generic' }
    }
    case 'mcp': {
      if (!mcp?.url) throw new Error('MCP URL not configured')
      // Who has to sign in anew must not fail for rights that the server no longer knows.
      const credential = source.config.isAuthenticated ? await loadSourceCredential(source) : null
      // Rights that the server found missing earlier, asked for again so that a new sign-in
      // doesn't lose them.
      const addedScope = credential?.addedScope
      return prepareMcpOAuth(mcp.url, { ...callback, clientId: mcp.clientId, addedScope })
    }
  }
}

function unknownService(provider: 'Google' | 'Microsoft', slug: string): Error {
  const field = `${provider.toLowerCase()}Service`
  return new Error(`Cannot determine ${provider} service for source '${slug}'. Set ${field} in api config.`)
}

/**
 * Keyed by the whole provider union, so a provider added there doesn't compile until it has an
 * exchange here.
 */
const EXCHANGES: Record<
  OAuthExchange['provider'],
  (flow: OAuthExchange, code: string) => Promise<OAuthTokens>
> = {
  google: exchangeGoogleOAuth,
  microsoft: exchangeMicrosoftOAuth,
  slack: exchangeSlackOAuth,
  generic: exchangeCodeForTokens,
  mcp: exchangeCodeForTokens,
}

/** Ends the sign-in with the code that the browser brought. A refusal is a result; a failing store is an error. */
export async function exchangeAndStore(
  source: LoadedSource,
  flow: OAuthExchange,
  code: string,
): Promise<SourceAuthResult> {
  let tokens: OAuthTokens
  // Covers the exchange alone. Errors of completeSignIn further down must reach the caller, since
  // the tokens were then granted but not kept.
  try {
    tokens = await EXCHANGES[flow.provider](flow, code)
  } catch (error) {
    return { success: false, error: errorText(error) || 'OAuth exchange failed' }
  }
  const { accessToken, refreshToken, tokenOrigin, expiresAt, account } = tokens
  // The clients of these two belong to the installation, which may change them.
  const isOwnClient = flow.provider !== 'slack' && flow.provider !== 'microsoft'
  // OAuth ties a refresh token to the client it was issued to, so a client of the source's own is
  // stored beside it for later renewals.
  const client = isOwnClient ? { clientId: flow.clientId, clientSecret: flow.clientSecret } : {}
  await completeSignIn(source, {
    value: accessToken,
    refreshToken,
    tokenOrigin,
    expiresAt,
    ...client,
    addedScope: flow.addedScope,
  })
  return { success: true, email: account }
}

/** The whole sign-in in one call, where browser and source are on this machine. Never fails. */
export async function authenticate(
  source: LoadedSource,
  options?: SignInHereOptions,
): Promise<SourceAuthResult> {
  // Checked before a browser opens, for a source whose sign-in needs none.
  if (!isOAuthSource(source)) {
    return { success: false, error: `Source ${source.config.slug} does not use OAuth authentication` }
  }
  try {
    const { flow, code } = await signInHere((callback) => prepareOAuth(source, callback), options)
    // The await matters: without it a rejection would pass by this catch and break the promise
    // that the call gives a result.
    return await exchangeAndStore(source, flow, code)
  } catch (error) {
    return { success: false, error: errorText(error) }
  }
}
