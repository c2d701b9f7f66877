import { PrivilegedExecutionBroker } from '../services/privileged-execution-broker'
import { getOrCreateDadud } from './agent-creation'
import { completeAuthRequest, respondToCredential } from './auth-requests'
import { getTaskOutput, killShell } from './background-work'
import * as engineCommands from './engine-commands'
import * as engineSettings from './engine-settings'
import { pushOpenPermissionRequests, respondToPermission } from './permission-answers'
import {
  applyGlobalPermissionMode,
  getSessionPermissionModeState,
  setGlobalPermissionMode,
  setSessionPermissionMode,
} from './permission-mode'
import * as plans from './plan-approval'
import * as readState from './read-state'
import * as metadata from './session-metadata'
import * as settings from './session-settings'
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
    engineMirror: {
      agents: new Map(),
      syncedAt: new Map(),
      running: new Map(),
      unreachable: new Set(),
      pendingDeletes: new Set(),
    },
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

  respondToPermission = this.forward(respondToPermission)
  respondToCredential = this.forward(respondToCredential)
  pushOpenPermissionRequests = this.forward(pushOpenPermissionRequests)
  completeAuthRequest = this.forward(completeAuthRequest)
  killShell = this.forward(killShell)
  getTaskOutput = this.forward(getTaskOutput)

  applyGlobalPermissionMode = this.forward(applyGlobalPermissionMode)
  setGlobalPermissionMode = this.forward(setGlobalPermissionMode)
  setSessionPermissionMode = this.forward(setSessionPermissionMode)
  getSessionPermissionModeState = this.forward(getSessionPermissionModeState)

  flagSession = this.forward(metadata.flagSession)
  unflagSession = this.forward(metadata.unflagSession)
  archiveSession = this.forward(metadata.archiveSession)
  unarchiveSession = this.forward(metadata.unarchiveSession)
  renameSession = this.forward(metadata.renameSession)
  setSessionStatus = this.forward(metadata.setSessionStatus)
  setSessionLabels = this.forward(metadata.setSessionLabels)
  markSessionRead = this.forward(readState.markSessionRead)
  markSessionUnread = this.forward(readState.markSessionUnread)
  markAllSessionsRead = this.forward(readState.markAllSessionsRead)
  setActiveViewingSession = this.forward(readState.setActiveViewingSession)
  clearActiveViewingSession = this.forward(readState.clearActiveViewingSession)
  setSessionConnection = this.forward(settings.setSessionConnection)
  setSessionSources = this.forward(settings.setSessionSources)
  setSessionThinkingLevel = this.forward(settings.setSessionThinkingLevel)
  updateWorkingDirectory = this.forward(settings.updateWorkingDirectory)

  getPendingPlanExecution = this.forward(plans.getPendingPlanExecution)
  setPendingPlanExecution = this.forward(plans.setPendingPlanExecution)
  markPendingPlanExecutionDispatched = this.forward(plans.markPendingPlanExecutionDispatched)
  markCompactionComplete = this.forward(plans.markCompactionComplete)
  clearPendingPlanExecution = this.forward(plans.clearPendingPlanExecution)
  acceptPlan = this.forward(plans.acceptPlan)

  getSessionPermissionSettings = this.forward(engineSettings.getSessionPermissionSettings)
  setSessionPermissionRules = this.forward(engineSettings.setSessionPermissionRules)
  getSessionOrvanCoreSettings = this.forward(engineSettings.getSessionOrvanCoreSettings)
  setSessionOrvanCoreSetting = this.forward(engineSettings.setSessionOrvanCoreSetting)
  setSessionOrvanMcpServer = this.forward(engineSettings.setSessionOrvanMcpServer)
  removeSessionOrvanMcpServer = this.forward(engineSettings.removeSessionOrvanMcpServer)
  setSessionOrvanHook = this.forward(engineSettings.setSessionOrvanHook)
  removeSessionOrvanHook = this.forward(engineSettings.removeSessionOrvanHook)
  setSessionOrvanExtensionSetting = this.forward(engineSettings.setSessionOrvanExtensionSetting)
  listSessionOrvanProviders = this.forward(engineSettings.listSessionOrvanProviders)
  connectSessionOrvanProvider = this.forward(engineSettings.connectSessionOrvanProvider)
  refreshAvailableCommands = this.forward(engineCommands.refreshAvailableCommands)
  installOrvanSkill = this.forward(engineCommands.installOrvanSkill)
  deleteOrvanSkill = this.forward(engineCommands.deleteOrvanSkill)
  setOrvanSkillEnabled = this.forward(engineCommands.setOrvanSkillEnabled)

  refreshTitle = this.forward(refreshTitle)
  updateSessionModel = this.forward(updateSessionModel)
  // message-edits: updateMessageContent, and the annotations
  // session-sharing: shareToViewer, updateShare, revokeShare

  private forward<Args extends unknown[], Result>(room: Room<Args, Result>) {
    return (...args: Args): Result => room(this.context, ...args)
  }
}
