/*
 * Binds the functions of many modules to one context, so that callers hold a single object and
 * needn't pass the state along. Construction builds the context first and then the operations,
 * most of them made by `forward`. A call puts the context in front of the caller's arguments and
 * gives back what the function returns. The context refers back to the manager as `operations`,
 * and that is how a function reaches another that it can't import. Apart from the context, the
 * class holds no state of its own.
 */
import { findCompatibleLlmConnection } from '@lumet/shared/config/connections/compatible-connection'
import { getWorkspaces } from '@lumet/shared/config/workspaces/workspace-registry'
import type { EventSink } from '@lumet/shared/protocol/rpc-contracts'
import { getOrCreateDadud } from './agents/session-agent'
import * as engineCommands from './agents/engine-commands'
import * as engineSettings from './agents/engine-settings'
import { reinitializeAuth } from './agents/connection-models'
import { updateSessionModel } from './agents/session-models'
import { reloadSourcesForWorkspace } from './agents/session-sources'
import {
  adoptDataSource,
  applyTavrelSessionContext,
  applyWorkspaceTavrelContext,
  getSessionDataSource,
  setSessionDataSource,
  tellOfMovedData,
} from './agents/warehouse-context'
import { setWorkspaceExtraMcpServers, setWorkspaceExtraSystemPrompt } from './agents/workspace-agent-extras'
import { getWorkspaceAutomationSummary } from './automations/automation-summary'
import { executePromptAutomation } from './automations/prompt-automations'
import { beginStop, cleanup } from './clean-up'
import { noteLabelsOfUser, notifyConfigFileChange, setupConfigWatcher } from './config-reactions'
import * as annotations from './edits/annotation-edits'
import * as edits from './edits/message-edits'
import { applyExternalSessionMetadata } from './edits/outside-metadata'
import * as readState from './edits/read-state'
import * as metadata from './edits/session-metadata'
import * as settings from './edits/session-settings'
import { refreshTitle } from './edits/session-titles'
import { pushNewId } from './engine-sessions/engine-id-adoption'
import { syncExternalBackendTitleIfSupported } from './engine-sessions/engine-session-changes'
import { refreshExternalSessions } from './engine-sessions/engine-session-mirror'
import { sendEvent } from './event-push'
import { followWorkspaces } from './followed-workspaces'
import { sessionLog, sessionRuntimeHooks } from './host-hooks'
import { ensureMessagesLoaded, getSession } from './message-loading'
import { completeAuthRequest, respondToCredential } from './requests/auth-requests'
import { pushOpenPermissionRequests, respondToPermission } from './requests/permission-answers'
import {
  applyGlobalPermissionMode,
  getSessionPermissionModeState,
  readGlobalPermissionMode,
  setGlobalPermissionMode,
  setSessionPermissionMode,
  takeStoredPermissionMode,
} from './requests/permission-mode'
import type { SessionContext } from './session-context'
import { createSession } from './session-creation'
import { deleteSession } from './session-deletion'
import { getActiveSessionCount, getActiveSessionsInfo, getSessionPath, getSessions } from './session-lists'
import { flushAllSessions, persistSession, saveSession } from './session-persistence'
import { initialize, waitForInit } from './session-startup'
import { createSessionState } from './session-state'
import * as sharing from './sharing/session-sharing'
import * as transfer from './sharing/session-transfer'
import { getTaskOutput, killShell } from './turns/background-work'
import * as plans from './turns/plan-approval'
import { cancelProcessing } from './turns/turn-cancel'
import { onProcessingStopped } from './turns/turn-end'
import { deliverMessage, processNextQueuedMessage, sendMessage } from './turns/turn-runner'
import { endViewing } from './viewed-sessions'
import { refreshBadge } from './workspace-pushes'

/**
 * What a function must look like to be forwarded: the context first, then its own arguments.
 * `forward` infers both type parameters from the function it is given, so a changed signature
 * reaches the manager's callers without an edit here.
 */
type Room<Args extends unknown[], Result> = (context: SessionContext, ...args: Args) => Result

/**
 * One per server: owns what its sessions share, and answers every operation by the function of the same name in one
 * of its rooms, the files and folders beside this one. Start reading at `turns/turn-runner`.
 */
export class SessionManager {
  /**
   * The reference is fixed, but its content is not: `initialize` and `setEventSink`, for example,
   * write into it. `operations` is handed out while the manager is still being built, so its
   * fields are undefined until the constructor is through. Nothing that runs during construction
   * may call one.
   */
  readonly context: SessionContext = {
    ...createSessionState(sessionLog),
    hooks: sessionRuntimeHooks,
    // Looks up `this.context` when it is called, since the field isn't assigned yet while this
    // object is being made.
    sendEvent: (event, workspaceId) => sendEvent(this.context, event, workspaceId),
    // Returns before anything is in the file. With loaded messages the whole record is queued, and
    // without them only the changed fields are written. Failures end in the log, so whoever must
    // know of them uses `saveSession`.
    persist: (managed) => persistSession(this.context, managed),
    operations: this,
  }

  /**
   * The public fields from here on also make up `SessionOperations`, which is derived from this
   * class without `context`. Renaming or removing one therefore breaks the rooms that call it
   * through `context.operations`, and the compiler tells where.
   */
  initialize = this.forward(initialize)
  /**
   * Starts nothing by itself: it waits on the same gate as `initialize`, so it may be called
   * before that.
   */
  waitForInit = this.forward(waitForInit)
  /**
   * One sink is held at a time, so a later call replaces the earlier one. Until the first call it
   * is null.
   */
  setEventSink(sink: EventSink): void {
    this.context.eventSink = sink
  }
  /**
   * Takes an `undo` besides the session, which must put the record back as it was. There are up to
   * four tries, with pauses of 100, 300 and 600 ms between them, so a lasting failure raises after
   * at least one second.
   */
  saveSession = this.forward(saveSession)
  /**
   * Waits for the field writes of the sessions in the map first and for the queue after them, as a
   * session is written by one way or the other, depending on whether its messages are loaded.
   */
  flushAllSessions = this.forward(flushAllSessions)
  beginStop = this.forward(beginStop)
  cleanup = this.forward(cleanup)

  setupConfigWatcher = this.forward(setupConfigWatcher)
  notifyConfigFileChange = this.forward(notifyConfigFileChange)
  noteLabelsOfUser = this.forward(noteLabelsOfUser)
  reloadSourcesForWorkspace = this.forward(reloadSourcesForWorkspace)
  /**
   * `initialize` calls this through `context.operations`, right after it has marked the gate as
   * ready.
   */
  refreshBadge = this.forward(refreshBadge)
  /**
   * Assigned as it is, because it takes no context: `forward` would push one in as its first
   * argument.
   */
  getWorkspaces = getWorkspaces
  followWorkspaces = this.forward(followWorkspaces)
  applyExternalSessionMetadata = this.forward(applyExternalSessionMetadata)

  createSession = this.forward(createSession)
  deleteSession = this.forward(deleteSession)
  getSession = this.forward(getSession)
  ensureMessagesLoaded = this.forward(ensureMessagesLoaded)
  getSessions = this.forward(getSessions)
  /**
   * Gives null for an unknown id, while a former id still leads to the session's present folder.
   */
  getSessionPath = this.forward(getSessionPath)
  refreshExternalSessions = this.forward(refreshExternalSessions)
  syncExternalBackendTitleIfSupported = this.forward(syncExternalBackendTitleIfSupported)

  sendMessage = this.forward(sendMessage)
  deliverMessage = this.forward(deliverMessage)
  processNextQueuedMessage = this.forward(processNextQueuedMessage)
  cancelProcessing = this.forward(cancelProcessing)
  onProcessingStopped = this.forward(onProcessingStopped)
  getOrCreateDadud = this.forward(getOrCreateDadud)

  respondToPermission = this.forward(respondToPermission)
  respondToCredential = this.forward(respondToCredential)
  pushOpenPermissionRequests = this.forward(pushOpenPermissionRequests)
  pushNewId = this.forward(pushNewId)
  completeAuthRequest = this.forward(completeAuthRequest)
  killShell = this.forward(killShell)
  getTaskOutput = this.forward(getTaskOutput)

  applyGlobalPermissionMode = this.forward(applyGlobalPermissionMode)
  setGlobalPermissionMode = this.forward(setGlobalPermissionMode)
  setSessionPermissionMode = this.forward(setSessionPermissionMode)
  /**
   * The app-wide mode lies in the context. It begins as 'ask', and the start replaces it if the
   * engine's settings hold a mode that can be mapped.
   */
  readGlobalPermissionMode = this.forward(readGlobalPermissionMode)
  takeStoredPermissionMode = this.forward(takeStoredPermissionMode)
  getSessionPermissionModeState = this.forward(getSessionPermissionModeState)

  /**
   * Taking the function off `metadata` loses nothing: that is a module namespace and not an object
   * with state, so no `this` is involved. The same goes for the other namespaces below.
   */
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
  getUnreadSummary = this.forward(readState.getUnreadSummary)
  setActiveViewingSession = this.forward(readState.setActiveViewingSession)
  endViewing = this.forward(endViewing)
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
  isPlanOpen = this.forward(plans.isPlanOpen)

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
  reinitializeAuth = this.forward(reinitializeAuth)

  updateMessageContent = this.forward(edits.updateMessageContent)
  retryMessage = this.forward(edits.retryMessage)
  addMessageAnnotation = this.forward(annotations.addMessageAnnotation)
  updateMessageAnnotation = this.forward(annotations.updateMessageAnnotation)
  removeMessageAnnotation = this.forward(annotations.removeMessageAnnotation)

  shareToViewer = this.forward(sharing.shareToViewer)
  updateShare = this.forward(sharing.updateShare)
  revokeShare = this.forward(sharing.revokeShare)

  exportSession = this.forward(transfer.exportSession)
  importSession = this.forward(transfer.importSession)
  /**
   * Takes no context either, so it isn't forwarded and its first argument stays the caller's own.
   */
  findCompatibleLlmConnection = findCompatibleLlmConnection
  exportRemoteSessionTransfer = this.forward(transfer.exportRemoteSessionTransfer)
  importRemoteSessionTransfer = this.forward(transfer.importRemoteSessionTransfer)

  /**
   * This one is for a single workspace, while `getActiveSessionsInfo` covers them all, so their
   * numbers agree only once the list is filtered by `workspaceId`.
   */
  getActiveSessionCount = this.forward(getActiveSessionCount)
  getActiveSessionsInfo = this.forward(getActiveSessionsInfo)
  executePromptAutomation = this.forward(executePromptAutomation)
  getWorkspaceAutomationSummary = this.forward(getWorkspaceAutomationSummary)
  setWorkspaceExtraMcpServers = this.forward(setWorkspaceExtraMcpServers)
  setWorkspaceExtraSystemPrompt = this.forward(setWorkspaceExtraSystemPrompt)
  applyTavrelSessionContext = this.forward(applyTavrelSessionContext)
  applyWorkspaceTavrelContext = this.forward(applyWorkspaceTavrelContext)
  setSessionDataSource = this.forward(setSessionDataSource)
  adoptDataSource = this.forward(adoptDataSource)
  getSessionDataSource = this.forward(getSessionDataSource)
  tellOfMovedData = this.forward(tellOfMovedData)

  /**
   * Makes an operation out of a room's function: `manager.getSessionPath('a')` runs
   * `getSessionPath(context, 'a')`. The result is an arrow function that holds on to this manager,
   * so it can be passed around without `bind`. As it is a property of the instance and not a
   * method of the prototype, a subclass can't reach it through `super`.
   */
  private forward<Args extends unknown[], Result>(room: Room<Args, Result>) {
    // Passes on exactly the arguments that were given, so a default in the room still applies to
    // one left out. Nothing is caught here: an error or a rejected promise reaches the caller
    // unchanged.
    return (...args: Args): Result => room(this.context, ...args)
  }
}
