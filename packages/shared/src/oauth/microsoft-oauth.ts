/*
 * Leads a Microsoft sign-in from the authorization address to tokens, for a client that is known
 * by its id alone and proves itself with PKCE. The id comes from the environment both when a flow
 * is prepared and when a token is refreshed, while the exchange uses the one in the flow. After
 * the exchange, the user's profile is fetched to name the account.
 */
import { buildAuthorizationUrl } from './authorization-url'
import { exchangeCodeForTokens, refreshTokens } from './code-exchange'
import { generatePKCE, generateState } from './pkce'
import type { OAuthExchange, OAuthTokens, PreparedOAuthFlow } from './prepared-oauth-flow'
import { fetchAccount, PROVIDER_ENDPOINTS } from './provider-endpoints'

const SCOPE_PREFIX = 'https://graph.microsoft.com/'
/**
 * Added to whatever else is asked for: the first lets the exchange read the profile, the second
 * makes the service give a refresh token.
 */
const COMMON_SCOPES = [`${SCOPE_PREFIX}User.Read`, 'offline_access']

const MICROSOFT_SERVICE_SCOPES: Record<string, string[]> = {
  outlook: ['Mail.ReadWrite', 'Mail.Send'],
  'microsoft-calendar': ['Calendars.ReadWrite'],
  onedrive: ['Files.ReadWrite'],
  teams: ['Chat.ReadWrite', 'ChannelMessage.Send'],
  sharepoint: ['Sites.ReadWrite.All'],
}

/** A public client, which has no secret. */
function getClientId(): string {
  const clientId = process.env.MICROSOFT_OAUTH_CLIENT_ID
  if (clientId) return clientId
  throw new Error('Microsoft OAuth not configured. Set MICROSOFT_OAUTH_CLIENT_ID environment variable.')
}

export function getMicrosoftScopes({
  service,
  scopes = [],
}: {
  service?: string
  scopes?: string[]
}): string[] {
  // Scopes from the caller are sent as they stand, without the prefix, and replace those of the
  // service.
  if (scopes.length > 0) return [...new Set([...scopes, ...COMMON_SCOPES])]
  // An unknown service is treated as `outlook`, which yields four scopes: the two for mail, then
  // the two common ones.
  const names = MICROSOFT_SERVICE_SCOPES[service ?? 'outlook'] ?? MICROSOFT_SERVICE_SCOPES.outlook!
  return [...names.map((name) => SCOPE_PREFIX + name), ...COMMON_SCOPES]
}

export function prepareMicrosoftOAuth({
  redirectUri,
  service,
  scopes,
}: {
  redirectUri: string
  service?: string
  scopes?: string[]
}): PreparedOAuthFlow {
  const clientId = getClientId()
  const { verifier, challenge } = generatePKCE()
  const state = generateState()
  const { authorize, token } = PROVIDER_ENDPOINTS.microsoft
  const authUrl = buildAuthorizationUrl(authorize, {
    client_id: clientId,
    redirect_uri: redirectUri,
    response_type: 'code',
    scope: getMicrosoftScopes({ service, scopes }).join(' '),
    state,
    code_challenge: challenge,
    code_challenge_method: 'S256',
    response_mode: 'query',
    prompt: 'consent',
  })
  const provider = 'microsoft'
  return { authUrl, state, codeVerifier: verifier, tokenEndpoint: token, clientId, redirectUri, provider }
}

export async function exchangeMicrosoftOAuth(flow: OAuthExchange, code: string): Promise<OAuthTokens> {
  const { token: tokenEndpoint, user } = PROVIDER_ENDPOINTS.microsoft
  const tokens = await exchangeCodeForTokens({ ...flow, tokenEndpoint }, code)
  const failure = 'Failed to get user info from Microsoft Graph'
  const { mail, userPrincipalName } = await fetchAccount(user, tokens.accessToken, failure)
  // An account may have no `mail`, so the sign-in name stands in. With `||`, an empty string is
  // passed over too.
  return { ...tokens, account: ((mail || userPrincipalName) as string | undefined) || 'unknown' }
}

export function refreshMicrosoftToken(refreshToken: string): Promise<OAuthTokens> {
  const tokenEndpoint = PROVIDER_ENDPOINTS.microsoft.token
  // A refresh token belongs to the client it was issued to, so the variable must still hold the id
  // used at sign-in.
  return refreshTokens({ tokenEndpoint, refreshToken, clientId: getClientId(), provider: 'microsoft' })
}
