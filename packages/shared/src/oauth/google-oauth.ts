/*
 * Leads a Google sign-in from the authorization address to tokens, with PKCE and a client taken
 * from the caller or the environment. The prepared flow carries the verifier, which its caller
 * must keep until the code comes back, as the exchange needs it. The exchange also looks up the
 * email address of whoever signed in. A later refresh resolves the client anew, since nothing is
 * stored here between the steps.
 */
import { buildAuthorizationUrl } from './authorization-url'
import { exchangeCodeForTokens, refreshTokens } from './code-exchange'
import { generatePKCE, generateState } from './pkce'
import type { OAuthExchange, OAuthTokens, PreparedOAuthFlow } from './prepared-oauth-flow'
import { fetchAccount, PROVIDER_ENDPOINTS } from './provider-endpoints'

const SCOPE_PREFIX = 'https://www.googleapis.com/auth/'
const EMAIL_SCOPE = `${SCOPE_PREFIX}userinfo.email`

const GOOGLE_SERVICE_SCOPES: Record<string, string[]> = {
  gmail: ['gmail.modify', 'gmail.compose'],
  calendar: ['calendar'],
  drive: ['drive'],
  docs: ['documents'],
  sheets: ['spreadsheets'],
  youtube: ['youtube.readonly', 'youtube.force-ssl'],
  searchconsole: ['webmasters.readonly'],
}

interface GoogleClient {
  clientId?: string
  clientSecret?: string
}

/** The source's own client, or that of the installation. */
function resolveClient({ clientId, clientSecret }: GoogleClient): Required<GoogleClient> | undefined {
  // Each half falls back by itself, and an empty string counts as not given.
  const id = clientId || process.env.GOOGLE_OAUTH_CLIENT_ID
  const secret = clientSecret || process.env.GOOGLE_OAUTH_CLIENT_SECRET
  return id && secret ? { clientId: id, clientSecret: secret } : undefined
}

export function isGoogleOAuthConfigured(clientId?: string, clientSecret?: string): boolean {
  return resolveClient({ clientId, clientSecret }) !== undefined
}

export function getGoogleScopes({ service, scopes = [] }: { service?: string; scopes?: string[] }): string[] {
  // Scopes from the caller replace those of the service and must be complete, since no prefix is
  // put before them. The set drops the email scope where the caller named it already.
  if (scopes.length > 0) return [...new Set([...scopes, EMAIL_SCOPE])]
  // An unknown service gets the Gmail scopes, as does none at all. For `calendar` the result has
  // two entries: the prefixed `calendar` and the email scope.
  const names = GOOGLE_SERVICE_SCOPES[service ?? 'gmail'] ?? GOOGLE_SERVICE_SCOPES.gmail!
  return [...names.map((name) => SCOPE_PREFIX + name), EMAIL_SCOPE]
}

export function prepareGoogleOAuth({
  redirectUri,
  service,
  scopes,
  ...given
}: GoogleClient & { redirectUri: string; service?: string; scopes?: string[] }): PreparedOAuthFlow {
  const client = resolveClient(given)
  if (!client) {
    throw new Error(
      'Google OAuth not configured. Provide clientId and clientSecret in source config, or set GOOGLE_OAUTH_CLIENT_ID and GOOGLE_OAUTH_CLIENT_SECRET environment variables.',
    )
  }
  const { verifier, challenge } = generatePKCE()
  const state = generateState()
  const { authorize, token } = PROVIDER_ENDPOINTS.google
  const authUrl = buildAuthorizationUrl(authorize, {
    client_id: client.clientId,
    redirect_uri: redirectUri,
    response_type: 'code',
    scope: getGoogleScopes({ service, scopes }).join(' '),
    state,
    code_challenge: challenge,
    code_challenge_method: 'S256',
    // Without these two, only the very first sign-in brings a refresh token.
    access_type: 'offline',
    prompt: 'consent',
  })
  const provider = 'google'
  return { authUrl, state, codeVerifier: verifier, tokenEndpoint: token, ...client, redirectUri, provider }
}

export async function exchangeGoogleOAuth(flow: OAuthExchange, code: string): Promise<OAuthTokens> {
  const { token: tokenEndpoint, user } = PROVIDER_ENDPOINTS.google
  // The endpoint stands after the spread, so it wins over the one in the flow.
  const tokens = await exchangeCodeForTokens({ ...flow, tokenEndpoint }, code)
  // Needs the email scope that getGoogleScopes adds on both of its paths. If this lookup fails,
  // the exchange fails with it, and the caller gets no tokens.
  const { email } = await fetchAccount(user, tokens.accessToken, 'Failed to get user info')
  return { ...tokens, account: email as string | undefined }
}

export function refreshGoogleToken(refreshToken: string, given: GoogleClient): Promise<OAuthTokens> {
  const client = resolveClient(given)
  if (!client) {
    throw new Error(
      'Google OAuth credentials not available for token refresh. Credentials must be stored with the token or set via environment variables.',
    )
  }
  const tokenEndpoint = PROVIDER_ENDPOINTS.google.token
  return refreshTokens({ tokenEndpoint, refreshToken, ...client, provider: 'google' })
}
