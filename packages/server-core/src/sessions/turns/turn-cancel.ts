import { SESSIONS } from '@lumet/shared/protocol/contracts/sessions'
import type { EventOf } from '@lumet/shared/protocol/session-events'
import { foldEvent } from '@lumet/shared/sessions/fold-event'
import { pushEvents, pushToWriter } from '../event-push'
import type { ManagedSession, QueuedMessageEntry } from '../managed-session'
import { monotonic } from '../message-clock'
import type { SessionContext } from '../session-context'
import { giveBackAsDraft, keepWhileGivenBack } from './given-back-messages'
import { isCurrentTurn } from './processing-state'
import { describeInterruption } from './user-messages'

/** How long the agent's last words may take to come before the notice of the stop. */
const LAST_WORDS_MS = 250
const CANCEL_WATCHDOG_MS = 5000

/** Drops an accepted plan that waits for the compaction which ends here, and gives what was typed beside it. */
function withdrawPlan(managed: ManagedSession): Pick<QueuedMessageEntry, 'message'>[] {
  const { awaitingCompaction, draftInputSnapshot } = managed.pendingPlanExecution ?? {}
  if (!awaitingCompaction) return []
  managed.pendingPlanExecution = undefined
  return draftInputSnapshot ? [{ message: draftInputSnapshot }] : []
}

/** What waited goes back into one composer: that of the writer's page, or of the next one that opens. */
function tellOfInterruption(
  context: SessionContext,
  managed: ManagedSession,
  event: EventOf<'interrupted'>,
  writer: string | undefined,
): void {
  const { queuedMessages } = event
  if (!queuedMessages) return pushEvents(context, managed, event)
  const toldAll = { ...event, queuedMessages: undefined }
  if (!writer) {
    const files = event.withdrawn?.flatMap(({ attachments = [] }) => attachments)
    giveBackAsDraft(managed.id, queuedMessages, files)
    return pushEvents(context, managed, toldAll)
  }
  const workspaceId = managed.workspace.id
  const toldOthers = { ...toldAll, sessionId: managed.id, workspaceId }
  context.eventSink?.(SESSIONS.onSessionEvent, { to: 'workspace', workspaceId, exclude: writer }, toldOthers)
  pushToWriter(context, managed, writer, event)
}

/** The page that what waited goes back to when the stop comes from a messenger: best the one where it was written. */
function findWriter(
  { pickClient, originClients }: SessionContext,
  { id, workspace }: ManagedSession,
  queue: readonly QueuedMessageEntry[],
): string | undefined {
  const written = queue.findLast(({ eventClientId }) => eventClientId)
  return pickClient(workspace.id, written?.eventClientId ?? originClients.get(id))
}

/** The user's stop. Completes when clients know of it; the turn's end follows. */
export async function cancelProcessing(
  context: SessionContext,
  sessionId: string,
  silent = false,
  clientId?: string,
): Promise<void> {
  const managed = context.sessions.get(sessionId)
  if (!managed?.isProcessing) return
  context.log.info(`Cancelling processing for session: ${sessionId}${silent ? ' (silent)' : ''}`)
  const isRepeated = managed.stopRequested === true
  managed.tellOfStop?.()
  // What the engine was given can't be taken back.
  managed.dadud?.settleMidTurnMessages?.()
  // After a crash, a message may wait for an answer that stands in the engine's transcript already: it stays said.
  const queue: QueuedMessageEntry[] = managed.messageQueue.filter(
    ({ messageId = '' }) => !managed.recordedMessageIds.has(messageId),
  )
  if (isRepeated && managed.messageQueue.length === 0) return
  // An approval has the same id each time, and its plan waits for an answer again.
  for (const { options, optimisticMessageId = '' } of queue) {
    if (options?.planId) managed.takenMessageIds.delete(optimisticMessageId)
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
      queue.unshift(...withdrawPlan(managed))
      const options = { silent: silent || isRepeated, timestamp: monotonic() }
      const interrupted = describeInterruption(managed.messages, queue, options)
      managed.messages = foldEvent(managed.messages, interrupted)
      const returned = interrupted.withdrawn?.filter(({ isHidden }) => !isHidden) ?? []
      await keepWhileGivenBack(context, managed, returned)
      tellOfInterruption(context, managed, interrupted, clientId ?? findWriter(context, managed, queue))
      context.persist(managed)
      resolve(context.operations.flushSession(managed.id))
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
