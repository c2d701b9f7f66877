/*
 * Turns the matchers that an event set off into webhook calls and starts them together. A call
 * first has to pass the rate limiter; then it goes through the retry queue, which runs the actual
 * sending and keeps the call for later if it fails in a passing way. Refused or sent, the result
 * is written to the history and handed back.
 */
import { createLogger } from '@lumet/core/scoped-logger'
import type { WebhookResult } from '../../protocol/contracts/automations'
import type { AppEvent, AutomationEventPayload } from '../automation-events'
import type { AutomationMatcher, WebhookAction } from '../automations-schema'
import { createWebhookHistoryEntry, redactUrl } from '../history/history-entry'
import { appendAutomationHistoryEntry } from '../history/history-store'
import { whenDue } from '../matching/due-run'
import { buildBaseEventEnv } from '../matching/event-variables'
import type { EndpointRateLimiter } from './endpoint-rate-limiter'
import { sendFirst } from './retry-scheduler'
import { executeWithRetry, type EndOfSending } from './webhook-retry'
import { describeUrl, fillIn } from './webhook-variables'

const log = createLogger('webhook-handler')

/** Calls the webhooks of the automations that an event set off, side by side. */
export async function callWebhooks(
  workspaceRoot: string,
  rateLimiter: EndpointRateLimiter,
  matchers: readonly AutomationMatcher[],
  event: AppEvent,
  payload: AutomationEventPayload,
  end?: EndOfSending,
): Promise<WebhookResult[]> {
  const calls = matchers.flatMap((matcher) => {
    const { id = 'unknown', actions, timezone } = matcher
    // Built once for a matcher and shared by its webhooks.
    const variables = buildBaseEventEnv(event, whenDue(matcher, payload), timezone)
    return actions.filter(isWebhook).map((action) => ({ id, action, variables }))
  })
  // Results keep the order of the calls, whichever ends first. The limiter is asked in that order
  // too: with 30 allowed and 32 calls to one server, the last two are refused.
  return Promise.all(
    calls.map(async ({ id, action, variables }) => {
      const record = (result: WebhookResult): void => {
        appendAutomationHistoryEntry(workspaceRoot, createWebhookHistoryEntry(id, action, result))
        if (!result.success) log.debug(`[WebhookHandler] ${redactUrl(result.url)} → ${result.error}`)
      }
      const expandedUrl = describeUrl(action.url, variables)
      // Asks with the filled-in address, since a variable may decide the server. A refused call
      // returns before it reaches the queue, so it is not tried again.
      if (!rateLimiter.allow(fillIn(action.url, variables, encodeURIComponent))) {
        const refusal = refuse(expandedUrl)
        record(refusal)
        return refusal
      }
      // The queue stores its entries as JSON, which would lose the contents of a map.
      const eventVariables = Object.fromEntries(variables)
      const call = { matcherId: id, action, eventVariables, expandedUrl }
      const send = async (): Promise<WebhookResult> => {
        const result = await executeWithRetry(action, variables, { end })
        // Runs after the quick retries, so they share one history entry.
        record(result)
        return result
      }
      return sendFirst(workspaceRoot, call, send)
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
