import type { StoredAttachment } from '../../sessions/message-types'
import type { Session } from '../../sessions/session-projection'
import type { PendingPlanExecution, SessionBundle } from '../../sessions/session-types'
import type { FileAttachment } from '../../utils/file-attachments'
import type { SuccessResult } from '../app-requests'
import { call, localCall, push } from '../contract'
import type { SessionCommand } from '../session-commands'
import type { SessionEvent } from '../session-events'
import type {
  CreateSessionOptions,
  CredentialResponse,
  MessageRange,
  PermissionModeState,
  PermissionResponseOptions,
  RemoteSessionTransferPayload,
  SendMessageOptions,
  SessionFile,
  SessionSearchResult,
  UnreadSummary,
} from '../session-requests'

export const SESSIONS = {
  getSessions: call<() => Promise<Session[]>>('sessions:get'),
  getSessionsForWorkspace:
    localCall<(workspaceId: string, options?: { refreshExternal?: boolean }) => Promise<Session[]>>(
      'sessions:getForWorkspace',
    ),
  getUnreadSummary: call<() => Promise<UnreadSummary>>('sessions:getUnreadSummary'),
  markAllSessionsRead: call<(workspaceId: string) => Promise<void>>('sessions:markAllRead'),
  onUnreadSummaryChanged: push<[summary: UnreadSummary]>('sessions:unreadSummaryChanged'),
  onSessionsChanged: push<[workspaceId: string]>('sessions:listChanged'),
  /** For the windows that show another workspace: they hear no event of these sessions, but list them too. */
  onSessionsChangedElsewhere: push<[workspaceId: string]>('sessions:changedElsewhere'),
  onSessionListRefreshStateChanged: push<[workspaceId: string, isRefreshing: boolean]>(
    'sessions:listRefreshStateChanged',
  ),
  createSession:
    call<(workspaceId: string, options?: CreateSessionOptions) => Promise<Session>>('sessions:create'),
  deleteSession: call<(sessionId: string) => Promise<void>>('sessions:delete'),
  getSessionMessages:
    call<(sessionId: string, range?: MessageRange) => Promise<Session | null>>('sessions:getMessages'),
  sendMessage:
    call<
      (
        sessionId: string,
        message: string,
        attachments?: FileAttachment[],
        storedAttachments?: StoredAttachment[],
        options?: SendMessageOptions,
      ) => Promise<{ started: true }>
    >('sessions:sendMessage'),
  cancelProcessing: call<
    (
      sessionId: string,
      silent?: boolean,
      /** How long the stop has waited for a line that was cut, in milliseconds. */
      waited?: number,
      /** What users had said where the stop was asked for: the last message that had its turn, then those that waited. */
      seenMessageIds?: string[],
    ) => Promise<void>
  >('sessions:cancel'),
  killShell: call<(sessionId: string, shellId: string) => Promise<SuccessResult>>('sessions:killShell'),
  respondToPermission: call<
    (
      sessionId: string,
      requestId: string,
      allowed: boolean,
      alwaysAllow: boolean,
      options?: PermissionResponseOptions,
    ) => Promise<boolean>
  >('sessions:respondToPermission'),
  respondToCredential: call<
    (sessionId: string, requestId: string, response: CredentialResponse) => Promise<boolean>
  >('sessions:respondToCredential'),
  sessionCommand:
    call<<Result = void>(sessionId: string, command: SessionCommand) => Promise<Result>>('sessions:command'),
  getPendingPlanExecution: call<(sessionId: string) => Promise<PendingPlanExecution | null>>(
    'sessions:getPendingPlanExecution',
  ),
  getSessionPermissionModeState: call<(sessionId: string) => Promise<PermissionModeState | null>>(
    'sessions:getPermissionModeState',
  ),
  onSessionEvent: push<[event: SessionEvent]>('session:event'),
  getSessionFiles: call<(sessionId: string) => Promise<SessionFile[]>>('sessions:getFiles'),
  getSessionNotes: call<(sessionId: string) => Promise<string>>('sessions:getNotes'),
  setSessionNotes: call<(sessionId: string, content: string) => Promise<void>>('sessions:setNotes'),
  watchSessionFiles: call<(sessionId: string) => Promise<void>>('sessions:watchFiles'),
  unwatchSessionFiles: call<() => Promise<void>>('sessions:unwatchFiles'),
  onSessionFilesChanged: push<[sessionId: string]>('sessions:filesChanged'),
  searchSessionContent:
    call<(workspaceId: string, query: string, searchId?: string) => Promise<SessionSearchResult[]>>(
      'sessions:searchContent',
    ),
  exportSession: call<(sessionId: string) => Promise<SessionBundle>>('sessions:export'),
  importSession:
    call<
      (
        workspaceId: string,
        bundle: SessionBundle,
        mode: 'move' | 'fork',
      ) => Promise<{ sessionId: string; warnings?: string[] }>
    >('sessions:import'),
  exportRemoteSessionTransfer: call<(sessionId: string) => Promise<RemoteSessionTransferPayload>>(
    'sessions:exportRemoteTransfer',
  ),
  importRemoteSessionTransfer: call<
    (workspaceId: string, payload: RemoteSessionTransferPayload) => Promise<{ sessionId: string }>
  >('sessions:importRemoteTransfer'),
  getTaskOutput: call<(taskId: string) => Promise<string | null>>('tasks:getOutput'),
}
