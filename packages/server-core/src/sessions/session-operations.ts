import type { Workspace } from '@lumet/shared/config/workspaces/workspace-types'
import type { AcpMcpServer, Agent, EngineCapabilities } from '@lumet/shared/dadud/core/agent-types'
import type {
  OrvanSkillDeleteRequest,
  OrvanSkillDeleteResult,
  OrvanSkillEnableRequest,
  OrvanSkillEnableResult,
  OrvanSkillInstallRequest,
  OrvanSkillInstallResult,
} from '@lumet/shared/dadud/core/engine-settings-types'
import type { PermissionMode } from '@lumet/shared/dadud/permission-mode'
import type { ThinkingLevel } from '@lumet/shared/dadud/thinking-level'
import type { EventSink } from '@lumet/shared/protocol/rpc-contracts'
import type {
  AvailableCommandsOptions,
  AvailableCommandsResult,
} from '@lumet/shared/protocol/session-commands'
import type { PermissionModeChangedBy } from '@lumet/shared/protocol/session-events'
import type {
  ActiveSessionInfo,
  CreateSessionOptions,
  CredentialResponse,
  MessageRange,
  PermissionModeState,
  PermissionResponseOptions,
  RefreshTitleResult,
  RemoteSessionTransferPayload,
  SendMessageOptions,
  ShareResult,
  UnreadSummary,
} from '@lumet/shared/protocol/session-requests'
import type { AnnotationV1 } from '@lumet/shared/sessions/annotation-types'
import type { StoredAttachment } from '@lumet/shared/sessions/message-types'
import type { Session } from '@lumet/shared/sessions/session-projection'
import type { PendingPlanExecution, SessionBundle } from '@lumet/shared/sessions/session-types'
import type { FileAttachment } from '@lumet/shared/utils/file-attachments'
import type { PromptAutomation, PromptAutomationRun } from './automations/prompt-automations'
import type { OutsideEdit } from './edits/outside-metadata'
import type { ManagedSession } from './managed-session'
import type { AuthResult } from './requests/auth-messages'

/** As the agent offers it, for one session. */
type EngineSettingsOperation<Name extends keyof EngineCapabilities> = (
  sessionId: string,
  ...args: Parameters<EngineCapabilities[Name]>
) => ReturnType<EngineCapabilities[Name]>

/** With the commands and skills that the engine offers after the change, as far as it says. */
export interface SkillChangeResult<Skill> extends AvailableCommandsResult {
  skill?: Skill
}

type SkillOperation<Request, Skill> = (
  sessionId: string,
  request: Request,
  options?: AvailableCommandsOptions,
) => Promise<SkillChangeResult<Skill>>

export type ProcessingStopReason = 'complete' | 'interrupted' | 'error' | 'timeout'

/**
 * What handlers ask of the session manager, and what its rooms ask of one another
 * where a direct import would run in a circle. Each room adds what it offers.
 */
export interface SessionOperations {
  initialize(): Promise<void>
  waitForInit(): Promise<void>
  setEventSink(sink: EventSink): void
  flushSession(sessionId: string): Promise<void>
  flushAllSessions(): Promise<void>
  cleanup(): void

  setupConfigWatcher(workspaceRootPath: string, workspaceId: string): void
  notifyConfigFileChange(workspaceRootPath: string, relativePath: string): void
  refreshBadge(): void
  getWorkspaces(): Workspace[]
  /** Whoever changes the list of workspaces need not call it: the next list, or a look at the file, does. */
  followWorkspaces(): void

  createSession(workspaceId: string, options?: CreateSessionOptions): Promise<Session>
  deleteSession(sessionId: string): Promise<void>
  getSession(sessionId: string, range?: MessageRange): Promise<Session | null>
  getSessions(workspaceId?: string): Session[]
  getSessionPath(sessionId: string): string | null
  refreshExternalSessions(workspaceId?: string, options?: { isFirst?: boolean }): Promise<void> | void

  sendMessage(
    sessionId: string,
    message: string,
    attachments?: FileAttachment[],
    storedAttachments?: StoredAttachment[],
    options?: SendMessageOptions,
    existingMessageId?: string,
    eventClientId?: string,
  ): Promise<void>
  deliverMessage(
    sessionId: string,
    message: string,
    attachments?: FileAttachment[],
    storedAttachments?: StoredAttachment[],
  ): Promise<void>
  cancelProcessing(sessionId: string, silent?: boolean): Promise<void>
  onProcessingStopped(sessionId: string, reason: ProcessingStopReason): Promise<void>
  /** Does nothing while a turn runs. */
  processNextQueuedMessage(sessionId: string): void
  /**
   * Loads the session's messages before it makes an agent, since the agent may let go of the engine session that
   * holds them.
   */
  getOrCreateDadud(managed: ManagedSession): Promise<Agent>
  ensureMessagesLoaded(managed: ManagedSession): Promise<void>
  /** Takes over what somebody changed in the session's file. */
  applyExternalSessionMetadata(managed: ManagedSession, edit: OutsideEdit): boolean
  /** Gives the engine's session the same title. Never fails. */
  syncExternalBackendTitleIfSupported(managed: ManagedSession, title: string): Promise<void>

  respondToPermission(
    sessionId: string,
    requestId: string,
    allowed: boolean,
    alwaysAllow: boolean,
    options?: PermissionResponseOptions,
  ): boolean
  respondToCredential(sessionId: string, requestId: string, response: CredentialResponse): Promise<boolean>
  /** Shows a client that loads the session what still waits for an answer. */
  pushOpenPermissionRequests(sessionId: string, clientId: string): void
  /** A sign-in to a source has ended, well or not. */
  completeAuthRequest(sessionId: string, result: AuthResult): Promise<void>
  killShell(sessionId: string, shellId: string): Promise<{ success: boolean; error?: string }>
  getTaskOutput(taskId: string): Promise<string | null>

  /** Leaves the engine's settings as they are. */
  applyGlobalPermissionMode(mode: PermissionMode, options?: { changedBy?: PermissionModeChangedBy }): void
  setGlobalPermissionMode(mode: PermissionMode, options?: { preferredSessionId?: string }): Promise<void>
  setSessionPermissionMode(sessionId: string, mode: PermissionMode): Promise<void>
  getSessionPermissionModeState(sessionId: string): PermissionModeState | null

  flagSession(sessionId: string): Promise<void>
  unflagSession(sessionId: string): Promise<void>
  archiveSession(sessionId: string): Promise<void>
  unarchiveSession(sessionId: string): Promise<void>
  renameSession(sessionId: string, name: string): Promise<void>
  setSessionStatus(sessionId: string, status: string): Promise<void>
  markSessionRead(sessionId: string): Promise<void>
  markSessionUnread(sessionId: string): Promise<void>
  markAllSessionsRead(workspaceId: string): Promise<void>
  getUnreadSummary(): UnreadSummary
  setActiveViewingSession(sessionId: string | null, workspaceId: string): void
  clearActiveViewingSession(workspaceId: string): void
  setSessionConnection(sessionId: string, connectionSlug: string): Promise<void>
  setSessionSources(sessionId: string, sourceSlugs: string[]): Promise<void>
  setSessionLabels(sessionId: string, labels: string[]): void
  setSessionThinkingLevel(sessionId: string, level: ThinkingLevel): void
  updateWorkingDirectory(sessionId: string, path: string): void

  getPendingPlanExecution(sessionId: string): Promise<PendingPlanExecution | null>
  setPendingPlanExecution(sessionId: string, planPath: string, draftInputSnapshot?: string): Promise<void>
  /** True once: whoever gets it sends the approval. */
  markPendingPlanExecutionDispatched(sessionId: string): Promise<boolean>
  markCompactionComplete(sessionId: string): Promise<void>
  clearPendingPlanExecution(sessionId: string): Promise<void>
  acceptPlan(sessionId: string, planPath?: string): Promise<void>

  refreshTitle(sessionId: string): Promise<RefreshTitleResult>
  reinitializeAuth(connectionSlug: string): void
  updateSessionModel(
    sessionId: string,
    workspaceId: string,
    model: string | null,
    connectionSlug?: string,
  ): Promise<void>

  getSessionPermissionSettings: EngineSettingsOperation<'getPermissionSettings'>
  setSessionPermissionRules: EngineSettingsOperation<'setPermissionRules'>
  getSessionOrvanCoreSettings: EngineSettingsOperation<'getCoreSettings'>
  setSessionOrvanCoreSetting: EngineSettingsOperation<'setCoreSetting'>
  setSessionOrvanMcpServer: EngineSettingsOperation<'setMcpServer'>
  removeSessionOrvanMcpServer: EngineSettingsOperation<'removeMcpServer'>
  setSessionOrvanHook: EngineSettingsOperation<'setHook'>
  removeSessionOrvanHook: EngineSettingsOperation<'removeHook'>
  setSessionOrvanExtensionSetting: EngineSettingsOperation<'setExtensionSetting'>
  listSessionOrvanProviders: EngineSettingsOperation<'listProviders'>
  connectSessionOrvanProvider: EngineSettingsOperation<'connectProvider'>

  refreshAvailableCommands(
    sessionId: string,
    options?: AvailableCommandsOptions,
  ): Promise<AvailableCommandsResult>
  installOrvanSkill: SkillOperation<OrvanSkillInstallRequest, OrvanSkillInstallResult>
  deleteOrvanSkill: SkillOperation<OrvanSkillDeleteRequest, OrvanSkillDeleteResult>
  setOrvanSkillEnabled: SkillOperation<OrvanSkillEnableRequest, OrvanSkillEnableResult>

  updateMessageContent(sessionId: string, messageId: string, content: string): Promise<void>
  addMessageAnnotation(sessionId: string, messageId: string, annotation: AnnotationV1): void
  updateMessageAnnotation(
    sessionId: string,
    messageId: string,
    annotationId: string,
    patch: Partial<AnnotationV1>,
  ): void
  removeMessageAnnotation(sessionId: string, messageId: string, annotationId: string): void

  shareToViewer(sessionId: string): Promise<ShareResult>
  updateShare(sessionId: string): Promise<ShareResult>
  revokeShare(sessionId: string): Promise<ShareResult>

  exportSession(sessionId: string, workspaceId: string): Promise<SessionBundle | null>
  importSession(
    workspaceId: string,
    bundle: SessionBundle,
    mode: 'move' | 'fork',
  ): Promise<{ sessionId: string; warnings?: string[] }>
  exportRemoteSessionTransfer(
    sessionId: string,
    workspaceId: string,
  ): Promise<RemoteSessionTransferPayload | null>
  importRemoteSessionTransfer(
    workspaceId: string,
    payload: RemoteSessionTransferPayload,
  ): Promise<{ sessionId: string }>

  /** Gives all live agents of the workspace these servers beside their own. */
  setWorkspaceExtraMcpServers(workspaceId: string, servers: AcpMcpServer[]): void
  applyTavrelSessionContext(sessionId: string): boolean
  applyWorkspaceTavrelContext(workspaceId: string): void
  setSessionDataSource(sessionId: string, dataSourceId: string): Promise<void>
  adoptDataSource(workspaceId: string, dataSourceId: string): Promise<void>
  getSessionDataSource(sessionId: string): string | null

  getActiveSessionCount(workspaceId: string): number
  executePromptAutomation(workspaceId: string, automation: PromptAutomation): Promise<PromptAutomationRun>
  getWorkspaceAutomationSummary(workspaceId: string): { automationCount: number; schedulerRunning: boolean }
  getActiveSessionsInfo(): ActiveSessionInfo[]
}
