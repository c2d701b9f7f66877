import { isRecord } from '@lumet/core/is-record'
import type { QQCredentials } from './credentials'
import type { QQConfig } from './qq-config'

/** How long the platform may take for any answer. */
export const FETCH_TIMEOUT = 15_000

const TOKEN_HOST = 'https://bots.qq.com'
const API_HOST = 'https://api.bot.qq.com'
const SANDBOX_HOST = 'https://sandbox.api.sgroup.qq.com'
const DOMAIN = 'qq.com'
const DEFAULT_LIFETIME_S = 7200

type Addresses = Pick<QQConfig, 'authRoot' | 'apiRoot' | 'sandbox' | 'domain'>

const withoutSlash = (url: string) => url.replace(/\/+$/, '')

export function getApiBase({ apiRoot, sandbox }: Addresses): string {
  return withoutSlash(apiRoot || (sandbox ? SANDBOX_HOST : API_HOST))
}

export const authorization = (accessToken: string) => `QQBot ${accessToken}`

export async function fetchAccessToken(
  { authRoot }: Addresses,
  { appId, appSecret }: QQCredentials,
): Promise<{ accessToken: string; lifetimeSeconds: number }> {
  const response = await fetch(`${withoutSlash(authRoot || TOKEN_HOST)}/app/getAppAccessToken`, {
    method: 'POST',
    headers: { 'Content-Type': 'application/json' },
    body: JSON.stringify({ appId, clientSecret: appSecret }),
    signal: AbortSignal.timeout(FETCH_TIMEOUT),
  })
  if (!response.ok) {
    await response.body?.cancel()
    console.error(`[QQ] Token request failed (HTTP ${response.status})`)
    throw new Error(`QQ Bot token request failed (HTTP ${response.status})`)
  }
  const answer: unknown = await response.json()
  const { access_token, expires_in } = isRecord(answer) ? answer : {}
  if (typeof access_token !== 'string' || !access_token)
    throw new Error('QQ Bot token response missing access_token')
  const lifetime = Number(expires_in ?? DEFAULT_LIFETIME_S)
  return {
    accessToken: access_token,
    lifetimeSeconds: Number.isFinite(lifetime) ? lifetime : DEFAULT_LIFETIME_S,
  }
}

export async function fetchGatewayUrl(addresses: Addresses, accessToken: string): Promise<string> {
  const response = await fetch(`${getApiBase(addresses)}/gateway`, {
    headers: { Authorization: authorization(accessToken) },
    signal: AbortSignal.timeout(FETCH_TIMEOUT),
  })
  if (!response.ok) {
    await response.body?.cancel()
    throw new Error(`QQ Bot gateway request failed (HTTP ${response.status})`)
  }
  const answer: unknown = await response.json()
  const { url } = isRecord(answer) ? answer : {}
  if (typeof url !== 'string' || !url) throw new Error('QQ Bot gateway response missing WebSocket URL')
  return validateGatewayUrl(url, addresses.domain || DOMAIN)
}

/** The bot's token goes there, so it must be the platform's own, and encrypted. */
export function validateGatewayUrl(text: string, domain = DOMAIN): string {
  if (!URL.canParse(text)) throw new Error('QQ Bot gateway URL is not a valid URL')
  const url = new URL(text)
  if (url.protocol !== 'wss:')
    throw new Error(`QQ Bot gateway URL must use wss:// protocol, got: ${url.protocol}`)
  if (!url.hostname.toLowerCase().endsWith(`.${domain}`))
    throw new Error(`QQ Bot gateway URL has unexpected hostname: ${url.hostname} (expected *.${domain})`)
  url.username = ''
  url.password = ''
  return url.href
}

export function sendQQMessage(
  base: string,
  path: string,
  accessToken: string,
  body: object,
): Promise<Response> {
  return fetch(`${base}${path}`, {
    method: 'POST',
    headers: { 'Content-Type': 'application/json', Authorization: authorization(accessToken) },
    body: JSON.stringify(body),
    signal: AbortSignal.timeout(FETCH_TIMEOUT),
  })
}
