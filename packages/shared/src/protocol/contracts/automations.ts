import type { PromptAction, WebhookAction } from '../../automations/automations-schema'
import type { PermissionMode } from '../../dadud/permission-mode'
import { call, push } from '../contract'

export interface AutomationTestRequest {
  workspaceId: string
  /** Without it, no history is written. */
  automationId?: string
  automationName?: string
  actions: (PromptAction | WebhookAction)[]
  permissionMode?: PermissionMode
  labels?: string[]
  timezone?: string
}

export interface WebhookResult {
  type: 'webhook'
  url: string
  /** 0 when no answer came. */
  statusCode: number
  success: boolean
  error?: string
  /** The receiver has it, but may not have been done with it: a second one could do everything twice. */
  isUnanswered?: true
  durationMs?: number
  responseBody?: string
  attempts?: number
}

export type ActionTestResult = (
  | WebhookResult
  | { type: 'prompt'; success: true; sessionId: string; isAtWork?: boolean }
  | { type: 'prompt'; success: false; stderr: string }
) & { duration: number }

/** One run of an automation, as its history keeps it. */
export interface AutomationHistoryEntry {
  id: string
  ts: number
  ok: boolean
  sessionId?: string
  prompt?: string
  /** Beside `ok`, what the user should hear all the same. */
  error?: string
  webhook?: {
    method: string
    url: string
    statusCode: number
    durationMs: number
    attempts?: number
    error?: string
    responseBody?: string
  }
}

/**
 * Where an automation stands: its event, and its place in that event's list. The list may have changed since the caller
 * saw it, so the id counts where there is one.
 */
type AutomationPlace = [event: string, index: number]

export const AUTOMATIONS = {
  getAutomations: call<(workspaceId: string) => Promise<unknown>>('automations:get'),
  testAutomation:
    call<(request: AutomationTestRequest) => Promise<{ actions: ActionTestResult[] }>>('automations:test'),
  setAutomationEnabled:
    call<
      (workspaceId: string, ...args: [...AutomationPlace, enabled: boolean, id?: string]) => Promise<void>
    >('automations:setEnabled'),
  duplicateAutomation:
    call<(workspaceId: string, ...args: [...AutomationPlace, id?: string]) => Promise<void>>(
      'automations:duplicate',
    ),
  deleteAutomation:
    call<(workspaceId: string, ...args: [...AutomationPlace, id?: string]) => Promise<void>>(
      'automations:delete',
    ),
  getAutomationHistory:
    call<(workspaceId: string, automationId: string, limit?: number) => Promise<AutomationHistoryEntry[]>>(
      'automations:getHistory',
    ),
  getAutomationLastExecuted: call<(workspaceId: string) => Promise<Record<string, number>>>(
    'automations:getLastExecuted',
  ),
  replayAutomation:
    call<
      (
        workspaceId: string,
        automationId: string,
        event: string,
      ) => Promise<{ results: (WebhookResult & { duration: number })[] }>
    >('automations:replay'),
  onAutomationsChanged: push<[workspaceId: string]>('automations:changed'),
  onAutomationRan: push<[workspaceId: string]>('automations:ran'),
}
