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
  const lostAnswers = findLostAnswers(messages)
  return messages.filter(
    (message) =>
      isOlderThanEngineSession(managed, message) ||
      hasLocalState(message) ||
      lostAnswers.has(message) ||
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
    if (!isInterruptionNote(message) || isEngineHistoryId(message.id, sdkSessionId)) continue
    stops.add(message)
    if (question) stops.add(question)
  }
  return stops
}

/** An answer is recorded at its end, which those that the engine was at when it died never had. */
function findLostAnswers(messages: readonly Message[]): Set<Message> {
  const lost = new Set<Message>()
  let unrecorded: Message[] = []
  for (const message of messages) {
    if (message.role === 'assistant') unrecorded.push(message)
    else if (isEngineDeath(message)) for (const answer of unrecorded) lost.add(answer)
    else unrecorded = []
  }
  return lost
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

export function hasLocalState({ attachments, annotations, content }: Message): boolean {
  return Boolean(attachments?.length || annotations?.length) || hasImagePreview(content)
}

/** The engine may have died before it heard what the user said. */
function isRecorded({ recordedMessageIds }: ManagedSession, { id, role, isQueued }: Message): boolean {
  return role !== 'user' || (!isQueued && recordedMessageIds.has(id))
}
