import type { SessionMetadataSnapshot } from '@lumet/shared/automations/automation-system'
import type { AgentAutomationSystem, EngineModel } from '@lumet/shared/dadud/core/agent-types'
import type { MessagingBinding, MessagingPlatform } from '@lumet/shared/protocol/messaging-types'

/** What the session manager uses of a workspace's automations. */
export interface SessionAutomations extends AgentAutomationSystem {
  reloadConfig(): { success: boolean; automationCount: number; errors: string[] }
  getConfig(): { automations: Record<string, unknown[]> } | null
  emitLabelConfigChange(): Promise<void>
  setInitialSessionMetadata(sessionId: string, metadata: SessionMetadataSnapshot): void
  getSessionMetadata(sessionId: string): SessionMetadataSnapshot | undefined
  updateSessionMetadata(sessionId: string, metadata: SessionMetadataSnapshot): Promise<unknown[]>
  removeSessionMetadata(sessionId: string): void
  isDisposed(): boolean
  dispose(): Promise<void>
}

/** What the session manager uses of messaging. */
export interface SessionMessaging {
  getBindings(workspaceId: string): MessagingBinding[]
  /** Gives the number removed. */
  unbindSession(workspaceId: string, sessionId: string, platform?: MessagingPlatform): number
}

/** What a connection's server offers just now; kept in memory only. */
export interface ConnectionModelState {
  models: EngineModel[]
  serverDefault?: string
}

/** What the session manager uses of the service that keeps the connections' models up to date. */
export interface ConnectionModels {
  getRuntimeModelState(slug: string): ConnectionModelState | undefined
  /** True when that changed anything. */
  setRuntimeModelState(slug: string, state: ConnectionModelState): boolean
  refreshNow(slug: string): Promise<void>
}
