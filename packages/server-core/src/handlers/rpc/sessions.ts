import { RPC_CHANNELS } from '@lumet/shared/protocol/channel-names'
import type { HandlerFn, RequestContext, RpcServer } from '@lumet/shared/protocol/rpc-contracts'
import type { SessionCommand } from '@lumet/shared/protocol/session-commands'
import type { StoredAttachment } from '@lumet/shared/sessions/message-types'
import type { SessionBundle } from '@lumet/shared/sessions/session-bundle'
import type { FileAttachment } from '@lumet/shared/utils/file-attachments'
import { perf } from '@lumet/shared/utils/performance-tracing'
import type {
  CreateSessionOptions,
  CredentialResponse,
  MessageRange,
  PermissionResponseOptions,
  SendMessageOptions,
} from '@lumet/shared/protocol/session-requests'
import type { RemoteSessionTransferPayload } from '../../sessions/session-operations'
import { getCallerWorkspaceId } from '../caller-workspace'
import type { HandlerDeps } from '../handler-deps'
import { registerHandlers } from '../register-handlers'
import { runSessionCommand } from './session-commands'
import { searchSessionContent } from './session-content-search'
import { readSessionNotes, scanSessionDirectory, writeSessionNotes } from './session-folder'
import { cleanupSessionFileWatchForClient, watchSessionFolder } from './session-folder-watch'
import { waitForSessionListExternalRefresh } from './session-list-refresh'
import { setTransferableHandler } from './transfer'

const { sessions: CHANNELS, tasks: TASK_CHANNELS } = RPC_CHANNELS

export const HANDLED_CHANNELS = [
  CHANNELS.GET,
  CHANNELS.GET_FOR_WORKSPACE,
  CHANNELS.GET_UNREAD_SUMMARY,
  CHANNELS.MARK_ALL_READ,
  CHANNELS.CREATE,
  CHANNELS.DELETE,
  CHANNELS.GET_MESSAGES,
  CHANNELS.SEND_MESSAGE,
  CHANNELS.CANCEL,
  CHANNELS.KILL_SHELL,
  TASK_CHANNELS.GET_OUTPUT,
  CHANNELS.RESPOND_TO_PERMISSION,
  CHANNELS.RESPOND_TO_CREDENTIAL,
  CHANNELS.COMMAND,
  CHANNELS.GET_PENDING_PLAN_EXECUTION,
  CHANNELS.GET_PERMISSION_MODE_STATE,
  CHANNELS.SEARCH_CONTENT,
  CHANNELS.GET_FILES,
  CHANNELS.GET_NOTES,
  CHANNELS.SET_NOTES,
  CHANNELS.WATCH_FILES,
  CHANNELS.UNWATCH_FILES,
  CHANNELS.EXPORT,
  CHANNELS.IMPORT,
  CHANNELS.EXPORT_REMOTE_TRANSFER,
  CHANNELS.IMPORT_REMOTE_TRANSFER,
] as const

/** Every client's door to the session manager. */
export function registerSessionsHandlers(server: RpcServer, deps: HandlerDeps): void {
  const { sessionManager: sessions, platform } = deps
  const { logger } = platform

  /** A list is answered even when the sessions could not all be loaded. */
  const settleInit = async (request: string): Promise<void> => {
    try {
      await sessions.waitForInit()
    } catch (error) {
      logger.error(`${request} continuing after initialization failure:`, error)
    }
  }

  const refreshList = (workspaceId: string | undefined): Promise<void> =>
    waitForSessionListExternalRefresh(sessions.refreshExternalSessions(workspaceId), {
      log: logger,
      workspaceId,
    })

  const requireWorkspace = (ctx: RequestContext): string => {
    const workspaceId = getCallerWorkspaceId(ctx, deps)
    if (!workspaceId) throw new Error('No workspace context')
    return workspaceId
  }

  const importSession: HandlerFn = async (
    _ctx,
    workspaceId: unknown,
    bundle: SessionBundle,
    mode: unknown,
  ) => {
    await sessions.waitForInit()
    requireTarget(workspaceId)
    if (mode !== 'move' && mode !== 'fork') throw new Error(`Invalid dispatch mode: ${String(mode)}`)
    const { sessionId, warnings } = await sessions.importSession(workspaceId, bundle, mode)
    return warnings?.length ? { sessionId, warnings } : { sessionId }
  }

  registerHandlers(server, HANDLED_CHANNELS, {
    [CHANNELS.GET]: async (ctx) => {
      const end = perf.start('rpc.getSessions')
      await settleInit('GET_SESSIONS')
      const workspaceId = getCallerWorkspaceId(ctx, deps)
      await refreshList(workspaceId)
      const list = sessions.getSessions(workspaceId)
      end()
      return list
    },
    [CHANNELS.GET_FOR_WORKSPACE]: async (
      _ctx,
      workspaceId: string,
      options?: { refreshExternal?: boolean },
    ) => {
      const end = perf.start('rpc.getSessionsForWorkspace', { workspaceId })
      await settleInit('GET_SESSIONS_FOR_WORKSPACE')
      if (options?.refreshExternal !== false) await refreshList(workspaceId)
      const list = sessions.getSessions(workspaceId)
      end()
      return list
    },
    [CHANNELS.GET_UNREAD_SUMMARY]: async () => {
      await settleInit('GET_UNREAD_SUMMARY')
      return sessions.getUnreadSummary()
    },
    [CHANNELS.MARK_ALL_READ]: (_ctx, workspaceId: string) => sessions.markAllSessionsRead(workspaceId),

    [CHANNELS.CREATE]: (_ctx, workspaceId: string, options?: CreateSessionOptions) =>
      perf.measure('rpc.createSession', () => sessions.createSession(workspaceId, options ?? undefined), {
        workspaceId,
      }),
    [CHANNELS.DELETE]: (_ctx, sessionId: string) => sessions.deleteSession(sessionId),
    [CHANNELS.GET_MESSAGES]: async ({ clientId }, sessionId: string, range?: MessageRange) => {
      const session = await perf.measure('rpc.getSessionMessages', () =>
        sessions.getSession(sessionId, range ?? undefined),
      )
      if (range?.before === undefined) sessions.pushOpenPermissionRequests(sessionId, clientId)
      return session
    },

    // A turn outlives its request; what goes wrong before it runs reaches the caller as events.
    [CHANNELS.SEND_MESSAGE]: (
      { clientId, workspaceId },
      sessionId: string,
      message: string,
      attachments?: FileAttachment[],
      storedAttachments?: StoredAttachment[],
      options?: SendMessageOptions,
    ) => {
      const send = async (): Promise<void> =>
        sessions.sendMessage(
          sessionId,
          message,
          attachments ?? undefined,
          storedAttachments ?? undefined,
          options ?? undefined,
          undefined,
          clientId,
        )
      send().catch((failure: unknown) => {
        logger.error('Error in sendMessage:', failure)
        const error = failure instanceof Error ? failure.message : 'Unknown error'
        const target = { to: 'client', clientId } as const
        const origin = { sessionId, workspaceId: workspaceId ?? undefined }
        server.push(CHANNELS.EVENT, target, { type: 'error', error, ...origin })
        server.push(CHANNELS.EVENT, target, { type: 'complete', ...origin })
      })
      return { started: true }
    },
    [CHANNELS.CANCEL]: (_ctx, sessionId: string, silent?: boolean) =>
      sessions.cancelProcessing(sessionId, silent ?? undefined),
    [CHANNELS.KILL_SHELL]: (_ctx, sessionId: string, shellId: string) =>
      sessions.killShell(sessionId, shellId),
    [TASK_CHANNELS.GET_OUTPUT]: async (_ctx, taskId: string) => {
      try {
        return await sessions.getTaskOutput(taskId)
      } catch (error) {
        logger.error('Failed to get task output:', error)
        throw error
      }
    },

    [CHANNELS.RESPOND_TO_PERMISSION]: (
      _ctx,
      sessionId: string,
      requestId: string,
      allowed: boolean,
      alwaysAllow: boolean,
      options?: PermissionResponseOptions,
    ) => sessions.respondToPermission(sessionId, requestId, allowed, alwaysAllow, options ?? undefined),
    [CHANNELS.RESPOND_TO_CREDENTIAL]: (
      _ctx,
      sessionId: string,
      requestId: string,
      response: CredentialResponse,
    ) => sessions.respondToCredential(sessionId, requestId, response),
    [CHANNELS.COMMAND]: (_ctx, sessionId: string, command?: SessionCommand) =>
      runSessionCommand(deps, sessionId, command),
    [CHANNELS.GET_PENDING_PLAN_EXECUTION]: (_ctx, sessionId: string) =>
      sessions.getPendingPlanExecution(sessionId),
    [CHANNELS.GET_PERMISSION_MODE_STATE]: (_ctx, sessionId: string) =>
      sessions.getSessionPermissionModeState(sessionId),

    [CHANNELS.SEARCH_CONTENT]: (_ctx, workspaceId: string, query: string, searchId?: string) =>
      searchSessionContent(deps, workspaceId, query, searchId ?? undefined),

    [CHANNELS.GET_FILES]: async (_ctx, sessionId: string) => {
      const folder = sessions.getSessionPath(sessionId)
      if (!folder) return []
      try {
        return await scanSessionDirectory(folder)
      } catch (error) {
        logger.error('Failed to get session files:', error)
        return []
      }
    },
    [CHANNELS.GET_NOTES]: (_ctx, sessionId: string) => {
      const folder = sessions.getSessionPath(sessionId)
      return folder ? readSessionNotes(folder) : ''
    },
    [CHANNELS.SET_NOTES]: (_ctx, sessionId: string, content: string) => {
      const folder = sessions.getSessionPath(sessionId)
      if (!folder) throw new Error(`Session not found: ${sessionId}`)
      try {
        writeSessionNotes(folder, content)
      } catch (error) {
        logger.error('Failed to save session notes:', error)
        throw error
      }
    },
    [CHANNELS.WATCH_FILES]: ({ clientId }, sessionId: string) => {
      const folder = sessions.getSessionPath(sessionId)
      if (!folder) return cleanupSessionFileWatchForClient(clientId)
      watchSessionFolder(clientId, folder, {
        change: () => server.push(CHANNELS.FILES_CHANGED, { to: 'client', clientId }, sessionId),
        error: (error) => logger.error('Session file watcher failed:', error),
      })
    },
    [CHANNELS.UNWATCH_FILES]: ({ clientId }) => cleanupSessionFileWatchForClient(clientId),

    [CHANNELS.EXPORT]: async (ctx, sessionId: string) => {
      await sessions.waitForInit()
      const bundle = await sessions.exportSession(sessionId, requireWorkspace(ctx))
      if (!bundle) throw new Error(`Failed to export session ${sessionId}`)
      return bundle
    },
    [CHANNELS.IMPORT]: importSession,
    [CHANNELS.EXPORT_REMOTE_TRANSFER]: async (ctx, sessionId: string) => {
      await sessions.waitForInit()
      const payload = await sessions.exportRemoteSessionTransfer(sessionId, requireWorkspace(ctx))
      if (!payload) throw new Error(`Failed to export remote transfer for session ${sessionId}`)
      return payload
    },
    [CHANNELS.IMPORT_REMOTE_TRANSFER]: async (
      _ctx,
      workspaceId: unknown,
      payload: RemoteSessionTransferPayload,
    ) => {
      await sessions.waitForInit()
      requireTarget(workspaceId)
      return sessions.importRemoteSessionTransfer(workspaceId, payload)
    },
  })
  setTransferableHandler(CHANNELS.IMPORT, importSession)
}

function requireTarget(workspaceId: unknown): asserts workspaceId is string {
  if (typeof workspaceId !== 'string' || !workspaceId) throw new Error('targetWorkspaceId is required')
}
