import { isCompactCommand } from '@lumet/shared/dadud/compact-command'
import {
  buildDeathNote,
  buildInterruptionNote,
  isInterruptionNote,
  lacksEnd,
} from '@lumet/shared/sessions/interruption-note'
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
  const messages = managed.messages.filter(
    ({ id, isQueued, isHidden }) => !isQueued || !isHidden || isInQueue(id),
  )
  managed.messages = messages
  if (managed.isProcessing && !managed.isTurnStarting) return
  const answered = messages.findLastIndex(({ role }) => role === 'assistant' || role === 'tool')
  const lastWord = messages.findLast(
    ({ role, authStatus }) => role === 'plan' || role === 'user' || authStatus === 'pending',
  )
  // What waits behind a plan or a sign-in begins only with the user's answer to it.
  const isUserAsked = lastWord !== undefined && lastWord.role !== 'user'
  const isOpen = ({ id, role, isQueued }: Message, index: number): boolean =>
    role === 'user' &&
    (isQueued === true || index > answered) &&
    !isInQueue(id) &&
    context.unfinished.isNoted(managed, id)
  const open = messages.filter(isOpen)
  // What begins now on a full disk would begin again with the next server.
  const isHeldBack = !isUserAsked && open.length > 0 && !context.unfinished.canStore()
  const oldest = isUserAsked ? 0 : isHeldBack ? Infinity : Date.now() - MAX_AGE_MS
  const waiting = open.filter(
    ({ id, timestamp }) => timestamp > oldest && (isUserAsked || !context.unfinished.isCopied(id)),
  )
  /** Nothing in the chat says yet that these have no answer. */
  const givenUp = messages.filter(
    (message, index, { [index + 1]: next }) =>
      open.includes(message) && !waiting.includes(message) && (next?.role ?? 'user') === 'user',
  )
  let isBehindWaiting = false

  managed.messages = messages.flatMap((message) => {
    // The engine noted that it was interrupted when the server was gone; now the turn goes on.
    if (message.role === 'info' && isBehindWaiting) return []
    if (message.role !== 'info') isBehindWaiting = waiting.includes(message)
    const isQueued = waiting.includes(message)
    const known =
      (message.isQueued || isQueued) && !isInQueue(message.id) ? { ...message, isQueued } : message
    // By this note, whoever reads the chat sees that there is no answer, and the agent hears of it with the next message.
    return givenUp.includes(message) ? [known, buildDeathNote(message.timestamp)] : known
  })
  tellOfKilledTurn(context, managed, { messages, waiting, givenUp })
  if (waiting.length === 0) return
  context.log.info(`Recovering ${waiting.length} queued message(s) for session ${managed.id}`)
  managed.messageQueue.unshift(
    ...waiting
      // The one whose turn ran goes first: the engine may have taken note of it after others had begun to wait.
      .sort((a, b) => Number(a.isQueued === true) - Number(b.isQueued === true))
      .map(({ id, content, attachments, textElements, timestamp }) => ({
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
  { messages, waiting, givenUp }: Record<'messages' | 'waiting' | 'givenUp', readonly Message[]>,
): void {
  const said = context.unfinished
    .listSaid(managed)
    .filter((said) => messages.some(({ id }) => id === said) && !waiting.some(({ id }) => id === said))
  if (said.length === 0) return
  const start = messages.findIndex(({ id }) => id === said.at(-1))
  const next = messages.findIndex(({ role }, index) => index > start && role === 'user')
  const turn = messages.slice(start, next < 0 ? undefined : next)
  context.unfinished.remove(said)
  const isNoted = givenUp.includes(turn[0]!) || turn.some(isInterruptionNote)
  if (isNoted || lacksEnd(turn)) {
    // Otherwise its last step would look like the end of the work.
    if (!isNoted) addNoteAfter(managed, turn.at(-1)!)
    noteNews(context, managed)
    const { hasUnread } = managed
    pushEvents(context, managed, { type: 'complete', wasCutShort: true, wasKilled: true, hasUnread })
  } else if (isCompactCommand(turn[0]!.content) && turn.some(({ role }) => role === 'assistant')) {
    // An accepted plan may wait for the word that it was over.
    void markCompactionComplete(context, managed.id).catch((error: unknown) =>
      context.log.warn(`The plan of session ${managed.id} still waits:`, error),
    )
  }
}

function addNoteAfter(managed: ManagedSession, { id, timestamp }: Message): void {
  managed.messages = managed.messages.flatMap((message) =>
    message.id === id ? [message, buildInterruptionNote(timestamp)] : [message],
  )
}
