/*
 * Finds out whether a bot token works by one `getMe` call through `botApiFetch`, and holds the API
 * root that the adapter falls back on. The token is trimmed and its characters are checked before
 * it goes into the URL. What fails after that, from a timeout to an answer that isn't JSON, comes
 * back as `success: false` with a text.
 */
import { isRecord } from '@lumet/core/is-record'
import { hideSecrets } from '@lumet/shared/utils/hide-secrets'
import { botApiFetch } from './bot-api-fetch'

export const PUBLIC_API = 'https://api.telegram.org'
const TEST_TIMEOUT_MS = 10_000

export type TokenTestResult =
  { success: true; botName?: string; botUsername?: string } | { success: false; error: string }

/** Asks Telegram whose token it is. Never fails. */
export async function testTelegramToken(given: string, apiRoot = PUBLIC_API): Promise<TokenTestResult> {
  const token = given?.trim()
  if (!token) return { success: false, error: 'Token is empty' }
  // It becomes a part of an address.
  if (!/^[\w:-]+$/.test(token)) return { success: false, error: 'Invalid token' }
  try {
    const signal = AbortSignal.timeout(TEST_TIMEOUT_MS)
    const response = await botApiFetch(`${apiRoot}/bot${token}/getMe`, { signal })
    const answer: unknown = await response.json()
    if (!isRecord(answer) || answer.ok !== true || !isRecord(answer.result)) {
      const description = isRecord(answer) && answer.description
      return { success: false, error: typeof description === 'string' ? description : 'Invalid token' }
    }
    const { first_name: name, username } = answer.result as { first_name?: string; username?: string }
    return { success: true, botName: name || username || 'bot', botUsername: username }
  } catch (error) {
    const reason = error instanceof Error ? error.message : ''
    // A thrown error may quote the URL and the token in it. An error without a text becomes
    // 'Network error'.
    return { success: false, error: hideSecrets(reason, [token]) || 'Network error' }
  }
}
