/*
 * Shapes what the server reports about automations for display. toExecutionEntry makes a row from
 * a stored history entry, and toTestResult merges the results of all actions of a trial into one.
 * Both translate the texts that they add, in the language set at the time of the call.
 */
import type { ActionTestResult, AutomationHistoryEntry } from '@lumet/shared/protocol/contracts/automations'
import { ORVAN_RESPONSE_INTERRUPTED_MESSAGE } from '@lumet/shared/sessions/interruption-note'
import { i18n } from '@lumet/shared/i18n/setup'

export type WebhookDetails = NonNullable<AutomationHistoryEntry['webhook']>

/** One run of an automation. */
export interface ExecutionEntry {
  /**
   * The automation's id with the time of the run, since one automation has many runs.
   */
  id: string
  automationId: string
  event: string
  status: 'success' | 'error' | 'blocked'
  duration: number
  timestamp: number
  error?: string
  actionSummary?: string
  sessionId?: string
  webhookDetails?: WebhookDetails
}

/** How it went when the user tried an automation. */
export interface TestResult {
  state: 'idle' | 'running' | 'success' | 'error'
  stderr?: string
  duration?: number
}

export function toExecutionEntry(
  { id, ts, ok, sessionId, prompt, error, webhook }: AutomationHistoryEntry,
  event: string,
): ExecutionEntry {
  // This message is stored as a fixed text, so it is recognised by equality and replaced with a
  // translated one. An error of the webhook goes before it.
  const isInterrupted = error === ORVAN_RESPONSE_INTERRUPTED_MESSAGE
  return {
    id: `${id}-${ts}`,
    automationId: id,
    event,
    status: ok ? 'success' : 'error',
    duration: webhook?.durationMs ?? 0,
    timestamp: ts,
    sessionId,
    actionSummary: webhook ? describeCall(webhook) : prompt,
    error: webhook?.error ?? (isInterrupted ? i18n.t('chat.responseInterrupted') : error),
    webhookDetails: webhook,
  }
}

function describeCall({ method, url, attempts = 1 }: WebhookDetails): string {
  // A missing count means one attempt, and then the number is not mentioned.
  if (attempts === 1) return `Webhook ${method} ${url}`
  return i18n.t('automations.webhookCall', { method, url, count: attempts })
}

/** What came of all actions of an automation that was tried. */
export function toTestResult(actions: ActionTestResult[] = []): TestResult {
  // A call without a list ends here too. Otherwise every would hold for no actions and report a
  // success.
  if (actions.length === 0) return { state: 'error', stderr: i18n.t('automations.noActions') }
  // An action that has the key stderr is read by that alone, and its error is not looked at.
  const errors = actions.map((action) =>
    'stderr' in action ? action.stderr : 'error' in action ? action.error : undefined,
  )
  // Its history tells how it ends.
  if (actions.every(({ success }) => success) && actions.some((action) => 'isAtWork' in action))
    return { state: 'idle' }
  // An action without a duration adds 0, and a sum of 0 is left out of the result.
  const duration = actions.reduce((sum, action) => sum + (action.duration ?? 0), 0)
  return {
    state: actions.every(({ success }) => success) ? 'success' : 'error',
    stderr: errors.filter(Boolean).join('\n') || undefined,
    duration: duration || undefined,
  }
}
