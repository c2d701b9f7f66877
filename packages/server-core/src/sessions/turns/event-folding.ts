/*
 * Folds the events of an agent's turn into the managed session and passes them on to the clients.
 * Text grows in `streamingText` and in queued deltas until the complete text takes their place;
 * tool events are merged into the messages and pushed only if they change something; an error may
 * lead to a second attempt instead of being shown. Each call has to be awaited before the next,
 * because tool events wait for a description before they touch the messages, and a later event
 * could overtake them.
 */
import type { DadudBackendEvent, TurnUsage } from '@lumet/shared/dadud/backend-events'
import { generateMessageId } from '@lumet/shared/sessions/message-ids'
import { EMPTY_TOKEN_USAGE } from '@lumet/shared/sessions/session-header'
import type { EventOf } from '@lumet/shared/protocol/session-events'
import { foldEvent } from '@lumet/shared/sessions/fold-event'
import { isDeepStrictEqual } from 'node:util'
import { learnVersion } from '../../warehouse/describe-data-source'
import { applyAvailableCommandsSnapshot } from '../agents/available-commands'
import { showBrowserControl } from '../browser/browser-control'
import { applyEvent, flushDelta, pushEvents, queueDelta } from '../event-push'
import type { ManagedSession } from '../managed-session'
import type { SessionContext } from '../session-context'
import { pushKnowledgeChanged } from '../workspace-pushes'
import { nameArguments } from './argument-names'
import { requestAuthRetry } from './auth-retry'
import { maybeEnqueueMidTurnChartRepair } from './chart-repair'
import { describeCall } from './describe-calls'
import { isNamedWithoutInput, resolveToolDisplayMeta } from './tool-display'
import { markCompactionComplete } from './plan-approval'
import { keepShownFiles } from './keep-shown-files'
import { prepareToolInput } from './tool-input'
import {
  isCompactionNotice,
  isExpectedAbort,
  toErrorEvent,
  toInfoEvent,
  toStatusEvent,
  toTextEvent,
  toToolResultEvent,
  toToolStartEvent,
  toWaitingEvent,
  type AgentEvent,
} from './translate-agent-events'

/**
 * Matches the `kb_` tools except those that go on with `list_` or `search`: `kb_add` would match,
 * `kb_search` doesn't.
 */
const CHANGES_KNOWLEDGE = /^mcp__tavrel__kb_(?!list_|search)/
const ASKS_DATABASE = /^mcp__tavrel__(?!kb_|compute_)/

const TASK_OUTPUT_LIFETIME_MS = 60 * 60 * 1000

/** Takes one event of the agent's turn into the session, and tells the clients. Events come in order, one at a time. */
export async function processEvent(
  context: SessionContext,
  managed: ManagedSession,
  event: DadudBackendEvent,
): Promise<void> {
  switch (event.type) {
    case 'text_delta': {
      const { text: delta, turnId, intermediateKind } = event
      // Also tells `requestAuthRetry` that the turn has said something already, which rules out a
      // second run.
      managed.streamingText += delta
      managed.streamingKind = intermediateKind
      return queueDelta(context, managed, { delta, turnId, intermediateKind })
    }
    case 'text_complete':
      return foldText(context, managed, event)
    case 'tool_start':
      return foldToolStart(context, managed, event)
    case 'tool_result':
      return foldToolResult(context, managed, event)
    case 'status':
      return pushEvents(context, managed, toStatusEvent(event.message))
    case 'waiting':
      return pushEvents(context, managed, toWaitingEvent(event.servers))
    case 'info':
      if (event.isForPlanOnly && !managed.pendingPlanExecution) return
      return foldInfo(context, managed, event.message)
    case 'error':
    case 'typed_error':
      return foldError(context, managed, event)
    case 'task_backgrounded':
    case 'task_progress':
    case 'task_completed':
    case 'shell_backgrounded':
      return foldBackgroundEvent(context, managed, event)
    case 'source_activated':
      // The turn ends here; its runner asks again.
      return
    case 'complete':
      if (event.usage) addTurnUsage(managed, event.usage)
      return
    case 'usage_update': {
      const { inputTokens, contextWindow } = event.usage
      // Later spreads win: the empty usage fills gaps, stored values stay, and the input count is
      // replaced, not added. Output and cost wait for `complete`.
      managed.tokenUsage = { ...EMPTY_TOKEN_USAGE, ...managed.tokenUsage, inputTokens }
      // A window of zero or none leaves the known one in place.
      if (contextWindow) managed.tokenUsage.contextWindow = contextWindow
      return pushEvents(context, managed, {
        type: 'usage_update',
        tokenUsage: { inputTokens, contextWindow },
      })
    }
    case 'available_commands_update':
      return applyAvailableCommandsSnapshot(context, managed, event, 'dadud event')
    case 'steer_undelivered':
      context.log.info(`Steer message undelivered, re-queuing for session ${managed.id}`)
      // Goes to the end of the queue under a new message id.
      managed.messageQueue.push({ message: event.message, messageId: generateMessageId() })
      managed.wasInterrupted = true
  }
}

function foldText(
  context: SessionContext,
  managed: ManagedSession,
  event: AgentEvent<'text_complete'>,
): void {
  // What is still queued belongs to this text, so it has to go out before the whole text does.
  flushDelta(context, managed)
  managed.streamingText = ''
  const text = toTextEvent(event)
  applyEvent(context, managed, text)
  if (!event.isIntermediate) {
    managed.lastMessageRole = 'assistant'
    managed.lastFinalMessageId = text.messageId
    // Not awaited, so the next event needn't wait for the files.
    void keepShownFiles(context, managed, text)
  } else if (managed.systemPromptPreset !== 'mini') {
    maybeEnqueueMidTurnChartRepair(context, managed, event.text)
  }
  context.persist(managed)
}

async function foldToolStart(
  context: SessionContext,
  managed: ManagedSession,
  event: AgentEvent<'tool_start'>,
): Promise<void> {
  // The arguments get the names that people know first; the preparation and the description then
  // work on those.
  const input = prepareToolInput(event.toolName, nameArguments(managed, event.toolName, event.input ?? {}))
  // Without input there is mostly nothing to describe a call by, so it goes out without display
  // data unless its tool can do without.
  const isNamed = Object.keys(input).length > 0 || isNamedWithoutInput(event.toolName)
  const displayMeta = isNamed ? await describeCall(managed, event.toolName, input) : undefined
  applyToolEvent(context, managed, toToolStartEvent(event, input, displayMeta))
  showBrowserControl(context, managed, event, displayMeta)
}

async function foldToolResult(
  context: SessionContext,
  managed: ManagedSession,
  event: AgentEvent<'tool_result'>,
): Promise<void> {
  // A call whose start is among the messages was handled there. One that appears with its result
  // first is described here, as 'unknown' if it has no name.
  const isStarted = managed.messages.some((message) => message.toolUseId === event.toolUseId)
  const displayMeta = isStarted
    ? undefined
    : await resolveToolDisplayMeta(event.toolName ?? 'unknown', undefined, managed.workspace.rootPath)
  applyToolEvent(context, managed, toToolResultEvent(event, displayMeta))
  if (CHANGES_KNOWLEDGE.test(event.toolName ?? '')) pushKnowledgeChanged(context)
  // Runs beside the turn, and only if the turn has a data source; a failure costs no more than a
  // warning.
  if (ASKS_DATABASE.test(event.toolName ?? '') && managed.turnDataSource)
    learnVersion(managed.turnDataSource).catch((error: unknown) =>
      context.log.warn(`The database of session ${managed.id} didn't tell its version:`, error),
    )
  context.persist(managed)
}

/** Agents repeat what they have said of a tool already. */
function applyToolEvent(
  context: SessionContext,
  managed: ManagedSession,
  event: EventOf<'tool_start' | 'tool_result'>,
): void {
  const messages = foldEvent(managed.messages, event)
  // Compares by content, so a tool start that comes twice unchanged is pushed once. This relies on
  // `foldEvent` leaving the old list as it was.
  if (isDeepStrictEqual(messages, managed.messages)) return
  managed.messages = messages
  pushEvents(context, managed, event)
}

function foldInfo(context: SessionContext, managed: ManagedSession, text: string): void {
  // A compaction notice is marked and the stored usage sent again, without waiting for the mark;
  // then it is shown like any other info.
  if (isCompactionNotice(text)) {
    markCompactionComplete(context, managed.id).catch((error: unknown) =>
      context.log.error(`Failed to mark the compaction of session ${managed.id}:`, error),
    )
    if (managed.tokenUsage) {
      const { inputTokens, contextWindow } = managed.tokenUsage
      pushEvents(context, managed, { type: 'usage_update', tokenUsage: { inputTokens, contextWindow } })
    }
  }
  applyEvent(context, managed, toInfoEvent(text))
}

function foldError(
  context: SessionContext,
  managed: ManagedSession,
  event: AgentEvent<'error' | 'typed_error'>,
): void {
  const error = event.type === 'error' ? event.message : event.error
  const text = typeof error === 'string' ? error : error.message || error.title
  // An error that comes after processing has stopped is only logged. This check and the next stand
  // before the retry, so that a stopped turn isn't started again.
  if (!managed.isProcessing) return context.log.info('Skipping error event after handoff/stop:', text)
  if (isExpectedAbort(text, managed.stopRequested === true)) {
    return context.log.info('Skipping abort error event (expected during interrupt)')
  }
  // When this is true the notice of the retry has been pushed already, and the error itself stays
  // unseen.
  if (requestAuthRetry(context, managed, error)) return
  flushDelta(context, managed)
  applyEvent(context, managed, toErrorEvent(error))
}

function foldBackgroundEvent(
  context: SessionContext,
  managed: ManagedSession,
  event: AgentEvent<'task_backgrounded' | 'task_progress' | 'task_completed' | 'shell_backgrounded'>,
): void {
  if (event.type === 'task_completed') recordTaskOutput(context, managed, event)
  if (event.type === 'shell_backgrounded' && event.command) {
    // `killShell` looks the command up here by the shell's id.
    managed.backgroundShellCommands.set(event.shellId, event.command)
  }
  applyEvent(context, managed, event)
}

function recordTaskOutput(
  context: SessionContext,
  managed: ManagedSession,
  { taskId, status, outputFile = '', summary = '' }: AgentEvent<'task_completed'>,
): void {
  const now = Date.now()
  context.log.info(`Background task ${taskId} completed (status=${status})`)
  managed.backgroundTaskOutputs.set(taskId, { outputFile, summary, status, completedAt: now })
  // `getTaskOutput` gets only a task id and finds the session through this.
  context.taskSessions.set(taskId, managed.id)
  for (const [id, { completedAt }] of managed.backgroundTaskOutputs) {
    // Each finished task clears out the session's old ones. An output is kept at an age of exactly
    // 3,600,000 ms and dropped one later; the one just added has age 0 and stays. Both maps lose
    // the id together, or `taskSessions` would point at nothing.
    if (now - completedAt <= TASK_OUTPUT_LIFETIME_MS) continue
    managed.backgroundTaskOutputs.delete(id)
    context.taskSessions.delete(id)
  }
}

/**
 * Output tokens and cost add up over the turns, while input and cache counts are those of the
 * latest. With 300 output tokens before, a turn of 1000 in and 200 out gives 500 out and a total
 * of 1500, not counting earlier input. A missing cost adds 0, and a missing or zero window keeps
 * the former one.
 */
function addTurnUsage(managed: ManagedSession, usage: TurnUsage): void {
  const before = managed.tokenUsage ?? EMPTY_TOKEN_USAGE
  const outputTokens = before.outputTokens + usage.outputTokens
  managed.tokenUsage = {
    ...before,
    inputTokens: usage.inputTokens,
    outputTokens,
    totalTokens: usage.inputTokens + outputTokens,
    costUsd: before.costUsd + (usage.costUsd ?? 0),
    cacheReadTokens: usage.cacheReadTokens ?? 0,
    cacheCreationTokens: usage.cacheCreationTokens ?? 0,
    contextWindow: usage.contextWindow || before.contextWindow,
  }
}
