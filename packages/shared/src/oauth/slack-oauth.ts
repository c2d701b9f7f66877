/*
 * Leads a Slack sign-in to a token that acts for the user. Preparing a flow needs a client from
 * the environment and an https redirect address. The exchange and the refresh share one helper,
 * which authenticates with the client and turns an answer without `ok` into an error. They differ
 * in where they find the tokens in that answer.
 */
import { isRecord } from '@lumet/core/is-record'
import { buildAuthorizationUrl } from './authorization-url'
import { generateState } from './pkce'
import type { OAuthExchange, OAuthTokens, PreparedOAuthFlow } from './prepared-oauth-flow'
import { PROVIDER_ENDPOINTS } from './provider-endpoints'
import { TokenRefusedError } from './token-refusal'
import { postTokenForm, readStringField, readTokens, type TokenAnswer } from './token-request'

const MESSAGING = ['chat:write']
const CHANNELS = ['channels:read', 'channels:history', 'groups:read', 'groups:history']
const USERS = ['users:read', 'users:read.email']
const FILES = ['files:read', 'files:write']

const SLACK_SERVICE_SCOPES: Record<string, string[]> = {
  messaging: MESSAGING,
  channels: CHANNELS,
  users: USERS,
  files: FILES,
  full: [
    ...MESSAGING,
    ...CHANNELS,
    ...USERS,
    ...FILES,
    'reactions:read',
    'reactions:write',
    'im:read',
    'im:history',
    'im:write',
    'mpim:read',
    'mpim:history',
    'search:read',
  ],
}

function getClient(): { clientId: string; clientSecret: string } {
  const { SLACK_OAUTH_CLIENT_ID: clientId, SLACK_OAUTH_CLIENT_SECRET: clientSecret } = process.env
  if (clientId && clientSecret) return { clientId, clientSecret }
  throw new Error(
    'Slack OAuth not configured. Set SLACK_OAUTH_CLIENT_ID and SLACK_OAUTH_CLIENT_SECRET environment variables.',
  )
}

export function getSlackScopes({
  service,
  userScopes = [],
}: {
  service?: string
  userScopes?: string[]
}): string[] {
  // Scopes from the caller are taken as they are, in place of the service's. Otherwise an unknown
  // service gets the `full` list, as does none at all.
  if (userScopes.length > 0) return userScopes
  return SLACK_SERVICE_SCOPES[service ?? 'full'] ?? SLACK_SERVICE_SCOPES.full!
}

export function prepareSlackOAuth({
  redirectUri,
  service,
  userScopes,
}: {
  redirectUri: string
  service?: string
  userScopes?: string[]
}): PreparedOAuthFlow {
  const client = getClient()
  // A local callback over http is refused here, before the user sees a browser. With a relay,
  // prepareOverRelay passes the relay's address instead.
  if (!redirectUri.startsWith('https:')) {
    throw new Error('Slack returns to https addresses only, and no OAuth relay is configured.')
  }
  const state = generateState()
  const { authorize, token } = PROVIDER_ENDPOINTS.slack
  // The scopes go into `user_scope`, joined by commas, because the exchange looks for a user's
  // token.
  const authUrl = buildAuthorizationUrl(authorize, {
    client_id: client.clientId,
    redirect_uri: redirectUri,
    state,
    user_scope: getSlackScopes({ service, userScopes }).join(','),
  })
  return { authUrl, state, codeVerifier: '', tokenEndpoint: token, ...client, redirectUri, provider: 'slack' }
}

/** Slack tells in the answer, not by its status, whether it agreed. */
async function post(fields: Record<string, string>, failure: string): Promise<TokenAnswer> {
  // Read from the environment again, so the client in the flow plays no part. The variables must
  // still name the client that began the sign-in.
  const { clientId, clientSecret } = getClient()
  const pair = Buffer.from(`${clientId}:${clientSecret}`).toString('base64')
  const { token } = PROVIDER_ENDPOINTS.slack
  const answer = await postTokenForm(token, fields, failure, { Authorization: `Basic ${pair}` })
  if (answer.ok === true) return answer
  throw new TokenRefusedError(`${failure}: ${readStringField(answer, 'error') ?? 'Unknown error'}`)
}

export async function exchangeSlackOAuth(flow: OAuthExchange, code: string): Promise<OAuthTokens> {
  const failure = 'Slack token exchange failed'
  const answer = await post({ code, redirect_uri: flow.redirectUri }, failure)
  // The user's token lies in `authed_user`, not at the top of the answer. A missing or malformed
  // entry becomes an empty record and fails the check below.
  const user = isRecord(answer.authed_user) ? answer.authed_user : {}
  if (!readStringField(user, 'access_token')) {
    throw new Error('No user access token received. Make sure user_scope is set in the OAuth request.')
  }
  const team = isRecord(answer.team) ? answer.team : {}
  // The account shown is the name of the workspace, not of the person.
  return { ...readTokens(user, failure), account: readStringField(team, 'name') ?? '' }
}

export async function refreshSlackToken(refreshToken: string): Promise<OAuthTokens> {
  const failure = 'Failed to refresh Slack token'
  const answer = await post({ grant_type: 'refresh_token', refresh_token: refreshToken }, failure)
  // On a refresh the tokens are read from the top of the answer, unlike in the exchange, and no
  // account name is added.
  return readTokens(answer, failure)
}
