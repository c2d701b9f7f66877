/*
 * Connects an agent with its session in two steps. The callbacks built first go into the agent's
 * configuration; the wiring then needs the agent itself, sets its handlers and registers the
 * session's tools under the session id. Both halves read and change the same managed session, and
 * what clients must see goes out as events.
 */
import { findSmallModel } from '@lumet/shared/config/connections/model-registry'
import { listModelsOfSameProvider } from '@lumet/shared/dadud/backend/settings/engine-model-list'
import type { Agent, DadudBackendConfig } from '@lumet/shared/dadud/core/agent-types'
import { withoutContextWindow } from '@lumet/shared/sessions/token-usage'
import { createBrowserPaneFns } from '../browser/browser-pane-functions'
import { applyEvent, pushEvents } from '../event-push'
import {
  adoptEngineSession,
  getAnsweringModel,
  getWorkingFolder,
  leaveEngineSession,
  type ManagedSession,
} from '../managed-session'
import { followAgentPermissionMode } from '../requests/permission-mode'
import { askPermission } from '../requests/permission-requests'
import type { SessionContext } from '../session-context'
import { persistNow } from '../session-persistence'
import { acknowledgeDrainedMessages } from '../turns/message-queue'
import { requestAuth, submitPlan } from '../turns/turn-handover'
import { toMovedDataEvent, toOtherModelEvent } from '../turns/translate-agent-events'
import { updateOrvanConnectionModels } from './connection-models'
import {
  getContextMessages,
  getMessagesBeforeTurn,
  getOlderWords,
  isSeedDue,
  getUnknownMessages,
} from './earlier-messages'
import { activateSource } from './session-sources'
import { spawnSession } from './session-spawning'
import { describeSpawnChoices, listConnectionModels } from './spawn-choices'
import { mergeSessionScopedToolCallbacks } from '@lumet/session-tools-core/session-tool-callbacks'
import { resizeImageFile } from './resize-image-file'
import { createSessionToolFunctions } from './session-tool-functions'
import { describeTurn, findMovedSource } from './describe-turn'
import { dataSourceOf } from './warehouse-context'

/** What an agent asks of its session and tells it, as a part of its configuration. */
export function buildAgentCallbacks(
  context: SessionContext,
  managed: ManagedSession,
): Partial<DadudBackendConfig> {
  const { log, operations } = context
  // The processingGeneration of the turn that got the branch seed. Comparing it with the current
  // one tells whether that turn is still running. It lives in this closure, so a newly built
  // configuration starts without it.
  let seededTurn: number | undefined
  return {
    describeTurn() {
      // These two stand outside the try: an error here reaches the agent, while a failed check for
      // moved data is merely logged.
      managed.turnDataSource = dataSourceOf(managed)
      managed.turnFolder = getWorkingFolder(managed)
      try {
        tellOnceOfMovedData(context, managed)
      } catch (error) {
        // The agent can answer all the same.
        log.warn(`Whether the data source of session ${managed.id} was changed is unknown:`, error)
      }
      return describeTurn(managed)
    },
    getWritersTimeZone: () => managed.timeZone,
    onSdkSessionIdUpdate(engineSessionId, folder) {
      // What is still said in it would bring the session back.
      if (managed.isDeleted) throw new Error(`Session ${managed.id} was deleted`)
      // The deletion check comes first, so a late report from the engine neither changes nor saves
      // a deleted session.
      adoptEngineSession(managed, engineSessionId)
      managed.engineToldAt = performance.now()
      // If the session's folder was changed again before the engine reported, the two differ and
      // the folder still counts as new.
      if (managed.workingDirectory === folder) managed.isFolderNew = false
      // The three branch fields describe one origin and are dropped together, before saving, so
      // that the stored session no longer carries them.
      if (managed.branchFromSdkSessionId) {
        managed.branchFromSdkSessionId = undefined
        managed.branchFromSdkCwd = undefined
        managed.branchFromSdkTurnId = undefined
      }
      log.info(`SDK session ID captured for ${managed.id}: ${engineSessionId}`)
      // The caller gets the promise of this saving and can wait for it. The title sync below runs
      // on its own and doesn't delay it.
      const saved = persistNow(context, managed)
      const { name } = managed
      if (name && managed.id !== engineSessionId) {
        void operations.syncExternalBackendTitleIfSupported(managed, name)
      }
      return saved
    },
    onSdkSessionIdCleared() {
      leaveEngineSession(managed)
      log.info(`SDK session ID cleared for ${managed.id} (resume recovery)`)
      void persistNow(context, managed)
    },
    onImageResize: (path, maxSizeBytes) => resizeImageFile(context, managed, path, maxSizeBytes),
    onMessageRecorded: (id) => managed.recordedMessageIds.add(id),
    onMidTurnMessagesDrained: (...drained) => acknowledgeDrainedMessages(context, managed, ...drained),
    onAvailableModelsUpdate(models, currentModelId) {
      updateOrvanConnectionModels(context, managed.llmConnection ?? '', models, currentModelId)
      // A session without a chosen model matches no id, so it follows the agent here as well. One
      // whose model is still listed is left alone.
      if (!models.some(({ id }) => id === managed.model)) followAgentModel(context, managed)
    },
    // What waited was said to the model that is gone; another provider must not read all of it unasked.
    mayChangeModel: () => !managed.isProcessing || !(managed.hasTurnWaited || managed.needsItsModel),
    // In the seeded turn this gives nothing, as the agent already has the earlier messages from
    // the seed and would otherwise read them twice.
    getRecoveryMessages: (messageId) =>
      seededTurn === managed.processingGeneration ? [] : getUnknownMessages(managed, messageId),
    getBranchSeedMessages: () =>
      isSeedDue(managed) ? getContextMessages(getMessagesBeforeTurn(managed)) : undefined,
    markBranchSeedApplied() {
      // Sets two marks: this one stays on the session, the next holds for the running turn. From
      // then on in that turn, recovery gives no messages, and the transferred summary is joined by
      // the older words.
      managed.branchSeedApplied = true
      seededTurn = managed.processingGeneration
    },
    getTransferredSessionSummary() {
      if (managed.transferredSessionSummaryApplied) return null
      const words = seededTurn === managed.processingGeneration ? getOlderWords(managed) : ''
      // Empty parts are dropped before joining: summary A and words B give A, a blank line and B;
      // without a summary just B; without both an empty string, as opposed to the null of a
      // summary already applied.
      return [managed.transferredSessionSummary, words].filter(Boolean).join('\n\n')
    },
    markTransferredSessionSummaryApplied() {
      managed.transferredSessionSummaryApplied = true
      context.persist(managed)
    },
  }
}

function tellOnceOfMovedData(context: SessionContext, managed: ManagedSession): void {
  // Whether it was told is read from the chat's messages, not from a flag: the same text must
  // stand there with a time after the move. A second move is therefore told again, even when its
  // note reads the same.
  const moved = findMovedSource(managed)
  if (!moved) return
  const note = toMovedDataEvent(moved.name, 'chat.dataSourceMovedBefore')
  // The turn that told it may have failed.
  const isTold = managed.messages.some(
    ({ content, timestamp }) => content === note.message && timestamp > moved.movedAt!,
  )
  if (!isTold) applyEvent(context, managed, note)
}

/** The model that was chosen is gone, or nobody chose one: only the agent knows which answers. */
function followAgentModel(context: SessionContext, managed: ManagedSession): void {
  const model = managed.dadud?.getModel()
  if (!model) return
  // The order matters: the note names the old model, so it is made before the field is
  // overwritten. The context window goes from the token usage because it belonged to the old
  // model. Without a chosen model the field stays unset, and clients just learn which one answers.
  if (managed.model) {
    applyEvent(context, managed, toOtherModelEvent(managed.model, model))
    managed.model = model
    managed.tokenUsage = withoutContextWindow(managed.tokenUsage)
  }
  pushEvents(context, managed, { type: 'session_model_changed', model })
}

/**
 * Needs the finished agent, since the handlers and tools hold on to it. Closing the agent
 * unregisters the tool callbacks under the same session id.
 */
export function wireAgent(context: SessionContext, managed: ManagedSession, agent: Agent): void {
  const { log } = context
  agent.onDebug = (text) => log.info(text)
  agent.onBackendAuthRequired = (reason) => {
    log.warn(`Authentication required for session ${managed.id}: ${reason}`)
    const message = `Authentication required: ${reason}`
    pushEvents(context, managed, { type: 'info', message, level: 'error' })
  }
  agent.onPermissionRequest = (request) => askPermission(context, managed, agent, request)
  agent.onPermissionModeChange = (mode) => {
    // The handler returns nothing that could be awaited, so a failure is caught here; otherwise it
    // would be an unhandled rejection.
    followAgentPermissionMode(context, managed, mode).catch((error: unknown) =>
      log.error('Failed to apply agent permission mode globally', { sessionId: managed.id, mode, error }),
    )
  }
  agent.onSourceActivationRequest = (slug) => activateSource(context, managed, agent, slug)
  const { browserPanes } = context
  mergeSessionScopedToolCallbacks(managed.id, {
    onPlanSubmitted: (path) => submitPlan(context, managed, agent, path),
    onAuthRequest: (request) => requestAuth(context, managed, agent, request),
    queryFn: (request) => agent.queryLlm(request),
    // Nobody is asked before a question to a model, so that it may tell no other provider what this one knows.
    listModelsFn() {
      // Gives the overlap by id: if the connection lists a, b and c and the answering model's
      // provider has b and c, the tool is offered b and c.
      const ofProvider = listModelsOfSameProvider(getAnsweringModel(managed))
      return listConnectionModels(context, managed.llmConnection ?? '').filter(({ id }) =>
        ofProvider.some((model) => model.id === id),
      )
    },
    getSmallModelFn: () => findSmallModel({ models: listModelsOfSameProvider(getAnsweringModel(managed)) }),
    // With help set, no session is started and the answer describes the choices. Otherwise the
    // request goes on without the help field.
    spawnSessionFn: async ({ help, ...request }) =>
      help ? describeSpawnChoices(context, agent) : spawnSession(context, managed, request),
    ...createSessionToolFunctions(context, managed, agent),
    ...(browserPanes && { browserPaneFns: createBrowserPaneFns(browserPanes, managed, log) }),
  })
}
