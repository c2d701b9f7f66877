import type { MessagingSessions } from '@lumet/messaging-gateway/messaging-sessions'
import { ensureAttachmentsDir } from '@lumet/shared/sessions/session-folders'
import type { FileAttachment } from '@lumet/shared/utils/file-attachments'
import type { PlatformServices } from '../runtime/platform-services'
import { storeAttachment } from '../services/attachments/store-attachment'
import { getPermissionRequests } from '../sessions/requests/permission-answers'
import type { SessionContext } from '../sessions/session-context'

/** The sessions as chats on messaging platforms reach them. */
export function createChatSessions(context: SessionContext, platform: PlatformServices): MessagingSessions {
  const { sessions, operations, pendingPermissions } = context

  const keepFiles = (sessionId: string, files: FileAttachment[]) => {
    const managed = sessions.get(sessionId)
    if (!managed) throw new Error(`Session ${sessionId} not found`)
    const folder = ensureAttachmentsDir(managed.workspace.rootPath, managed.id)
    return Promise.all(files.map((file) => storeAttachment(folder, file, platform)))
  }

  return {
    async listSessions(workspaceId) {
      // No window may have asked the engine yet, which alone knows the names of most.
      await operations.refreshExternalSessions(workspaceId, { isFirst: true })
      return operations.getSessions(workspaceId)
    },
    findSession(workspaceId, sessionId) {
      const managed = sessions.get(sessionId)
      return managed?.workspace.id === workspaceId ? managed : undefined
    },
    createSession: (workspaceId, name) => operations.createSession(workspaceId, { name }),
    async deliverMessage(sessionId, text, files, optimisticMessageId, writtenAt) {
      // The downloaded files go at once; the session's own copies outlive a restart and are shown in the app.
      const stored = files && (await keepFiles(sessionId, files))
      const options = { optimisticMessageId, ...(writtenAt && { writtenAt }) }
      await operations.deliverMessage(sessionId, text, { storedAttachments: stored, options })
    },
    cancelProcessing: (sessionId) => operations.cancelProcessing(sessionId),
    listOpenRequests: (sessionId) =>
      getPermissionRequests(pendingPermissions, sessions.get(sessionId)?.id ?? '').map(
        ({ request }) => request,
      ),
    answerPermission(sessionId, requestId, isAllowed) {
      const pending = pendingPermissions.get(requestId)
      const type = pending?.request.type
      // Forged buttons too end here: these two take more than a yes.
      if (!type || type === 'ask_user_question' || type === 'admin_approval') return false
      const managed = sessions.get(sessionId)
      if (pending.sessionId !== managed?.id) return false
      // Whoever leaves Plan mode from a chat does so for this session, not for the whole app.
      if (isAllowed && pending.request.toolName === 'ExitPlanMode')
        managed.ownPermissionMode ??= managed.permissionMode
      return operations.respondToPermission(sessionId, requestId, isAllowed, false)
    },
    isPlanning: (sessionId) => sessions.get(sessionId)?.permissionMode === 'safe',
    isPlanOpen: (sessionId, planId) => operations.isPlanOpen(sessionId, planId),
    acceptPlan: (sessionId) => operations.acceptPlan(sessionId),
    setPendingPlanExecution: (sessionId, planPath, planId) =>
      operations.setPendingPlanExecution(sessionId, planPath, undefined, undefined, planId),
    markPendingPlanExecutionDispatched: (sessionId) =>
      operations.markPendingPlanExecutionDispatched(sessionId),
    clearPendingPlanExecution: (sessionId) => operations.clearPendingPlanExecution(sessionId),
  }
}
