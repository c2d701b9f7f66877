import { setTimeout as wait } from 'node:timers/promises'
import type { WebhookResult } from '../../protocol/contracts/automations'
import type { WebhookAction } from '../automations-schema'
import { executeWebhookRequest } from './webhook-request'
import type { EventVariables } from './webhook-variables'

/** Before the second and the third request. */
const RETRY_DELAYS_MS = [1000, 2000]

/** The receiver may do better next time. A status of 400 to 499 says that the request itself is wrong. */
export function isTransientFailure({ success, statusCode, isUnanswered }: WebhookResult): boolean {
  return !success && !isUnanswered && !(statusCode >= 400 && statusCode < 500)
}

export interface EndOfSending {
  /** No attempt begins from then on. */
  noMore: AbortSignal
  /** What has no answer by then gets none. */
  cut: AbortSignal
}

/** Sends a webhook, again at once when that may help. */
export async function executeWithRetry(
  action: WebhookAction,
  event: EventVariables,
  { delays = RETRY_DELAYS_MS, end }: { delays?: number[]; end?: EndOfSending } = {},
): Promise<WebhookResult> {
  const start = performance.now()
  for (let attempts = 1; ; attempts++) {
    const result = await executeWebhookRequest(action, event, { stop: end?.cut })
    const delay = delays[attempts - 1]
    const isLast = delay === undefined || !isTransientFailure(result)
    // Up to a tenth more or less, so that many webhooks don't come back at the same moment.
    if (!isLast)
      await wait(delay * (0.9 + Math.random() * 0.2), undefined, { signal: end?.noMore }).catch(() => {})
    if (isLast || end?.noMore.aborted) {
      return { ...result, attempts, durationMs: Math.round(performance.now() - start) }
    }
  }
}
