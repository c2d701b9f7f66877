import { PrivilegedExecutionBroker } from '../services/privileged-execution-broker'
import { getOrCreateDadud } from './agent-creation'
import { sendEvent } from './event-push'
import { sessionLog, sessionRuntimeHooks } from './host-hooks'
import { InitGate } from './init-gate'
import { ensureMessagesLoaded, getSession } from './message-loading'
import type { SessionContext } from './session-context'
import { SessionMap } from './session-map'
import type { SessionOperations } from './session-operations'
import { flushAllSessions, flushSession, persistSession } from './session-persistence'
import { updateSessionModel } from './session-models'
import { refreshTitle } from './session-titles'
import { cancelProcessing } from './turn-cancel'
import { onProcessingStopped } from './turn-end'
import { processNextQueuedMessage, sendMessage } from './turn-runner'

type Room<Args extends unknown[], Result> = (context: SessionContext, ...args: Args) => Result

/**
 * One per server: owns what its sessions share, and answers every operation by the function of the same name in a
 * room beside this file. Start reading at `turn-runner`.
 */
export class SessionManager {
  readonly context: SessionContext = {
    sessions: new SessionMap(),
    initGate: new InitGate(),
    configWatchers: new Map(),
    automationSystems: new Map(),
    browserPanes: null,
    sourceRuntime: null,
    connectionModels: null,
    globalPermissionMode: 'ask',
    approvalModeWrites: Promise.resolve(),
    eventSink: null,
    originClients: new Map(),
    viewedSessions: new Map(),
    pendingDeltas: new Map(),
    deltaFlushTimers: new Map(),
    pendingPermissions: new Map(),
    privilegedBroker: new PrivilegedExecutionBroker(sessionLog),
    adminApprovals: new Map(),
    taskSessions: new Map(),
    engineMirror: { agents: new Map(), syncedAt: new Map(), running: new Map(), unreachable: new Set(), pendingDeletes: new Set() },
    hooks: sessionRuntimeHooks,
    log: sessionLog,
    sendEvent: (event, workspaceId) => sendEvent(this.context, event, workspaceId),
    persist: (managed) => persistSession(this.context, managed),
    // The rooms that are still to come add their forwards below.
    operations: this as unknown as SessionOperations,
  }

  // One line an operation, in the order of `SessionOperations`:
  //   sendMessage = this.forward(sendMessage)

  // session-startup: initialize, waitForInit, setEventSink
  flushSession = this.forward(flushSession)
  flushAllSessions = this.forward(flushAllSessions)
  // host-hooks: cleanup, refreshBadge
  // config-reactions: setupConfigWatcher, notifyConfigFileChange
  // workspace-extras: getWorkspaces

  // session-creation: createSession
  // session-metadata: deleteSession
  getSession = this.forward(getSession)
  ensureMessagesLoaded = this.forward(ensureMessagesLoaded)
  // managed-session: getSessions, getSessionPath
  // engine-session-mirror: refreshExternalSessions

  sendMessage = this.forward(sendMessage)
  processNextQueuedMessage = this.forward(processNextQueuedMessage)
  cancelProcessing = this.forward(cancelProcessing)
  onProcessingStopped = this.forward(onProcessingStopped)
  getOrCreateDadud = this.forward(getOrCreateDadud)

  // permission-answers: respondToPermission, killShell, getTaskOutput
  // auth-requests: respondToCredential
  // permission-mode: setGlobalPermissionMode, setSessionPermissionMode, getSessionPermissionModeState

  // session-metadata: flagSession, unflagSession, archiveSession, unarchiveSession, renameSession, setSessionStatus,
  //   markSessionRead, markSessionUnread, markAllSessionsRead, getUnreadSummary, setActiveViewingSession,
  //   clearActiveViewingSession, setSessionLabels, setSessionThinkingLevel, updateWorkingDirectory, and the pending plan
  // session-sources: setSessionConnection, setSessionSources

  refreshTitle = this.forward(refreshTitle)
  updateSessionModel = this.forward(updateSessionModel)
  // message-edits: updateMessageContent, and the annotations
  // session-sharing: shareToViewer, updateShare, revokeShare

  private forward<Args extends unknown[], Result>(room: Room<Args, Result>) {
    return (...args: Args): Result => room(this.context, ...args)
  }
}
