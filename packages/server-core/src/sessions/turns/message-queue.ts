import { generateMessageId } from '@lumet/shared/sessions/message-ids'
import type { Message } from '@lumet/shared/sessions/message-types'
import type { FileAttachment } from '@lumet/shared/utils/file-attachments'
import { isDeepStrictEqual } from 'node:util'
import { dataSourceOf, dataSourceOfTurn } from '../agents/warehouse-context'
import { applyEvent } from '../event-push'
import {
  getWorkingFolder,
  type ManagedSession,
  type QueuedMessageEntry,
  type SentMessage,
} from '../managed-session'
import { monotonic } from '../message-clock'
import type { SessionContext } from '../session-context'

export function buildMessageOfEntry(
  { messageId, message, storedAttachments, options }: QueuedMessageEntry,
  isQueued?: boolean,
): Message {
  return {
    id: messageId,
    role: 'user',
    content: message,
    timestamp: monotonic(),
    attachments: storedAttachments,
    textElements: options?.textElements,
    isQueued,
    isHidden: options?.hidden,
  }
}

/** The client's own id for the message is its id everywhere, so that sending it once more doesn't double it. */
export function getSentId({ options }: SentMessage): string | undefined {
  const { optimisticMessageId = '' } = options ?? {}
  return /^[\w-]{8,100}$/.test(optimisticMessageId) ? optimisticMessageId : undefined
}

/**
 * Before clients are told: whatever they see of a message stays true when the server dies at that moment. Raises when
 * it can't be stored.
 */
export async function writeAhead(
  context: SessionContext,
  managed: ManagedSession,
  message: Message,
): Promise<void> {
  const forget = (): void => void managed.messagesInTransit.delete(message)
  managed.messagesInTransit.add(message)
  await context.operations.saveSession(managed, forget)
  forget()
}

/** The user's message as a part of the conversation. */
export function addMessageOfEntry(
  context: SessionContext,
  managed: ManagedSession,
  entry: QueuedMessageEntry,
  isQueued?: boolean,
): void {
  const { optimisticMessageId, hidden } = entry.options ?? {}
  const message = buildMessageOfEntry(entry, isQueued)
  const status = isQueued ? 'queued' : 'accepted'
  applyEvent(context, managed, { type: 'user_message', message, status, optimisticMessageId })
  if (!isQueued && !hidden) managed.lastMessageRole = 'user'
}

/** Puts a message behind the running turn, and offers it to the agent for that turn. */
export function queueMessage(
  context: SessionContext,
  managed: ManagedSession,
  entry: QueuedMessageEntry,
): void {
  addMessageOfEntry(context, managed, entry, true)
  // One that has to wait for the turn's end keeps those behind it waiting.
  const isNext = managed.messageQueue.every((earlier) => earlier.midTurnPending)
  const midTurnPending = isNext && offerForRunningTurn(managed, entry)
  managed.messageQueue.push({ ...entry, midTurnPending })
  const when = midTurnPending ? 'mid-turn injection' : 'next turn'
  context.log.info(`Session ${managed.id} queued message for ${when}`)
  context.persist(managed)
}

function offerForRunningTurn(managed: ManagedSession, entry: QueuedMessageEntry): boolean {
  const { message, attachments = [], storedAttachments = [], messageId, options } = entry
  const hasLostAttachments = storedAttachments.length > 0 && attachments.length === 0
  if (hasLostAttachments || options?.missingFiles || !attachments.every(isInlineImage)) return false
  // It asks about other data than the turn does, or means files of another folder.
  if (!isDeepStrictEqual(dataSourceOfTurn(managed), dataSourceOf(managed))) return false
  if (managed.turnFolder && managed.turnFolder !== getWorkingFolder(managed)) return false
  const sent = { messageId, textElements: options?.textElements }
  return managed.dadud?.enqueueMidTurnMessage?.(message, attachments, sent) ?? false
}

/** The only kind of attachment that the engine takes during a turn. */
function isInlineImage({ mimeType, base64 }: FileAttachment): boolean {
  return mimeType.startsWith('image/') && Boolean(base64)
}

/** Another turn on the same words, ahead of all that waits: only a new one has the tools of the source. */
export function askAgainWithSource(
  context: SessionContext,
  managed: ManagedSession,
  { message, options, eventClientId, writer }: QueuedMessageEntry,
  sourceSlug: string,
): void {
  context.log.info(`Source "${sourceSlug}" activated, session ${managed.id} asks again`)
  const again = {
    messageId: generateMessageId(),
    message: `${message}\n\n[${sourceSlug} activated]`,
    options: {
      textElements: options?.textElements,
      hidden: options?.hidden,
      writtenAt: options?.writtenAt,
    },
    eventClientId,
    writer,
  }
  addMessageOfEntry(context, managed, again, true)
  managed.messageQueue.unshift(again)
  if (!options?.hidden) context.unfinished.note(managed, again.messageId)
  context.persist(managed)
}

/** The oldest waiting message, which now gets a turn of its own. */
export function takeNextMessage(
  context: SessionContext,
  managed: ManagedSession,
): QueuedMessageEntry | undefined {
  const entry = managed.messageQueue.shift()
  if (!entry) return undefined
  context.log.info(`Processing queued message for session ${managed.id}`)
  // One that the agent took and gave back was never a message of its own.
  if (!takeUp(context, managed, entry, 'processing')) addMessageOfEntry(context, managed, entry)
  return entry
}

/**
 * The message waits no longer: the agent took it into the running turn, or it starts a turn of its own. False when the
 * conversation has no such message.
 */
export function takeUp(
  context: SessionContext,
  managed: ManagedSession,
  entry: QueuedMessageEntry,
  status: 'accepted' | 'processing',
): boolean {
  const waiting = managed.messages.find(({ id }) => id === entry.messageId)
  if (!waiting) return false
  const { optimisticMessageId } = entry.options ?? {}
  const message: Message = { ...waiting, isQueued: false, timestamp: monotonic() }
  applyEvent(context, managed, { type: 'user_message', message, status, optimisticMessageId })
  return true
}

/**
 * The engine took these messages into the running turn, so they get none of their own. Until it has certainly recorded
 * them, the session's own file keeps them.
 */
export function acknowledgeDrainedMessages(
  context: SessionContext,
  managed: ManagedSession,
  ids: string[],
  isCertain: boolean,
): void {
  const taken = ids.flatMap((id) => {
    const index = managed.messageQueue.findIndex((entry) => entry.midTurnPending && entry.messageId === id)
    return index < 0 ? [] : managed.messageQueue.splice(index, 1)
  })
  if (taken.length < ids.length) {
    const matched = `${taken.length}/${ids.length}`
    context.log.warn(`Mid-turn drain acknowledgement matched ${matched} entries for session ${managed.id}`)
  }
  for (const entry of taken) {
    takeUp(context, managed, entry, 'accepted')
    if (isCertain) managed.recordedMessageIds.add(entry.messageId)
  }
  if (taken.length > 0) context.persist(managed)
}
