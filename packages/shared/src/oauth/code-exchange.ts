import { errorText } from '@lumet/core/error-text'
import type { OAuthExchange, OAuthTokens } from './prepared-oauth-flow'
import { postTokenForm, readTokens, type TokenAnswer } from './token-request'

/** Turns the code with which the browser came back into tokens, as the standard has it. */
export async function exchangeCodeForTokens(flow: OAuthExchange, code: string): Promise<OAuthTokens> {
  const fields = {
    client_id: flow.clientId,
    client_secret: flow.clientSecret,
    code,
    code_verifier: flow.codeVerifier,
    grant_type: 'authorization_code',
    redirect_uri: flow.redirectUri,
    resource: flow.resource,
  }
  const answer = await postAsClient(flow.tokenEndpoint, fields, 'Token exchange failed')
  const tokens = readTokens(answer, 'OAuth error', defaultLifetime(flow.provider))
  return { ...tokens, tokenOrigin: new URL(flow.tokenEndpoint).origin }
}

export interface RefreshGrant {
  tokenEndpoint: string
  refreshToken: string
  clientId: string
  clientSecret?: string
  resource?: string
  provider: OAuthExchange['provider']
}

export async function refreshTokens(grant: RefreshGrant): Promise<OAuthTokens> {
  const fields = {
    client_id: grant.clientId,
    client_secret: grant.clientSecret,
    grant_type: 'refresh_token',
    refresh_token: grant.refreshToken,
    resource: grant.resource,
  }
  const answer = await postAsClient(grant.tokenEndpoint, fields, 'Token refresh failed')
  const tokens = readTokens(answer, 'OAuth refresh error', defaultLifetime(grant.provider))
  return { ...tokens, tokenOrigin: new URL(grant.tokenEndpoint).origin }
}

/** Some servers take a client's secret in a header only. They refuse it elsewhere before they look at the code. */
async function postAsClient(
  endpoint: string,
  { client_secret: secret, ...fields }: Record<string, string | undefined>,
  failure: string,
): Promise<TokenAnswer> {
  try {
    return await postTokenForm(endpoint, { ...fields, client_secret: secret }, failure)
  } catch (error) {
    if (!secret || !/\(401\)|invalid_client/.test(errorText(error))) throw error
    const pair = [fields.client_id ?? '', secret].map(encodeURIComponent).join(':')
    const headers = { Authorization: `Basic ${Buffer.from(pair).toString('base64')}` }
    return postTokenForm(endpoint, fields, failure, headers)
  }
}

/** MCP servers mostly leave it out, and a token without an end would be renewed before every use. */
function defaultLifetime(provider: OAuthExchange['provider']): number | undefined {
  return provider === 'mcp' ? 3600 : undefined
}
