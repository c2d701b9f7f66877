import { isCompactCommand } from '@lumet/shared/dadud/compact-command'
import type { Message, MessageTextElement } from '@lumet/shared/sessions/message-types'
import { applyEvent } from '../event-push'
import { isOlderThanEngineSession } from '../engine-sessions/own-messages'
import { findLastAnswer } from '../last-answer'
import { markEngineHistoryCurrent, type ManagedSession } from '../managed-session'
import { monotonic } from '../message-clock'
import { findMessageForContentUpdate } from '../message-loading'
import type { SessionContext } from '../session-context'
import { persistNow } from '../session-persistence'
import { replacePendingPlan } from '../turns/plan-approval'
import { claimTurn, isCurrentTurn } from '../turns/processing-state'
import { rehydrateStoredAttachments } from '../turns/stored-attachments'
import { runTurn } from '../turns/turn-runner'
import { checkMessageEdit, editUserMessage } from '../turns/user-messages'

/** Says the latest message in other words, and has its turn run again. What fails before that changes nothing. */
export async function updateMessageContent(
  context: SessionContext,
  sessionId: string,
  messageId: string,
  content: string,
  textElements?: MessageTextElement[],
  timeZone?: string,
): Promise<void> {
  const managed = context.sessions.get(sessionId)
  if (!managed) throw new Error(`Session ${sessionId} not found`)
  await context.operations.ensureMessagesLoaded(managed)
  if (managed.isProcessing) throw new Error('Cannot edit a message while the session is processing')
  const id = findMessageForContentUpdate(managed, messageId)?.message.id ?? messageId
  checkMessageEdit(managed.messages, id, content)

  // Other messages wait from here on, as behind any turn.
  const turn = claimTurn(context, managed)
  // A server that is just ending leaves its turn to the next one.
  managed.unheardMessageId = id
  try {
    const { attachments: storedAttachments } = managed.messages.find((message) => message.id === id)!
    const attachments = rehydrateStoredAttachments(storedAttachments)
    // The engine is about to forget the message: from now on our own file keeps it, also if the server dies.
    const wasRecorded = managed.recordedMessageIds.delete(id)
    await context.operations.saveSession(managed, () => {
      if (wasRecorded) managed.recordedMessageIds.add(id)
    })
    await rewindEngine(context, managed, id)
    // When its turn had just been stopped, the engine took note of it once more before.
    managed.recordedMessageIds.delete(id)
    if (!isCurrentTurn(managed, turn)) throw new Error('The edit was stopped')
    const edited = replaceMessage(context, managed, id, { content, textElements })
    const options = { textElements: edited.textElements, timeZone }
    const entry = { messageId: id, message: edited.content, attachments, storedAttachments, options }
    await persistNow(context, managed)
    // Not before: the next server would ask what the user has just taken back.
    noteUnfinished(context, managed, id)
    void runTurn(context, managed, { turn, entry })
  } catch (error) {
    context.log.warn(`Cannot update message ${id} in session ${managed.id}:`, error)
    if (isCurrentTurn(managed, turn)) await context.operations.onProcessingStopped(managed.id, 'error')
    throw error
  }
}

/** The change is made by now, whatever the disk says: without the note, only a crash leaves it unanswered. */
function noteUnfinished({ unfinished, log }: SessionContext, managed: ManagedSession, id: string): void {
  try {
    unfinished.note(managed, id)
  } catch (error) {
    log.warn(`The edited message ${id} is not noted as unfinished:`, error)
  }
}

/**
 * Runs the turn of the latest message once more, since it has failed. What the agent has done in it stays done: it goes
 * on from there.
 */
export async function retryMessage(
  context: SessionContext,
  sessionId: string,
  messageId: string,
): Promise<void> {
  const managed = context.sessions.get(sessionId)
  if (!managed) throw new Error(`Session ${sessionId} not found`)
  await context.operations.ensureMessagesLoaded(managed)
  const { message, index } = findMessageForContentUpdate(managed, messageId) ?? {}
  if (!message) throw new Error(`Message ${messageId} not found`)
  const { id, content, attachments: storedAttachments, textElements } = message
  // Somebody else asked for it a moment ago.
  const isLatest = !managed.messages.some(({ role }, i) => role === 'user' && i > index!)
  if (managed.isProcessing && isLatest) return
  const hasWorked = managed.messages.some(({ role }, i) => role === 'tool' && i > index!)
  if (!hasWorked) return updateMessageContent(context, sessionId, id, content, textElements)
  if (managed.isProcessing) throw new Error('The session is at work already')
  checkMessageEdit(managed.messages, id, content)

  context.unfinished.note(managed, id)
  const turn = claimTurn(context, managed)
  applyEvent(context, managed, { type: 'user_message', message, status: 'processing' })
  const entry = { messageId: id, message: content, storedAttachments, options: { textElements } }
  void runTurn(context, managed, { turn, entry })
}

/** To before the message. */
async function rewindEngine(
  context: SessionContext,
  managed: ManagedSession,
  messageId: string,
): Promise<void> {
  const agent = await context.operations.getOrCreateDadud(managed)
  if (!agent.rewindToUserTurn) throw new Error('This session backend does not support editing sent messages')
  await agent.rewindToUserTurn(messageId)
  // With its first message, the engine forgot what that brought along from elsewhere.
  const { messages, branchFromMessageId, recordedMessageIds, sdkSessionId } = managed
  const start = messages.findIndex(({ id }) => id === branchFromMessageId) + 1
  const isTold = (message: Message): boolean =>
    message.role === 'user' &&
    !isCompactCommand(message.content) &&
    // A copy has also what was said in the first chat.
    (message.id === messageId ||
      recordedMessageIds.has(message.id) ||
      !isOlderThanEngineSession(managed, message))
  if (sdkSessionId && messages.slice(start).find(isTold)?.id !== messageId) return
  managed.branchSeedApplied = false
  managed.transferredSessionSummaryApplied = false
  // Nor does it list a session in which nothing was said, and should it die now, nobody else would have the name.
  managed.externalBackendSyncedTitle = undefined
}

/** Gives the new one. */
function replaceMessage(
  context: SessionContext,
  managed: ManagedSession,
  messageId: string,
  text: Pick<Message, 'content' | 'textElements'>,
): Message {
  // Also those that a stop is about to give back.
  const waiting = managed.messages.filter(({ isQueued }) => isQueued)
  const timestamp = monotonic()
  const { length } = managed.messages
  const place = managed.messages.findIndex(({ id }) => id === messageId)
  const point = managed.messages.findIndex(({ id }) => id === managed.branchFromMessageId)
  // A message that a branch brought along begins it now.
  if (place > 0 && point >= place) managed.branchFromMessageId = managed.messages[place - 1]!.id
  const edited = editUserMessage(managed.messages, messageId, text, timestamp)
  applyEvent(context, managed, edited)
  const dropped = length - managed.messages.length - waiting.length
  managed.lastFinalMessageId = findLastAnswer(managed.messages)?.id
  // They stood behind the edited message, and went with all that did.
  for (const message of waiting) {
    applyEvent(context, managed, { type: 'user_message', message, status: 'queued' })
  }

  managed.lastMessageRole = 'user'
  managed.lastMessageAt = timestamp
  markEngineHistoryCurrent(managed)
  // An accepted plan still waits for a compaction that is tried again.
  if (!isCompactCommand(edited.message.content)) void replacePendingPlan(context, managed)
  context.log.info(`Updated message ${messageId} in session ${managed.id}; dropped ${dropped} stale messages`)
  return edited.message
}
