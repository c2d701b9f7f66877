/*
 * Begins a sign-in to a server of which only the address is given. Discovery comes first, because
 * its metadata names the endpoints for registration, authorization and tokens. The redirect
 * address is settled next, since registration and the authorization request must both name the
 * same one. The returned flow then carries the client, the verifier and the resource on to the
 * exchange.
 */
import { errorText } from '@lumet/core/error-text'
import { buildAuthorizationUrl } from './authorization-url'
import { discoverOAuthMetadata, type AuthServerMetadata } from './discover-metadata'
import { joinScopes } from './join-scopes'
import { generatePKCE, generateState } from './pkce'
import type { PreparedOAuthFlow } from './prepared-oauth-flow'
import { getRedirectUri, type OAuthCallback } from './redirect-uri'

const OAUTH_CALLBACK_PATH = '/oauth/callback'
const OAUTH_CLIENT_NAME = 'Orvan Code'
/** For servers that register nobody. */
const FALLBACK_CLIENT_ID = 'lumet-agent'
const REGISTRATION_TIMEOUT_MS = 30_000

interface OAuthClient {
  clientId: string
  clientSecret?: string
}

/**
 * Begins the sign-in to an MCP server. Whoever calls it receives the user back at the redirect address. Without a
 * client id, the app registers itself.
 */
export async function prepareMcpOAuth(
  mcpUrl: string,
  { clientId, addedScope, ...callback }: OAuthCallback & { clientId?: string; addedScope?: string },
): Promise<PreparedOAuthFlow> {
  const metadata = await discoverOAuthMetadata(mcpUrl)
  if (!metadata) throw new Error(`No OAuth metadata found for ${mcpUrl}`)
  const redirectUri = getRedirectUri(callback, OAUTH_CALLBACK_PATH)
  // A client id from the caller comes without a secret, so the flow has none either. Registration
  // is a network call and can fail the whole preparation.
  const client = clientId ? { clientId } : await registerMcpOAuthClient(metadata, redirectUri)
  const { verifier, challenge } = generatePKCE()
  const state = generateState()
  const { resource, scope: usualScope } = metadata.wanted ?? {}
  // Usual scopes `read offline_access` with an added `read write` become `read offline_access
  // write`. With neither, the scope is undefined.
  const scope = joinScopes(usualScope, addedScope)
  const authUrl = buildAuthorizationUrl(metadata.authorization_endpoint, {
    response_type: 'code',
    client_id: client.clientId,
    redirect_uri: redirectUri,
    state,
    code_challenge: challenge,
    code_challenge_method: 'S256',
    scope,
    // Else nobody gets a token for later.
    prompt: scope?.split(' ').includes('offline_access') ? 'consent' : undefined,
    resource,
  })
  return {
    authUrl,
    state,
    codeVerifier: verifier,
    tokenEndpoint: metadata.token_endpoint,
    ...client,
    redirectUri,
    resource,
    addedScope,
    provider: 'mcp',
  }
}

async function registerMcpOAuthClient(
  metadata: AuthServerMetadata,
  redirectUri: string,
): Promise<OAuthClient> {
  // The list of methods is optional. Only `client_secret_basic` without `none` asks for a secret
  // below; a missing list, or one with both, registers a public client.
  const { registration_endpoint: endpoint, token_endpoint_auth_methods_supported: methods } = metadata
  if (!endpoint) return { clientId: FALLBACK_CLIENT_ID }
  // Some servers want every client to have a secret.
  const wantsSecret =
    Array.isArray(methods) && methods.includes('client_secret_basic') && !methods.includes('none')
  const response = await fetch(endpoint, {
    method: 'POST',
    headers: { 'Content-Type': 'application/json' },
    body: JSON.stringify({
      client_name: OAUTH_CLIENT_NAME,
      redirect_uris: [redirectUri],
      grant_types: ['authorization_code', 'refresh_token'],
      response_types: ['code'],
      token_endpoint_auth_method: wantsSecret ? 'client_secret_basic' : 'none',
    }),
    signal: AbortSignal.timeout(REGISTRATION_TIMEOUT_MS),
  }).catch((error: unknown) => {
    throw new Error(`Failed to register OAuth client: ${errorText(error)}`, { cause: error })
  })
  // A server that guards its registration is treated like one that has none. Other failure
  // statuses end the sign-in with the server's own text.
  if (response.status === 401 || response.status === 403) return { clientId: FALLBACK_CLIENT_ID }
  if (!response.ok) throw new Error(`Failed to register OAuth client: ${await response.text()}`)
  const client = (await response.json()) as {
    client_id: string
    client_secret?: string
    token_endpoint_auth_method?: string
  }
  // What the server answered counts, not what was asked for. A secret is kept if the method is
  // left out of the answer, but dropped if the method is `none`.
  const hasSecret = client.client_secret && client.token_endpoint_auth_method !== 'none'
  // Spreading a falsy value adds no field, so `clientSecret` is absent rather than undefined.
  return { clientId: client.client_id, ...(hasSecret && { clientSecret: client.client_secret }) }
}
