import { createLogger } from '@lumet/core/scoped-logger'
import { getTypedTexts, returnToDraft } from '@lumet/shared/config/drafts/session-drafts'
import type { Message, StoredAttachment } from '@lumet/shared/sessions/message-types'
import type { ManagedSession, SentMessage } from '../managed-session'
import type { SessionContext } from '../session-context'

const log = createLogger('given-back-messages')

/** By then, the window has stored what stands in its composer. */
const ARRIVAL_MS = 2000

/** Messages that go back to the composer stay in the session's file until they are there: the server may die. */
export async function keepWhileGivenBack(
  context: SessionContext,
  managed: ManagedSession,
  messages: readonly Message[],
): Promise<void> {
  if (messages.length === 0) return
  const kept = messages.map((message) => ({ ...message, isGivenBack: true }))
  const forget = (): void => {
    for (const message of kept) managed.messagesInTransit.delete(message)
  }
  for (const message of kept) managed.messagesInTransit.add(message)
  try {
    await context.operations.saveSession(managed, forget)
  } catch (error) {
    return log.warn(`What session ${managed.id} gives back could not be stored:`, error)
  }
  setTimeout(() => {
    forget()
    context.persist(managed)
  }, ARRIVAL_MS).unref()
}

/**
 * The window that takes back what somebody wrote: the one where it was written, or another one of theirs. What was
 * written on no page goes to whoever causes it to come back.
 */
export function findWindowOf(
  { pickClient, getWriter, originClients }: SessionContext,
  { id, workspace }: ManagedSession,
  { eventClientId, writer }: Pick<SentMessage, 'eventClientId' | 'writer'>,
  clientId: string | undefined,
): string | undefined {
  const present = pickClient(workspace.id, eventClientId ?? originClients.get(id), writer)
  if (eventClientId && present === eventClientId) return present
  // It may show another workspace.
  const isTheirs = !writer || (clientId && getWriter(clientId) === writer)
  return (isTheirs && clientId) || present
}

/** For when its writer has no window open: the next one finds it in the chat's composer. */
export function giveBackAsDraft(
  sessionId: string,
  texts: string[],
  files: StoredAttachment[] = [],
  writer?: string,
): void {
  const attachments = files.map(({ storedPath: path, name }) => ({ path, name }))
  try {
    returnToDraft(sessionId, { text: texts.join('\n\n'), attachments }, writer)
  } catch (error) {
    log.error(`What session ${sessionId} gives back could not be kept as a draft:`, error)
  }
}

/** After a crash: what reached the composer, or was sent again from there, is no part of the conversation any more. */
export function dropGivenBack(sessionId: string, messages: Message[]): Message[] {
  if (!messages.some(({ isGivenBack }) => isGivenBack)) return messages
  const draft = readDraft(sessionId)
  const said = messages.filter(({ role, isGivenBack }) => role === 'user' && !isGivenBack)
  const hasArrived = ({ content, timestamp }: Message): boolean =>
    content !== '' &&
    (hasParagraph(draft, content) ||
      said.some((later) => later.timestamp > timestamp && hasParagraph(later.content, content)))
  return messages.flatMap(({ isGivenBack, ...message }) =>
    isGivenBack && hasArrived(message) ? [] : [message],
  )
}

/** The composer puts what comes back into a paragraph of its own, behind which one may have typed on. */
const hasParagraph = (text: string, start: string): boolean => `\n\n${text}`.includes(`\n\n${start}`)

function readDraft(sessionId: string): string {
  try {
    return getTypedTexts(sessionId).join('\n\n')
  } catch (error) {
    log.warn(`Whether session ${sessionId} gave back what waited is unknown:`, error)
    return ''
  }
}
