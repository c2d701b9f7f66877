import { setTimeout as sleep } from 'node:timers/promises'

/** The bot's sign-in has run out; only time or a new token helps. */
export const SESSION_EXPIRED = -14
const PASSING_CODES = [-1, 45011]

/** The service has answered, but not as asked. */
export class WeixinApiError extends Error {
  override readonly name = 'WeixinApiError'

  constructor(
    message: string,
    readonly status: number,
    readonly ret?: number,
    readonly errcode?: number,
  ) {
    super(message)
  }
}

function isRetryableError(error: unknown): boolean {
  if (!(error instanceof WeixinApiError)) return isTransportError(error)
  const { status, ret, errcode } = error
  if (errcode === SESSION_EXPIRED) return false
  if (errcode !== undefined && PASSING_CODES.includes(errcode)) return true
  if (ret) return false
  return status === 429 || status === 0 || status >= 500
}

/** No connection, one that broke off, or no answer in time. */
function isTransportError(error: unknown): boolean {
  if (!(error instanceof Error)) return false
  if (error.name === 'AbortError' || error.name === 'TimeoutError') return true
  const { code } = (error.cause ?? error) as { code?: unknown }
  return typeof code === 'string' && code !== 'ERR_INVALID_URL'
}

/** Tries again after failures that may pass, each time after twice the pause. */
export async function retryWithBackoff<T>(
  work: (attempt: number) => Promise<T>,
  maxRetries = 3,
  baseDelayMs = 1000,
): Promise<T> {
  for (let attempt = 1; ; attempt++) {
    try {
      return await work(attempt)
    } catch (error) {
      if (attempt > maxRetries || !isRetryableError(error)) throw error
      await sleep(baseDelayMs * 2 ** (attempt - 1))
    }
  }
}
