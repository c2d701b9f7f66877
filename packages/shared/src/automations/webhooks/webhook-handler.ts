import { createLogger } from '@lumet/core/scoped-logger'
import type { WebhookResult } from '../../protocol/contracts/automations'
import type { AppEvent, AutomationEventPayload } from '../automation-events'
import type { AutomationMatcher, WebhookAction } from '../automations-schema'
import { createWebhookHistoryEntry, redactUrl } from '../history/history-entry'
import { appendAutomationHistoryEntry } from '../history/history-store'
import { buildBaseEventEnv } from '../matching/event-variables'
import type { EndpointRateLimiter } from './endpoint-rate-limiter'
import { addToRetryQueue } from './retry-queue'
import { getFirstRetryTime } from './retry-scheduler'
import { executeWithRetry, isTransientFailure } from './webhook-retry'
import { describeUrl, fillIn } from './webhook-variables'

const log = createLogger('webhook-handler')

/** Calls the webhooks of the automations that an event set off, side by side. */
export async function callWebhooks(
  workspaceRoot: string,
  rateLimiter: EndpointRateLimiter,
  matchers: readonly AutomationMatcher[],
  event: AppEvent,
  payload: AutomationEventPayload,
  /** For the end of the app: what has failed or has no answer by then goes into the queue. */
  stop?: AbortSignal,
): Promise<WebhookResult[]> {
  const calls = matchers.flatMap(({ id = 'unknown', actions, timezone }) => {
    const variables = buildBaseEventEnv(event, payload, timezone)
    return actions.filter(isWebhook).map((action) => ({ id, action, variables }))
  })
  return Promise.all(
    calls.map(async ({ id, action, variables }) => {
      const isAllowed = rateLimiter.allow(fillIn(action.url, variables, encodeURIComponent))
      const result = isAllowed
        ? await executeWithRetry(action, variables, { stop })
        : refuse(describeUrl(action.url, variables))
      appendAutomationHistoryEntry(workspaceRoot, createWebhookHistoryEntry(id, action, result))
      if (result.success) return result
      const { url, error: lastError } = result
      log.debug(`[WebhookHandler] ${redactUrl(url)} → ${lastError}`)
      if (!isAllowed || !isTransientFailure(result)) return result
      try {
        addToRetryQueue(workspaceRoot, {
          matcherId: id,
          action,
          eventVariables: Object.fromEntries(variables),
          expandedUrl: url,
          nextRetryAt: getFirstRetryTime(),
          lastError,
        })
      } catch (error) {
        log.error('[WebhookHandler] Failed to enqueue for deferred retry:', error)
      }
      return result
    }),
  )
}

export function isWebhook(action: { type: string }): action is WebhookAction {
  return action.type === 'webhook'
}

function refuse(url: string): WebhookResult {
  const error = 'Rate-limited: too many requests to this endpoint'
  return { type: 'webhook', url, statusCode: 0, success: false, error, durationMs: 0, attempts: 0 }
}
