import type { PermissionRequest } from '@lumet/shared/dadud/permission-request'
import type { FileAttachment } from '@lumet/shared/utils/file-attachments'

export interface ChatSession {
  id: string
  name?: string
}

export interface ListedSession extends ChatSession {
  isArchived?: boolean
  /** Works behind a page of the app. */
  hidden?: boolean
  createdAt?: number
  lastMessageAt?: number
}

/** What messaging uses of the session manager. */
export interface MessagingSessions {
  listSessions(workspaceId: string): Promise<ListedSession[]>
  /** Nothing for a session of another workspace. */
  findSession(workspaceId: string, sessionId: string): ChatSession | undefined
  createSession(workspaceId: string, name?: string): Promise<ChatSession>
  /**
   * Completes as soon as the session has the message, and keeps the files with the session. However often a message
   * comes under its id, it counts once.
   */
  deliverMessage(
    sessionId: string,
    text: string,
    files?: FileAttachment[],
    id?: string,
    writtenAt?: number,
  ): Promise<void>
  cancelProcessing(sessionId: string): Promise<void>
  /** What the session's agent has asked and still waits for. */
  listOpenRequests(sessionId: string): PermissionRequest[]
  /** False when nothing that a chat may answer waits under that id in this session. */
  answerPermission(sessionId: string, requestId: string, isAllowed: boolean): boolean
  /** In Plan mode. An agent whose plan is accepted then does everything without asking. */
  isPlanning(sessionId: string): boolean
  /** False once anybody has answered the plan, approved it or asked for another one. */
  isPlanOpen(sessionId: string, planId: string): Promise<boolean>
  /** Completes as soon as the session has the approval. */
  acceptPlan(sessionId: string): Promise<void>
  setPendingPlanExecution(sessionId: string, planPath: string, planId: string): Promise<void>
  /** True once: whoever gets it sends the approval. */
  markPendingPlanExecutionDispatched(sessionId: string): Promise<boolean>
  clearPendingPlanExecution(sessionId: string): Promise<void>
}
