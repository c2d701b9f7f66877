import { discoverOAuthMetadata } from './discover-metadata'
import { createOAuthState, createPkcePair } from './pkce'
import type { PreparedOAuthFlow } from './prepared-oauth-flow'

const OAUTH_CALLBACK_PATH = '/oauth/callback'
const OAUTH_CLIENT_NAME = 'Orvan Code'
/** For servers that register nobody. */
const FALLBACK_CLIENT_ID = 'lumet-agent'

interface RegisteredClient {
  client_id: string
  client_secret?: string
}

/** Begins the sign-in to an MCP server. Whoever calls it receives the user back at the redirect address. */
export async function prepareMcpOAuth(
  mcpUrl: string,
  options: { callbackPort: number } | { callbackUrl: string },
): Promise<PreparedOAuthFlow> {
  const metadata = await discoverOAuthMetadata(mcpUrl)
  if (!metadata) throw new Error(`No OAuth metadata found for ${mcpUrl}`)
  const redirectUri =
    'callbackUrl' in options
      ? options.callbackUrl
      : `http://localhost:${options.callbackPort}${OAUTH_CALLBACK_PATH}`
  const client = metadata.registration_endpoint
    ? await registerMcpOAuthClient(metadata.registration_endpoint, redirectUri)
    : { client_id: FALLBACK_CLIENT_ID }
  const { verifier, challenge } = createPkcePair()
  const state = createOAuthState()

  const authUrl = new URL(metadata.authorization_endpoint)
  const parameters = {
    response_type: 'code',
    client_id: client.client_id,
    redirect_uri: redirectUri,
    state,
    code_challenge: challenge,
    code_challenge_method: 'S256',
  }
  for (const [name, value] of Object.entries(parameters)) authUrl.searchParams.set(name, value)
  return {
    authUrl: authUrl.href,
    state,
    codeVerifier: verifier,
    tokenEndpoint: metadata.token_endpoint,
    clientId: client.client_id,
    ...(client.client_secret && { clientSecret: client.client_secret }),
    redirectUri,
    provider: 'mcp',
  }
}

async function registerMcpOAuthClient(endpoint: string, redirectUri: string): Promise<RegisteredClient> {
  const response = await fetch(endpoint, {
    method: 'POST',
    headers: { 'Content-Type': 'application/json' },
    body: JSON.stringify({
      client_name: OAUTH_CLIENT_NAME,
      redirect_uris: [redirectUri],
      grant_types: ['authorization_code', 'refresh_token'],
      response_types: ['code'],
      token_endpoint_auth_method: 'none',
    }),
  }).catch((error: Error) => {
    throw new Error(`Failed to register OAuth client: ${error.message}`)
  })
  if (response.ok) return (await response.json()) as RegisteredClient
  if (response.status === 401 || response.status === 403) return { client_id: FALLBACK_CLIENT_ID }
  throw new Error(`Failed to register OAuth client: ${await response.text()}`)
}
