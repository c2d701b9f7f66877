/*
 * Prepares a sign-in without asking any server: it makes the address for the browser and keeps
 * beside it what the later exchange of the code needs.
 */
import { buildAuthorizationUrl } from './authorization-url'
import { generatePKCE, generateState } from './pkce'
import type { PreparedOAuthFlow } from './prepared-oauth-flow'

/** How a service signs people in, as a source's configuration describes it. */
export interface GenericOAuthConfig {
  authorizationUrl: string
  tokenUrl: string
  clientId: string
  clientSecret?: string
  scopes?: string[]
  audience?: string
  /** These win over all others. */
  extraParams?: Record<string, string>
}

export function prepareGenericOAuth(config: GenericOAuthConfig, redirectUri: string): PreparedOAuthFlow {
  const { clientId, clientSecret, scopes = [], audience, extraParams } = config
  // Only the challenge travels with the browser; the verifier stays in the flow until the code is
  // exchanged.
  const { verifier, challenge } = generatePKCE()
  const state = generateState()
  // Undefined values are left out of the address, so empty scopes or an empty audience send no
  // parameter. The extra ones come last and can replace even state.
  const authUrl = buildAuthorizationUrl(config.authorizationUrl, {
    client_id: clientId,
    redirect_uri: redirectUri,
    response_type: 'code',
    state,
    code_challenge: challenge,
    code_challenge_method: 'S256',
    scope: scopes.join(' ') || undefined,
    audience: audience || undefined,
    ...extraParams,
  })
  return {
    authUrl,
    state,
    codeVerifier: verifier,
    tokenEndpoint: config.tokenUrl,
    clientId,
    ...(clientSecret && { clientSecret }),
    redirectUri,
    provider: 'generic',
  }
}
