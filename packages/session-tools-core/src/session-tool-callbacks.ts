import type {
  EngineModel,
  LlmQueryRequest,
  LlmQueryResult,
  SpawnSessionRequest,
  SpawnSessionResult,
} from '@lumet/shared/dadud/core/agent-types'
import type { LabelResolution } from '@lumet/shared/labels/label-resolution'
import type { AuthRequest } from '@lumet/shared/protocol/session-events'
import type { BrowserPaneFns } from './browser/browser-pane-fns'
import { clearPlanFileState } from './plans/submitted-plans'

export interface SessionInfo {
  id: string
  name: string
  labels: string[]
  status: string
  permissionMode: string
  createdAt: number
  workingDirectory?: string
  llmConnection?: string
  model?: string
  isActive: boolean
}

export interface SessionListOptions {
  status?: string
  label?: string
  search?: string
  /** "recent" when absent. */
  sortBy?: 'recent' | 'name' | 'status'
  limit?: number
  offset?: number
}

export interface SessionPage {
  total: number
  returned: number
  sessions: Pick<SessionInfo, 'id' | 'name' | 'labels' | 'status' | 'createdAt'>[]
}

export interface MessagingBinding {
  platform: string
  channelId: string
  channelName?: string
  enabled: boolean
}

export interface NamedFile {
  path: string
  name?: string
}

export type SourceActivation = { ok: true; availability: 'now' | 'next-turn' } | { ok: false; reason: string }

/** What an agent's session tools call. Where a session id may be left out, the agent's own session is meant. */
export interface SessionScopedToolCallbacks {
  /** Completes when the turn has been handed to the user. */
  onPlanSubmitted(planPath: string): Promise<void> | void
  onAuthRequest(request: AuthRequest): void
  queryFn(request: LlmQueryRequest): Promise<LlmQueryResult>
  /** The models of the session's connection. */
  listModelsFn(): Pick<EngineModel, 'id' | 'name' | 'shortName'>[]
  /** For side tasks. Of the provider that the user chose for the session: no other one gets to read of it unasked. */
  getSmallModelFn(): string | undefined
  /** With `help`, it only says what there is to choose from. */
  spawnSessionFn(
    request: Partial<SpawnSessionRequest> & { help?: boolean },
  ): Promise<SpawnSessionResult | object>
  /** Only where the app has browser windows. */
  browserPaneFns: BrowserPaneFns
  setSessionLabelsFn(sessionId: string | undefined, labels: string[]): void | Promise<void>
  setSessionStatusFn(sessionId: string | undefined, status: string): Promise<void>
  getSessionInfoFn(sessionId?: string): SessionInfo | undefined
  listSessionsFn(options: SessionListOptions): Promise<SessionPage>
  /** By the labels and statuses of the workspace of that session. */
  resolveLabelsFn(sessionId: string | undefined, labels: string[]): LabelResolution
  resolveStatusFn(sessionId: string | undefined, status: string): { resolved?: string; available: string[] }
  /**
   * Completes once the other session has the message, not once it has answered. Gives the paths of files that were left
   * out.
   */
  sendDadudMessageFn(sessionId: string, message: string, attachments?: NamedFile[]): Promise<string[]>
  activateSourceInSessionFn(sourceSlug: string): Promise<SourceActivation>
  getMessagingBindingsFn(sessionId: string): MessagingBinding[]
  /** Gives the number removed. */
  unbindMessagingChannelFn(sessionId: string, platform?: 'telegram' | 'whatsapp'): number
}

const callbacksOf = new Map<string, Partial<SessionScopedToolCallbacks>>()

export function mergeSessionScopedToolCallbacks(
  sessionId: string,
  callbacks: Partial<SessionScopedToolCallbacks>,
): void {
  callbacksOf.set(sessionId, { ...callbacksOf.get(sessionId), ...callbacks })
}

/** To be looked up at each call, so that a tool always reaches the present agent. */
export function getSessionScopedToolCallbacks(sessionId: string): Partial<SessionScopedToolCallbacks> {
  return callbacksOf.get(sessionId) ?? {}
}

export function unregisterSessionScopedToolCallbacks(sessionId: string): void {
  callbacksOf.delete(sessionId)
  clearPlanFileState(sessionId)
}

/** The session goes by another id now. */
export function renameSessionScopedToolCallbacks(oldId: string, newId: string): void {
  const callbacks = callbacksOf.get(oldId)
  if (callbacks) callbacksOf.set(newId, callbacks)
  callbacksOf.delete(oldId)
}
