import { errorText } from '@lumet/core/error-text'
import { isCompactCommand } from '@lumet/shared/dadud/compact-command'
import type { Agent, PromptAttachment } from '@lumet/shared/dadud/core/agent-types'
import { addInterruptionReminder, markHiddenPrompt } from '@lumet/shared/dadud/core/prompt-blocks'
import { buildDeathNote, isInterruptionNote } from '@lumet/shared/sessions/interruption-note'
import { generateMessageId } from '@lumet/shared/sessions/message-ids'
import { getSessionPath } from '@lumet/shared/sessions/session-folders'
import { perf, type PerfSpan } from '@lumet/shared/utils/performance-tracing'
import { closeAgent } from '../agents/close-agent'
import { getEarlierPictures } from '../agents/earlier-messages'
import { findOutdatedCopies } from '../agents/outdated-copies'
import { applySessionSources } from '../agents/session-sources'
import { renewSessionCitations } from '../agents/warehouse-context'
import { setInitialTitle } from '../edits/session-titles'
import { applyEvent, flushDelta } from '../event-push'
import type { ManagedSession, QueuedMessageEntry, SentMessage } from '../managed-session'
import { monotonic } from '../message-clock'
import type { SessionContext } from '../session-context'
import { persistNow } from '../session-persistence'
import type { ProcessingStopReason } from '../session-operations'
import { addAutoLabels } from './auto-labels'
import { processEvent } from './event-folding'
import {
  addMessageOfEntry,
  askAgainWithSource,
  buildMessageOfEntry,
  getSentId,
  queueMessage,
  takeNextMessage,
  writeAhead,
} from './message-queue'
import { checkPlanIsOpen, leavePlanMode, replacePendingPlan } from './plan-approval'
import { claimTurn, isCurrentTurn } from './processing-state'
import { rehydrateStoredAttachments } from './stored-attachments'
import { toolMetadataStore } from './tool-metadata-store'
import { isExpectedAbort, toErrorEvent } from './translate-agent-events'
import { explainMissingAnswer, noteTurnStart, onProcessingStopped } from './turn-end'

/**
 * Takes a message into a session: it starts a turn, or waits behind the running one. Completes when it waits, or when
 * its turn has ended. What fails in the turn is shown in the session; only a message that never got there is refused.
 */
export async function sendMessage(
  context: SessionContext,
  sessionId: string,
  message: string,
  more: Omit<SentMessage, 'message' | 'writer'> = {},
): Promise<void> {
  const { managed, start } = await takeMessage(context, sessionId, { ...more, message })
  if (start) await runTurn(context, managed, start)
}

/** As `sendMessage`, but completes as soon as the message is stored with the session, while its turn goes on. */
export async function deliverMessage(
  context: SessionContext,
  sessionId: string,
  message: string,
  more: Omit<SentMessage, 'message' | 'writer'> = {},
): Promise<void> {
  const { managed, start } = await takeMessage(context, sessionId, { ...more, message })
  if (start) void runTurn(context, managed, start)
}

function mayStartTurn({ isStopping }: SessionContext, { isProcessing }: ManagedSession): boolean {
  return !isProcessing && !isStopping
}

async function takeMessage(
  context: SessionContext,
  sessionId: string,
  received: SentMessage,
): Promise<{ managed: ManagedSession; start?: TurnStart }> {
  const managed = context.sessions.get(sessionId)
  if (!managed) throw new MessageNotTaken(`Session ${sessionId} not found`)
  const sent = { ...received, writer: received.eventClientId && context.getWriter(received.eventClientId) }
  // Sent again by a client that never heard whether it got through.
  const sentId = getSentId(sent)
  if (sentId && managed.takenMessageIds.has(sentId)) {
    await managed.lastAcceptance
    if (managed.takenMessageIds.has(sentId)) return { managed }
  }
  if (sentId) managed.takenMessageIds.add(sentId)
  // Before the first wait: of two messages at the same time, one starts the turn and the other waits behind it.
  const claimed = mayStartTurn(context, managed) ? claimTurn(context, managed) : undefined
  if (claimed) managed.isTurnStarting = true
  // Messages enter a session in the order in which they were sent, however long each waits for the history.
  const accepted = (managed.lastAcceptance ?? Promise.resolve()).then(() =>
    acceptMessage(context, managed, sent, claimed),
  )
  managed.lastAcceptance = accepted.catch(() => {})
  return { managed, start: await accepted }
}

/** The message stands nowhere: the sender alone still has it. */
export class MessageNotTaken extends Error {}

interface TurnStart {
  turn: number
  entry: QueuedMessageEntry
  /** Said just now, and not one that waited or runs again. */
  isNew?: boolean
  hasWaited?: boolean
  isAuthRetry?: boolean
}

/** Gives the turn that the message starts, if it starts one. */
async function acceptMessage(
  context: SessionContext,
  managed: ManagedSession,
  sent: SentMessage,
  claimed: number | undefined,
): Promise<TurnStart | undefined> {
  const sentId = getSentId(sent)
  const options = { writtenAt: Date.now(), ...sent.options }
  const entry: QueuedMessageEntry = { ...sent, options, messageId: sentId ?? generateMessageId() }
  const { messageId, eventClientId } = entry
  const refuse = async (error: unknown): Promise<never> => {
    if (sentId) managed.takenMessageIds.delete(sentId)
    if (claimed && isCurrentTurn(managed, claimed)) await onProcessingStopped(context, managed.id, 'error')
    throw new MessageNotTaken(errorText(error), { cause: error })
  }
  try {
    await context.operations.ensureMessagesLoaded(managed)
    if (managed.messages.some(({ id }) => id === messageId)) {
      // A server that is gone took it already.
      if (claimed && isCurrentTurn(managed, claimed))
        await onProcessingStopped(context, managed.id, 'interrupted')
      return undefined
    }
    checkPlanIsOpen(managed, options?.planId)
    // Whoever accepts a plan may have the conversation compacted first; anything else they say drops the plan.
    if (!isCompactCommand(entry.message) && !options?.isFromAgent) {
      managed.askedByAutomations = undefined
      await replacePendingPlan(context, managed, eventClientId)
    }
    if (!options?.hidden) context.unfinished.note(managed, messageId)
  } catch (error) {
    return await refuse(error)
  } finally {
    if (claimed) managed.isTurnStarting = false
  }
  try {
    await writeAhead(context, managed, buildMessageOfEntry(entry, claimed === undefined))
  } catch (error) {
    context.unfinished.remove([messageId])
    return refuse(error)
  }
  leavePlanMode(context, managed, options?.planId)
  const turn = claimed ?? (mayStartTurn(context, managed) ? claimTurn(context, managed) : undefined)
  // What was said before a plan still waits then. Its turn could bring another plan, which nobody has approved.
  const isNext = managed.messageQueue.length === 0 || options?.planId !== undefined
  if (turn === undefined || !isNext) {
    queueMessage(context, managed, entry)
    if (turn !== undefined && isCurrentTurn(managed, turn)) startNextTurn(context, managed, turn)
    return undefined
  }
  if (eventClientId) context.originClients.set(managed.id, eventClientId)
  addMessageOfEntry(context, managed, entry)
  // Its turn was stopped and given up while the history was read: the next server must not go on with it.
  if (!isCurrentTurn(managed, turn)) context.unfinished.remove([messageId])
  return { turn, entry, isNew: true }
}

/** Gives the oldest waiting message its turn, unless one runs. */
export function processNextQueuedMessage(context: SessionContext, sessionId: string): void {
  const managed = context.sessions.get(sessionId)
  if (!managed || !mayStartTurn(context, managed) || managed.messageQueue.length === 0) return
  startNextTurn(context, managed, claimTurn(context, managed))
}

function startNextTurn(context: SessionContext, managed: ManagedSession, turn: number): void {
  const entry = takeNextMessage(context, managed)
  if (!entry) return
  if (entry.isRecovered) context.unfinished.noteTry(entry.messageId)
  if (entry.eventClientId) context.originClients.set(managed.id, entry.eventClientId)
  void runTurn(context, managed, { turn, entry, hasWaited: true })
}

/** Never fails: what goes wrong is shown in the session. */
export async function runTurn(
  context: SessionContext,
  managed: ManagedSession,
  start: TurnStart,
): Promise<void> {
  const { turn, entry } = start
  const span = perf.span('session.sendMessage', { sessionId: managed.id })
  let reason: ProcessingStopReason
  try {
    reason = await playTurn(context, managed, start, span)
  } catch (error) {
    reason = showFailure(context, managed, start, error)
  }
  span.end()
  if (!isCurrentTurn(managed, turn)) {
    context.log.info(`Turn of session ${managed.id} had already ended by a handoff or a stop`)
    return
  }
  if (managed.authRetry === 'due') {
    managed.authRetry = 'done'
    // The new agent reads the credentials afresh.
    await closeAgent(context, managed)
    if (!isCurrentTurn(managed, turn)) return
    if (!managed.stopRequested) {
      return runTurn(context, managed, {
        turn: claimTurn(context, managed),
        entry,
        hasWaited: start.hasWaited,
        isAuthRetry: true,
      })
    }
  }
  void onProcessingStopped(context, managed.id, reason)
}

function showFailure(
  context: SessionContext,
  managed: ManagedSession,
  { turn, isAuthRetry }: TurnStart,
  error: unknown,
): ProcessingStopReason {
  const text = error instanceof Error ? error.message : 'Unknown error'
  // A signal to all processes ends the engine, too.
  if (!isCurrentTurn(managed, turn) || context.isStopping) return 'interrupted'
  if (
    isExpectedAbort(`${text} ${error instanceof Error ? error.name : ''}`, managed.stopRequested === true)
  ) {
    return 'interrupted'
  }
  context.log.error(`Turn of session ${managed.id} failed:`, error)
  context.hooks.captureException(error, {
    errorSource: isAuthRetry ? 'auth-retry' : 'chat',
    sessionId: managed.id,
  })
  flushDelta(context, managed)
  applyEvent(context, managed, toErrorEvent(text))
  return 'error'
}

/** Every wait may see the turn stopped; then nothing more is begun. */
async function playTurn(
  context: SessionContext,
  managed: ManagedSession,
  start: TurnStart,
  span: PerfSpan,
): Promise<ProcessingStopReason> {
  const { turn, entry, isNew } = start
  const isStopped = () =>
    managed.stopRequested === true || context.isStopping || !isCurrentTurn(managed, turn)
  noteTurnMessage(managed, start)
  const prompt = buildPrompt(managed, entry)
  const options = { messageId: entry.messageId, textElements: entry.options?.textElements }
  managed.tellAgentOfMessage = () => {
    managed.tellAgentOfMessage = undefined
    context.operations
      .getOrCreateDadud(managed)
      .then((agent) => agent.recordStoppedMessage?.(prompt, readAttachments(managed, entry), options))
      .catch((error: unknown) => context.log.warn(`Session ${managed.id} lost a stopped message:`, error))
  }
  // It was, before the message had its place in the conversation.
  if (managed.stopRequested) managed.tellAgentOfMessage()
  // A server that is killed from here on still knows what the user said.
  await persistNow(context, managed)
  if (isNew) await setInitialTitle(context, managed, entry)
  if (!entry.options?.hidden) addAutoLabels(context, managed, entry.message)
  if (isStopped()) return 'interrupted'

  const agent = await context.operations.getOrCreateDadud(managed)
  span.mark('dadud.ready')
  if (isStopped()) return 'interrupted'
  await applySessionSources(context, managed, agent)
  span.mark('servers.applied')
  if (isStopped()) return 'interrupted'
  await renewSessionCitations(context, managed)
  managed.outdatedCopies = await findOutdatedCopies(managed)
  if (isStopped()) return 'interrupted'

  toolMetadataStore.setSessionDir(getSessionPath(managed.workspace.rootPath, managed.id))
  managed.tellAgentOfMessage = undefined
  managed.wasInterrupted = false
  span.mark('chat.starting')
  return followAnswer(context, managed, start, agent.chat(prompt, readAttachments(managed, entry), options))
}

/** What is asked of the session while the turn runs. */
function noteTurnMessage(managed: ManagedSession, { entry, hasWaited, isAuthRetry }: TurnStart): void {
  const { messageId, options } = entry
  if (!isAuthRetry) {
    managed.authRetry = undefined
    // A server that ends before the agent hears of it leaves it to the next one.
    managed.unheardMessageId = messageId
  }
  noteTurnStart(managed)
  managed.turnMessageId = messageId
  managed.hasTurnWaited = hasWaited
  managed.timeZone = options?.timeZone ?? managed.timeZone
  managed.writtenAt = options?.writtenAt
  managed.missingFiles = options?.missingFiles
}

async function followAnswer(
  context: SessionContext,
  managed: ManagedSession,
  { turn, entry }: TurnStart,
  answer: ReturnType<Agent['chat']>,
): Promise<ProcessingStopReason> {
  const { nextModel } = managed
  let hasFailed = false
  for await (const event of answer) {
    const isCurrent = isCurrentTurn(managed, turn)
    if (isCurrent && !context.isStopping) managed.unheardMessageId = undefined
    const isFailure = ['error', 'typed_error'].includes(event.type)
    if (isFailure && isCurrent && context.isStopping) {
      // The next server goes on with one that the engine never began, and of a compaction the stop has told already.
      if (!managed.unheardMessageId && !isInterruptionNote(managed.messages.at(-1)!)) {
        applyEvent(context, managed, { type: 'interrupted', message: buildDeathNote(monotonic()) })
      }
      return 'interrupted'
    }
    hasFailed ||= isFailure
    // What a turn that was given up still says is kept, but its failure would look like that of a newer one.
    if (isCurrent || !isFailure) await processEvent(context, managed, event)
    if (event.type === 'source_activated' && isCurrent && !managed.stopRequested) {
      askAgainWithSource(context, managed, entry, event.sourceSlug)
    }
    if (event.type !== 'complete') continue
    // By nobody here: a signal to all processes ends the engine first.
    if (event.wasCancelled) return 'interrupted'
    // The engine has it in the transcript now, unless it has died before.
    if (!hasFailed && managed.nextModel === nextModel) managed.nextModel = undefined
    if (isCurrent && managed.authRetry !== 'due') explainMissingAnswer(context, managed)
    return 'complete'
  }
  return 'interrupted'
}

function readAttachments(
  managed: ManagedSession,
  { message, messageId, attachments, storedAttachments }: QueuedMessageEntry,
): PromptAttachment[] {
  const own = attachments ?? rehydrateStoredAttachments(storedAttachments) ?? []
  // Earlier messages come with the next one, and with pictures it would be no command.
  if (isCompactCommand(message)) return own
  const earlier = rehydrateStoredAttachments(getEarlierPictures(managed, messageId)) ?? []
  // The earlier messages name them, behind the message's own files.
  return [...own, ...earlier.map((picture) => ({ ...picture, path: '', storedPath: undefined }))]
}

const SLASH_COMMAND = /^\s*\/[a-z][\w-]*(\s|$)/i

function buildPrompt(managed: ManagedSession, { message, options }: SentMessage): string {
  if (SLASH_COMMAND.test(message)) return message
  const prompt = options?.hidden ? markHiddenPrompt(message) : message
  return managed.wasInterrupted ? addInterruptionReminder(prompt) : prompt
}
