import { isLastingId } from '@lumet/shared/dadud/engine-transcript'
import { isEngineDeath, isInterruptionNote } from '@lumet/shared/sessions/interruption-note'
import type { Message, MessageRole } from '@lumet/shared/sessions/message-types'
import { isOrvanCanonicalManagedSession, type ManagedSession } from '../managed-session'
import { hasImagePreview } from '../turns/image-previews'

/** The roles whose messages the engine's transcript gives back, apart from notes such as an interruption. */
const ENGINE_ROLES: readonly MessageRole[] = ['user', 'assistant', 'tool', 'info']

/** What only the app knows, and so its session file has to keep: everything, unless the engine keeps the history. */
export function selectOwnMessages(managed: ManagedSession): Message[] {
  const messages = managed.messages.filter(({ role }) => role !== 'status')
  if (!isOrvanCanonicalManagedSession(managed)) return messages
  const stops = findStops(managed, messages)
  const cutAnswers = findCutAnswers(managed, messages)
  return messages.filter(
    (message) =>
      isOlderThanEngineSession(managed, message) ||
      hasLocalState(message) ||
      // The transcript has them only once the turn has come to its end.
      message.textElements?.length ||
      cutAnswers.has(message) ||
      // The engine tells of it only when it happens, or not at all.
      message.statusType === 'compaction_complete' ||
      message.infoLevel === 'warning' ||
      (!isEngineHistoryId(message.id, managed.sdkSessionId) &&
        (!ENGINE_ROLES.includes(message.role) || stops.has(message) || !isRecorded(managed, message))),
  )
}

/**
 * The notes of stops, each with the question by which it finds its place again. Of a stop that came before the engine was
 * at work, or after it, the engine tells nothing.
 */
function findStops({ sdkSessionId }: ManagedSession, messages: readonly Message[]): Set<Message> {
  const stops = new Set<Message>()
  let question: Message | undefined
  for (const message of messages) {
    if (message.role === 'user') question = message
    if (!isOwnStop(message, sdkSessionId)) continue
    stops.add(message)
    if (question) stops.add(question)
  }
  return stops
}

const isOwnStop = (message: Message, sdkSessionId: string | undefined): boolean =>
  isInterruptionNote(message) && !isEngineHistoryId(message.id, sdkSessionId)

/**
 * An answer is recorded at its end. Those that the engine was at when it died never had one, a full disk takes none, and
 * that of a stopped answer may come after the stop, whose note finds its place by it.
 */
function findCutAnswers({ sdkSessionId }: ManagedSession, messages: readonly Message[]): Set<Message> {
  const cut = new Set<Message>()
  let unrecorded: Message[] = []
  for (const message of messages) {
    if (message.role === 'assistant') unrecorded.push(message)
    else if (isEngineDeath(message)) for (const answer of unrecorded) cut.add(answer)
    else {
      const last = unrecorded.at(-1)
      const isNamed = last && isEngineHistoryId(last.id, sdkSessionId) && isLastingId(last.id, sdkSessionId)
      if (isNamed && (message.role === 'error' || isOwnStop(message, sdkSessionId))) cut.add(last)
      unrecorded = []
    }
  }
  return cut
}

/** So are the messages of a branch's parent, of an import, and from before the working folder changed. */
export function isOlderThanEngineSession(managed: ManagedSession, message: Message): boolean {
  const { engineHistoryStart, sdkSessionId } = managed
  return message.timestamp < (engineHistoryStart ?? 0) && !isEngineHistoryId(message.id, sdkSessionId)
}

/** Messages rebuilt from the engine's history have ids of this form. */
export function isEngineHistoryId(messageId: string, engineSessionId: string | undefined): boolean {
  return Boolean(engineSessionId) && messageId.startsWith(`orvan-${engineSessionId}-`)
}

export function hasLocalState({ attachments, annotations, shownFiles, content }: Message): boolean {
  return Boolean(attachments?.length || annotations?.length || shownFiles?.length) || hasImagePreview(content)
}

/** The engine may have died before it heard what the user said. */
function isRecorded({ recordedMessageIds }: ManagedSession, { id, role, isQueued }: Message): boolean {
  return role !== 'user' || (!isQueued && recordedMessageIds.has(id))
}
