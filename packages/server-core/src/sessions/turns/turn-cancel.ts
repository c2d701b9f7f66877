import { isFromMessenger } from '@lumet/messaging-gateway/messaging-adapter'
import { foldEvent } from '@lumet/shared/sessions/fold-event'
import { buildInterruptionNote } from '@lumet/shared/sessions/interruption-note'
import type { Message } from '@lumet/shared/sessions/message-types'
import { setImmediate } from 'node:timers/promises'
import { pushEvents, pushToClient } from '../event-push'
import type { ManagedSession, QueuedMessageEntry, SentMessage } from '../managed-session'
import { monotonic } from '../message-clock'
import type { SessionContext } from '../session-context'
import { persistNow } from '../session-persistence'
import { findWindowOf, giveBackAsDraft, keepWhileGivenBack } from './given-back-messages'
import { takeUp } from './message-queue'
import { returnToPlanMode } from './plan-approval'
import { isCurrentTurn } from './processing-state'
import { describeInterruption } from './user-messages'

/** How long the agent's last words may take to come before the notice of the stop. */
const LAST_WORDS_MS = 250
const CANCEL_WATCHDOG_MS = 5000

/** What goes back to a composer. What was typed beside a plan never was a message. */
type ReturnedMessage = SentMessage & Partial<QueuedMessageEntry>

/** Drops an accepted plan that waits for the compaction which ends here, and gives what was typed beside it. */
function withdrawPlan(context: SessionContext, managed: ManagedSession): SentMessage[] {
  const { awaitingCompaction, draftInputSnapshot, writer } = managed.pendingPlanExecution ?? {}
  if (!awaitingCompaction) return []
  managed.pendingPlanExecution = undefined
  returnToPlanMode(context, managed)
  return draftInputSnapshot ? [{ message: draftInputSnapshot, writer }] : []
}

/** What waited goes back to whoever wrote it: on a shared server, somebody else may have stopped the turn. */
function giveBack(
  context: SessionContext,
  managed: ManagedSession,
  messages: readonly Message[],
  queue: readonly ReturnedMessage[],
  clientId: string | undefined,
): void {
  const windows = new Map<string, ReturnedMessage[]>()
  for (const entry of queue) {
    const window = findWindowOf(context, managed, entry, clientId)
    if (window) windows.set(window, [...(windows.get(window) ?? []), entry])
    else {
      const { queuedMessages = [], withdrawn = [] } = describeInterruption(messages, [entry])
      const files = withdrawn.flatMap(({ attachments = [] }) => attachments)
      if (queuedMessages.length > 0) giveBackAsDraft(managed.id, queuedMessages, files, entry.writer)
    }
  }
  for (const [window, own] of windows) {
    const event = describeInterruption(messages, own)
    if (event.queuedMessages) pushToClient(context, managed, window, event)
  }
}

/** Somebody else has begun the running turn, and whoever asked for the stop had not seen it yet. */
function isForEarlierTurn(
  { originClients }: SessionContext,
  { id, messages, turnMessageId, writtenAt = 0 }: ManagedSession,
  clientId: string | undefined,
  waited: number,
  seenMessageIds: readonly string[],
): boolean {
  if (originClients.get(id) === clientId) return false
  const seen = messages.findIndex((message) => message.id === seenMessageIds[0])
  const turn = messages.findIndex((message) => message.id === turnMessageId)
  // A hidden message goes on with the work of the turn before.
  const begun = messages.findLastIndex(
    ({ role, isHidden }, index) => index <= turn && role === 'user' && !isHidden,
  )
  // One that was seen waiting would have gone back to its writer.
  if (seen >= 0 && begun >= 0) return begun > seen && !seenMessageIds.includes(messages[begun]!.id)
  // An older window. Clocks may differ, and a stop that has not waited always counts.
  return waited > 0 && writtenAt > Date.now() - waited
}

/** The user's stop. Completes when clients know of it; the turn's end follows. */
export async function cancelProcessing(
  context: SessionContext,
  sessionId: string,
  silent = false,
  clientId?: string,
  waited = 0,
  seenMessageIds: readonly string[] = [],
): Promise<void> {
  const managed = context.sessions.get(sessionId)
  if (managed?.messageLoad && !managed.isProcessing) {
    // What a killed server has left unanswered gets its turn as soon as the next one has read it.
    await managed.messageLoad.catch(() => {})
    await setImmediate()
  }
  if (!managed?.isProcessing) return
  if (isForEarlierTurn(context, managed, clientId, waited, seenMessageIds)) return
  context.log.info(`Cancelling processing for session: ${sessionId}${silent ? ' (silent)' : ''}`)
  const isRepeated = managed.stopRequested === true
  managed.tellOfStop?.()
  // What the engine was given can't be taken back.
  managed.dadud?.settleMidTurnMessages?.()
  // After a crash, a message may wait for an answer that stands in the engine's transcript already: it stays said.
  const isSaid = ({ messageId }: QueuedMessageEntry) => managed.recordedMessageIds.has(messageId)
  const queue: ReturnedMessage[] = managed.messageQueue.filter((entry) => !isSaid(entry))
  if (isRepeated && managed.messageQueue.length === 0) return
  for (const entry of managed.messageQueue.filter(isSaid)) takeUp(context, managed, entry, 'accepted')
  // An approval has the same id each time, and its plan waits for an answer again.
  for (const { options, messageId = '' } of queue) {
    if (!options?.planId) continue
    managed.takenMessageIds.delete(messageId)
    returnToPlanMode(context, managed)
  }
  const turn = managed.processingGeneration
  managed.messageQueue = []
  managed.stopRequested = true
  managed.wasInterrupted = true
  // Nothing of it goes on by itself, even when the server dies at this moment.
  context.unfinished.endTurn(managed)

  managed.stopTold = new Promise<void>((resolve) => {
    const tell = async () => {
      clearTimeout(timer)
      managed.tellOfStop = undefined
      queue.unshift(...withdrawPlan(context, managed))
      const { messages } = managed
      const interrupted = describeInterruption(messages, queue)
      if (!silent && !isRepeated) interrupted.message = buildInterruptionNote(monotonic())
      managed.messages = foldEvent(messages, interrupted)
      const returned = interrupted.withdrawn?.filter(({ isHidden }) => !isHidden) ?? []
      await keepWhileGivenBack(context, managed, returned)
      pushEvents(context, managed, { ...interrupted, queuedMessages: undefined })
      // Chats on messengers hear of theirs: in a composer, it would be sent a second time.
      const typed = queue.filter(({ messageId }) => !isFromMessenger(messageId))
      giveBack(context, managed, messages, typed, clientId)
      resolve(persistNow(context, managed))
    }
    const timer = setTimeout(() => void tell(), LAST_WORDS_MS)
    managed.tellOfStop = () => void tell()
  })
  managed.tellAgentOfMessage?.()
  managed.dadud?.forceAbort('user_stop')

  const watchdog = setTimeout(() => {
    if (!managed.stopRequested || !isCurrentTurn(managed, turn)) return
    context.log.warn('Generator did not complete after stop request, forcing cleanup')
    void context.operations.onProcessingStopped(sessionId, 'timeout')
  }, CANCEL_WATCHDOG_MS)
  watchdog.unref()
  await managed.stopTold
}
