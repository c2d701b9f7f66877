/*
 * Answers the clients' session requests by handing them to the session manager, mostly with null
 * arguments turned into undefined, which stands for "not given" there. Requests that read a list
 * first let loading settle and then refresh the sessions from outside, so the list is read last.
 * Exports and imports wait for loading too, but fail if it fails. What others must hear goes out
 * through server.push, to one client, to a workspace or to all, while the caller gets the return
 * value. An import can arrive in two ways, and both run the same function.
 */
import { waitAtMost } from '@lumet/core/time-limit'
import { SESSIONS } from '@lumet/shared/protocol/contracts/sessions'
import type { RequestContext, RpcServer } from '@lumet/shared/protocol/rpc-contracts'
import type { Session } from '@lumet/shared/sessions/session-projection'
import type { SessionBundle } from '@lumet/shared/sessions/session-types'
import { perf } from '@lumet/shared/utils/performance-tracing'
import { MessageNotTaken } from '../../sessions/turns/turn-runner'
import { getCallerWorkspaceId } from '../caller-workspace'
import { tellFailedTurn } from '../failed-turn'
import type { HandlerDeps } from '../handler-deps'
import { makeOnce } from '../../transport/make-once'
import { registerHandlers } from '../register-handlers'
import { runSessionCommand } from './session-commands'
import { searchSessionContent } from './session-content-search'
import { readSessionNotes, scanSessionDirectory, writeSessionNotes } from './session-folder'
import { cleanupSessionFileWatchForClient, watchSessionFolder } from './session-folder-watch'
import { waitForSessionListExternalRefresh } from './session-list-refresh'
import { setTransferableHandler } from './transfer'
import { findWritersTimeZone } from './writers-time-zone'

/** Shorter than senders wait for an answer. */
const LONGEST_ACCEPTANCE_MS = 10_000

/** Every client's door to the session manager. */
export function registerSessionsHandlers(server: RpcServer, deps: HandlerDeps): void {
  const { sessionManager: sessions, platform } = deps
  const { logger } = platform

  /** A list is answered even when the sessions could not all be loaded. */
  const settleInit = async (request: string): Promise<void> => {
    // The failure ends here, so a list request goes on with whatever was loaded. Exports and
    // imports call waitForInit themselves instead, and a failure there rejects the request.
    try {
      await sessions.waitForInit()
    } catch (error) {
      logger.error(`${request} continuing after initialization failure:`, error)
    }
  }

  // The refresh has already begun when the wait starts, because its promise is made as the
  // argument. Callers await this before they read the list, or the list would lack what the
  // refresh brings.
  const refreshList = (workspaceId: string | undefined, options?: { isFirst: boolean }): Promise<void> =>
    waitForSessionListExternalRefresh(sessions.refreshExternalSessions(workspaceId, options), {
      log: logger,
      workspaceId,
    })

  // For requests that make no sense without a workspace: a missing or empty id throws. getSessions
  // doesn't use it, as it passes an undefined id on to the manager.
  const requireWorkspace = (ctx: RequestContext): string => {
    const workspaceId = getCallerWorkspaceId(ctx, deps)
    if (!workspaceId) throw new Error('No workspace context')
    return workspaceId
  }

  /** They hear of an empty chat with its first message, but a branch holds a conversation from its start. */
  const tellOthersOfBranch = ({ id, workspaceId }: Session, exclude: string): void => {
    const created = { type: 'session_created', sessionId: id, workspaceId } as const
    // Two pushes for two audiences: the workspace's clients learn which session is new, while all
    // clients learn only in which workspace something changed. Both leave out the creator, who
    // gets the session as the answer.
    server.push(SESSIONS.onSessionEvent, { to: 'workspace', workspaceId, exclude }, created)
    server.push(SESSIONS.onSessionsChangedElsewhere, { to: 'all', exclude }, workspaceId)
  }

  // The workspace id and the mode are typed unknown because they come from outside, so both are
  // checked at run time before the manager sees them. With the mode 'copy', for example, the call
  // ends in "Invalid dispatch mode: copy" and nothing is imported.
  const importSession = async (
    _ctx: RequestContext,
    workspaceId: unknown,
    bundle: SessionBundle,
    mode: unknown,
  ) => {
    await sessions.waitForInit()
    requireTarget(workspaceId)
    if (mode !== 'move' && mode !== 'fork') throw new Error(`Invalid dispatch mode: ${String(mode)}`)
    const { sessionId, warnings } = await sessions.importSession(workspaceId, bundle, mode)
    // An empty list of warnings is left out like a missing one, so a caller that finds the key has
    // at least one warning to show.
    return warnings?.length ? { sessionId, warnings } : { sessionId }
  }

  registerHandlers(server, SESSIONS, {
    getSessions: async (ctx) => {
      const end = perf.start('rpc.getSessions')
      await settleInit('GET_SESSIONS')
      const workspaceId = getCallerWorkspaceId(ctx, deps)
      await refreshList(workspaceId)
      const list = sessions.getSessions(workspaceId)
      end()
      return list
    },
    // isFirst is true only if refreshExternal is exactly false. Without options the comparison is
    // undefined === false, which gives false, so this is an ordinary refresh.
    getSessionsForWorkspace: async (_ctx, workspaceId, options) => {
      const end = perf.start('rpc.getSessionsForWorkspace', { workspaceId })
      await settleInit('GET_SESSIONS_FOR_WORKSPACE')
      // The names of most sessions are known to the engine only: without them there is nothing to list.
      await refreshList(workspaceId, { isFirst: options?.refreshExternal === false })
      const list = sessions.getSessions(workspaceId)
      end()
      return list
    },
    // Waits for loading like the lists do, but asks for no refresh from outside.
    getUnreadSummary: async () => {
      await settleInit('GET_UNREAD_SUMMARY')
      return sessions.getUnreadSummary()
    },
    markAllSessionsRead: (_ctx, workspaceId) => sessions.markAllSessionsRead(workspaceId),

    createSession: makeOnce(
      async ({ clientId }, workspaceId, options) => {
        const create = () => sessions.createSession(workspaceId, options ?? undefined)
        const session = await perf.measure('rpc.createSession', create, { workspaceId })
        // Reached only once the session exists, so nobody is told of a branch whose creation
        // failed.
        if (options?.branchFromSessionId) tellOthersOfBranch(session, clientId)
        // The id returned here is what the check below looks up. That check holds only while the
        // session is found and has no messages: for a missing one it compares undefined with 0 and
        // gives false.
        return session
      },
      async ({ id }) => (await sessions.getSession(id))?.messages.length === 0,
    ),
    deleteSession: (_ctx, sessionId) => sessions.deleteSession(sessionId),
    getSessionMessages: async ({ clientId }, sessionId, range) => {
      sessions.pushNewId(sessionId, clientId)
      const session = await perf.measure('rpc.getSessionMessages', () =>
        sessions.getSession(sessionId, range ?? undefined),
      )
      // Sent after the session was read, so a failed read pushes nothing. Paging back sets
      // range.before and doesn't send the open requests again; no range, or one without before,
      // does.
      if (range?.before === undefined) sessions.pushOpenPermissionRequests(sessionId, clientId)
      return session
    },

    sendMessage: async (ctx, sessionId, message, attachments, storedAttachments, options) => {
      // It would be stored, and break whatever reads the session.
      if (typeof message !== 'string') throw new Error('The message is no text')
      // What the sender named is only an input to this search. The result is spread last into the
      // options below and so replaces options.timeZone.
      const timeZone = findWritersTimeZone(deps, ctx, options?.timeZone)
      // Shared by the catch below and the end of the wait: it tells whether the request can still
      // carry a failure back to the sender.
      let isAnswered = false
      const stored = sessions
        .deliverMessage(sessionId, message, {
          attachments: attachments ?? undefined,
          storedAttachments: storedAttachments ?? undefined,
          options: { ...options, timeZone },
          eventClientId: ctx.clientId,
        })
        .catch((failure: unknown) => {
          logger.error('Error in sendMessage:', failure)
          // A message not taken after 2 seconds rejects the request, so the sender knows to keep
          // it. After 12 seconds the request was already answered at 10, and a rethrown error
          // would reach nobody, so it is told as a failed turn. Other failures go that way at any
          // time, and the request still answers that it started.
          if (failure instanceof MessageNotTaken && !isAnswered) throw failure
          tellFailedTurn(server, ctx, sessionId, failure)
        })
      // From the answer on, the sender takes the message for safe. One that waits for a slow engine is answered before.
      await waitAtMost(stored, LONGEST_ACCEPTANCE_MS)
      isAnswered = true
      return { started: true }
    },
    cancelProcessing: (ctx, sessionId, silent, waited, seenMessageIds) =>
      sessions.cancelProcessing(
        sessionId,
        silent ?? undefined,
        ctx.clientId,
        waited ?? undefined,
        seenMessageIds ?? undefined,
      ),
    killShell: (_ctx, sessionId, shellId) => sessions.killShell(sessionId, shellId),
    getTaskOutput: async (_ctx, taskId) => {
      try {
        return await sessions.getTaskOutput(taskId)
      } catch (error) {
        // Logged on this side and thrown again, so the caller learns of it as well.
        logger.error('Failed to get task output:', error)
        throw error
      }
    },

    respondToPermission: (_ctx, sessionId, requestId, allowed, alwaysAllow, options) =>
      sessions.respondToPermission(sessionId, requestId, allowed, alwaysAllow, options ?? undefined),
    respondToCredential: (_ctx, sessionId, requestId, response) =>
      sessions.respondToCredential(sessionId, requestId, response),
    sessionCommand: (ctx, sessionId, command) => runSessionCommand(deps, ctx, sessionId, command),
    getPendingPlanExecution: (_ctx, sessionId) => sessions.getPendingPlanExecution(sessionId),
    getSessionPermissionModeState: (_ctx, sessionId) => sessions.getSessionPermissionModeState(sessionId),

    searchSessionContent: (ctx, workspaceId, query, searchId) =>
      searchSessionContent(deps, workspaceId, query, searchId ?? undefined, ctx.clientId),

    getSessionFiles: async (_ctx, sessionId) => {
      const folder = sessions.getSessionPath(sessionId)
      // An unknown session and a folder that can't be read look the same to the caller: no files.
      // Only the second is logged.
      if (!folder) return []
      try {
        return await scanSessionDirectory(folder)
      } catch (error) {
        logger.error('Failed to get session files:', error)
        return []
      }
    },
    getSessionNotes: (_ctx, sessionId) => {
      const folder = sessions.getSessionPath(sessionId)
      return folder ? readSessionNotes(folder) : ''
    },
    setSessionNotes: (_ctx, sessionId, content) => {
      const folder = sessions.getSessionPath(sessionId)
      // Reading the notes of an unknown session gives empty text, but writing them must fail, or
      // the user's text would be lost without a word.
      if (!folder) throw new Error(`Session not found: ${sessionId}`)
      try {
        writeSessionNotes(folder, content)
      } catch (error) {
        logger.error('Failed to save session notes:', error)
        throw error
      }
    },
    watchSessionFiles: ({ clientId }, sessionId) => {
      const folder = sessions.getSessionPath(sessionId)
      // Without a folder there is nothing new to watch, yet the client's former watch has to end,
      // or it would go on hearing of a session it has left.
      if (!folder) return cleanupSessionFileWatchForClient(clientId)
      watchSessionFolder(clientId, folder, {
        change: () => server.push(SESSIONS.onSessionFilesChanged, { to: 'client', clientId }, sessionId),
        error: (error) => logger.error('Session file watcher failed:', error),
      })
    },
    unwatchSessionFiles: ({ clientId }) => cleanupSessionFileWatchForClient(clientId),

    exportSession: async (ctx, sessionId) => {
      await sessions.waitForInit()
      // The workspace comes from the caller's context and not from an argument, and a caller
      // without one is refused before the export begins.
      const bundle = await sessions.exportSession(sessionId, requireWorkspace(ctx))
      if (!bundle) throw new Error(`Failed to export session ${sessionId}`)
      return bundle
    },
    importSession: importSession,
    exportRemoteSessionTransfer: async (ctx, sessionId) => {
      await sessions.waitForInit()
      const payload = await sessions.exportRemoteSessionTransfer(sessionId, requireWorkspace(ctx))
      if (!payload) throw new Error(`Failed to export remote transfer for session ${sessionId}`)
      return payload
    },
    importRemoteSessionTransfer: async (_ctx, workspaceId: unknown, payload) => {
      await sessions.waitForInit()
      requireTarget(workspaceId)
      return sessions.importRemoteSessionTransfer(workspaceId, payload)
    },
  })
  // Registered a second time under the same channel name, so a bundle that comes by transfer meets
  // the same checks as one sent in a plain request.
  setTransferableHandler(SESSIONS.importSession.channel, importSession)
}

/**
 * Throws for anything but a text with content. After the call the compiler takes the value for a
 * string, which lets callers pass an unknown on without a cast. It doesn't look up whether such a
 * workspace exists.
 */
function requireTarget(workspaceId: unknown): asserts workspaceId is string {
  if (typeof workspaceId !== 'string' || !workspaceId) throw new Error('targetWorkspaceId is required')
}
