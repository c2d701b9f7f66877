import type { PermissionMode } from '@lumet/shared/dadud/permission-mode'
import type { AgentAutomationSystem } from '@lumet/shared/dadud/core/agent-types'

/** What a workspace's automations compare a session with. */
export interface AutomationSessionMetadata {
  permissionMode?: PermissionMode
  labels?: string[]
  isFlagged?: boolean
  sessionStatus?: string
  sessionName?: string
}

/** What the session manager uses of a workspace's automations. */
export interface SessionAutomations extends AgentAutomationSystem {
  reloadConfig(): { success: boolean; automationCount: number; errors: string[] }
  getConfig(): { automations: Record<string, unknown[]> } | null
  emitLabelConfigChange(): Promise<void>
  setInitialSessionMetadata(sessionId: string, metadata: AutomationSessionMetadata): void
  updateSessionMetadata(sessionId: string, metadata: AutomationSessionMetadata): Promise<void>
  removeSessionMetadata(sessionId: string): void
  isDisposed(): boolean
  dispose(): Promise<void> | void
}

/** What the session manager uses of the embedded browser, which only a desktop host has. */
export interface SessionBrowserPanes {
  clearVisualsForSession(sessionId: string): Promise<void> | void
  unbindAllForSession(sessionId: string): void
}
