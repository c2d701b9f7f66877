import type { StoredCredential } from '../credentials/credential-types'
import { refreshTokens } from '../oauth/code-exchange'
import { refreshGoogleToken } from '../oauth/google-oauth'
import { LumetOAuth } from '../oauth/lumet-oauth'
import { refreshMicrosoftToken } from '../oauth/microsoft-oauth'
import type { OAuthTokens } from '../oauth/prepared-oauth-flow'
import { refreshSlackToken } from '../oauth/slack-oauth'
import { TokenRefusedError } from '../oauth/token-refusal'
import { renewApiToken } from './renew-token'
import { detectOAuthProvider, hasRenewEndpoint } from './source-auth'
import {
  isSourceCredentialGone,
  listOrigins,
  loadSourceCredential,
  saveSourceCredential,
} from './source-credentials'
import type { LoadedSource } from './source-types'

const NOTHING_STORED = 'No credentials are stored'

/**
 * One a source and its servers: one that replaces its refresh tokens refuses the second who comes with the old one, and
 * its new token is nothing for another server, to which the source may lead meanwhile.
 */
const pendingRefreshes = new Map<string, Promise<string>>()

/** Gives the new token, which is stored by then. A refusal fails with a `TokenRefusedError`. */
export function refreshSourceToken(source: LoadedSource): Promise<string> {
  const key = [source.workspaceRootPath, source.config.slug, ...listOrigins(source)].join('\n')
  const pending = pendingRefreshes.get(key)
  if (pending) return pending
  const refresh = doRefresh(source).finally(() => pendingRefreshes.delete(key))
  pendingRefreshes.set(key, refresh)
  return refresh
}

async function doRefresh(source: LoadedSource): Promise<string> {
  const credential = await loadSourceCredential(source)
  if (!credential) throw new TokenRefusedError(NOTHING_STORED)
  // Fails on a full disk, before the server takes back a refresh token whose successor could not be kept.
  await saveSourceCredential(source, credential)
  const [renewal] = await Promise.allSettled([requestToken(source, credential)])
  // Meanwhile the user may have signed in again, or out.
  const present = await loadSourceCredential(source)
  if (present && present.value !== credential.value) return present.value
  if (!present && (await isSourceCredentialGone(source))) throw new TokenRefusedError(NOTHING_STORED)
  if (renewal.status === 'rejected') throw renewal.reason as Error
  await saveSourceCredential(source, renewal.value)
  return renewal.value.value
}

async function requestToken(source: LoadedSource, credential: StoredCredential): Promise<StoredCredential> {
  const { api } = source.config
  if (api && hasRenewEndpoint(source)) return renewApiToken(api, credential)
  const tokens = await requestOAuthTokens(source, credential)
  return {
    ...credential,
    value: tokens.accessToken,
    expiresAt: tokens.expiresAt,
    // A server that replaces it refuses the old one from now on.
    refreshToken: tokens.refreshToken ?? credential.refreshToken,
    tokenOrigin: tokens.tokenOrigin,
  }
}

async function requestOAuthTokens(source: LoadedSource, credential: StoredCredential): Promise<OAuthTokens> {
  const { refreshToken, tokenOrigin, clientId, clientSecret } = credential
  const { api, mcp } = source.config
  if (!refreshToken) throw new TokenRefusedError('There is no refresh token')
  const provider = detectOAuthProvider(source)
  if (provider === 'google') return refreshGoogleToken(refreshToken, { clientId, clientSecret })
  if (provider === 'slack') return refreshSlackToken(refreshToken)
  if (provider === 'microsoft') return refreshMicrosoftToken(refreshToken)
  if (provider === 'generic' && api?.oauth) {
    const { tokenUrl: tokenEndpoint, clientId: id, clientSecret: secret } = api.oauth
    const client = { clientId: clientId ?? id, clientSecret: clientSecret ?? secret }
    return refreshTokens({ tokenEndpoint, refreshToken, ...client, provider })
  }
  if (!clientId) throw new TokenRefusedError('Missing clientId for token refresh')
  const url = (provider === 'generic' ? api?.baseUrl : mcp?.url) ?? ''
  return new LumetOAuth({ mcpUrl: url }).refreshAccessToken(
    refreshToken,
    { clientId, clientSecret, tokenOrigin },
    provider,
  )
}
