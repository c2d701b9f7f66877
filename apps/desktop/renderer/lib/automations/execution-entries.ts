import type { ActionTestResult, AutomationHistoryEntry } from '@lumet/shared/protocol/contracts/automations'

export type WebhookDetails = NonNullable<AutomationHistoryEntry['webhook']>

/** One run of an automation. */
export interface ExecutionEntry {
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
  return {
    id: `${id}-${ts}`,
    automationId: id,
    event,
    status: ok ? 'success' : 'error',
    duration: webhook?.durationMs ?? 0,
    timestamp: ts,
    sessionId,
    actionSummary: webhook ? describeCall(webhook) : prompt,
    error: webhook?.error ?? error,
    webhookDetails: webhook,
  }
}

function describeCall({ method, url, attempts = 1 }: WebhookDetails): string {
  return `Webhook ${method} ${url}${attempts > 1 ? ` (${attempts} attempts)` : ''}`
}

/** What came of all actions of an automation that was tried. */
export function toTestResult(actions: ActionTestResult[] = []): TestResult {
  if (actions.length === 0) return { state: 'error', stderr: 'No actions to execute' }
  const errors = actions.map((action) =>
    'stderr' in action ? action.stderr : 'error' in action ? action.error : undefined,
  )
  const duration = actions.reduce((sum, action) => sum + (action.duration ?? 0), 0)
  return {
    state: actions.every(({ success }) => success) ? 'success' : 'error',
    stderr: errors.filter(Boolean).join('\n') || undefined,
    duration: duration || undefined,
  }
}
