import { isCompactCommand } from '@lumet/shared/dadud/compact-command'
import { buildDeathNote, isInterruptionNote, lacksEnd } from '@lumet/shared/sessions/interruption-note'
import type { Message } from '@lumet/shared/sessions/message-types'
import { noteNews } from '../edits/read-state'
import { pushEvents } from '../event-push'
import type { ManagedSession } from '../managed-session'
import type { SessionContext } from '../session-context'
import { markCompactionComplete } from './plan-approval'

/** The home folder may be an old backup of one where all was answered, or things have changed since. */
const MAX_AGE_MS = 24 * 60 * 60_000

/**
 * Messages that waited for their turn when the server ended get it now, and so do those whose turn had not begun to
 * answer: all that this user's own server has noted, and nothing that only a session's file says.
 */
export function recoverQueue(context: SessionContext, managed: ManagedSession): void {
  const isInQueue = (id: string): boolean => managed.messageQueue.some(({ messageId }) => messageId === id)
  // Hidden ones are the system's own notes on a turn that is over; one in a file from elsewhere may say anything.
  managed.messages = managed.messages.filter(
    ({ id, isQueued, isHidden }) => !isQueued || !isHidden || isInQueue(id),
  )
  if (managed.isProcessing && !managed.isTurnStarting) return
  const answered = managed.messages.findLastIndex(({ role }) => role === 'assistant' || role === 'tool')
  const lastWord = managed.messages.findLast(
    ({ role, authStatus }) => role === 'plan' || role === 'user' || authStatus === 'pending',
  )
  // What waits behind a plan or a sign-in begins only with the user's answer to it.
  const isUserAsked = lastWord !== undefined && lastWord.role !== 'user'
  const isOpen = ({ id, role, isQueued }: Message, index: number): boolean =>
    role === 'user' &&
    (isQueued === true || index > answered) &&
    !isInQueue(id) &&
    context.unfinished.isNoted(managed, id)
  const open = managed.messages.filter(isOpen)
  // What begins now on a full disk would begin again with the next server.
  const isHeldBack = !isUserAsked && open.length > 0 && !context.unfinished.canStore()
  const oldest = isUserAsked ? 0 : isHeldBack ? Infinity : Date.now() - MAX_AGE_MS
  const isOld = ({ timestamp }: Message): boolean => timestamp <= oldest
  // The one whose turn ran goes first: the engine may have taken note of it after others had begun to wait.
  const waiting = open
    .filter((message) => !isOld(message))
    .sort((a, b) => Number(a.isQueued === true) - Number(b.isQueued === true))
  const ids = new Set(waiting.map(({ id }) => id))
  // By this note, whoever reads the chat sees that there is no answer, and the agent hears of it with the next message.
  managed.messages = managed.messages.flatMap((message, index, { [index + 1]: next }) =>
    isOld(message) && open.includes(message) && (next?.role ?? 'user') === 'user'
      ? [message, buildDeathNote(message.timestamp)]
      : message,
  )
  tellOfKilledTurn(context, managed, ids)
  const firstIndex = managed.messages.findIndex(({ id }) => ids.has(id))
  managed.messages = managed.messages
    // The engine noted that it was interrupted when the server was gone; now the turn goes on.
    .filter(({ role }, index) => firstIndex < 0 || index < firstIndex || role !== 'info')
    .map((message) =>
      (message.isQueued || ids.has(message.id)) && !isInQueue(message.id)
        ? { ...message, isQueued: ids.has(message.id) }
        : message,
    )
  if (waiting.length === 0) return
  context.log.info(`Recovering ${waiting.length} queued message(s) for session ${managed.id}`)
  managed.messageQueue.unshift(
    ...waiting.map(({ id, content, attachments, textElements, timestamp }) => ({
      message: content,
      messageId: id,
      isRecovered: true,
      storedAttachments: attachments,
      options: { textElements, writtenAt: timestamp },
    })),
  )
  if (isUserAsked) return
  setImmediate(() => context.operations.processNextQueuedMessage(managed.id))
}

/** Whoever asked from elsewhere doesn't see the session say that it was interrupted, and would wait for ever. */
function tellOfKilledTurn(
  context: SessionContext,
  managed: ManagedSession,
  waiting: ReadonlySet<string>,
): void {
  const said = context.unfinished
    .listSaid(managed)
    .filter((id) => !waiting.has(id) && managed.messages.some((message) => message.id === id))
  if (said.length === 0) return
  const start = managed.messages.findIndex(({ id }) => id === said.at(-1))
  const next = managed.messages.findIndex(({ role }, index) => index > start && role === 'user')
  const turn = managed.messages.slice(start, next < 0 ? undefined : next)
  context.unfinished.remove(said)
  if (turn.some(isInterruptionNote) || lacksEnd(turn)) {
    noteNews(context, managed)
    const { hasUnread } = managed
    pushEvents(context, managed, { type: 'complete', wasCutShort: true, wasKilled: true, hasUnread })
  } else if (
    isCompactCommand(managed.messages[start]!.content) &&
    turn.some(({ role }) => role === 'assistant')
  ) {
    // An accepted plan may wait for the word that it was over.
    void markCompactionComplete(context, managed.id).catch((error: unknown) =>
      context.log.warn(`The plan of session ${managed.id} still waits:`, error),
    )
  }
}
