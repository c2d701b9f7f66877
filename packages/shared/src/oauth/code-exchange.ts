import type { OAuthExchange, OAuthTokens } from './prepared-oauth-flow'
import { postTokenForm, readTokens } from './token-request'

/** Turns the code with which the browser came back into tokens, as the standard has it. */
export async function exchangeCode(flow: OAuthExchange, code: string): Promise<OAuthTokens> {
  const fields = {
    client_id: flow.clientId,
    client_secret: flow.clientSecret,
    code,
    code_verifier: flow.codeVerifier,
    grant_type: 'authorization_code',
    redirect_uri: flow.redirectUri,
  }
  const answer = await postTokenForm(flow.tokenEndpoint, fields, 'Token exchange failed')
  return readTokens(answer, 'OAuth error', defaultLifetime(flow.provider))
}

export interface RefreshGrant {
  tokenEndpoint: string
  refreshToken: string
  clientId: string
  clientSecret?: string
  provider: OAuthExchange['provider']
}

export async function refreshTokens(grant: RefreshGrant): Promise<OAuthTokens> {
  const fields = {
    client_id: grant.clientId,
    client_secret: grant.clientSecret,
    grant_type: 'refresh_token',
    refresh_token: grant.refreshToken,
  }
  const answer = await postTokenForm(grant.tokenEndpoint, fields, 'Token refresh failed')
  return readTokens(answer, 'OAuth refresh error', defaultLifetime(grant.provider))
}

/** MCP servers mostly leave it out, and a token without an end would be renewed before every use. */
function defaultLifetime(provider: OAuthExchange['provider']): number | undefined {
  return provider === 'mcp' ? 3600 : undefined
}
