import type { Message } from './message-types'
import type { Session } from './session-projection'

export interface SessionRefreshResult {
  session: Session
  /** The page kept messages of its own, so it should ask the server again later. */
  preservedExistingMessages: boolean
}

/**
 * The server answers from the moment of the request, while events go on changing the page's copy: what only the page
 * may know newer stays as the page holds it.
 */
export function sessionFromFetch(
  existing: Session | undefined,
  fetched: Session,
  listedName?: string,
): Session {
  const name = fetched.name ?? existing?.name ?? listedName
  if (!existing) return { ...fetched, name }
  return {
    ...existing,
    name,
    // Lists leave them out, and a server that was started again knows no choice of before.
    model: fetched.model,
    llmConnection: fetched.llmConnection ?? existing.llmConnection,
    messages: fetched.messages,
    lacksMessages: fetched.lacksMessages,
    messageCount: fetched.messageCount ?? existing.messageCount,
    availableCommands: fetched.availableCommands ?? existing.availableCommands,
    availableSkills: fetched.availableSkills ?? existing.availableSkills,
    availableSkillDetails: fetched.availableSkillDetails ?? existing.availableSkillDetails,
    tokenUsage: fetched.tokenUsage ?? existing.tokenUsage,
    // The list of a server that was just started lacks them.
    enabledSourceSlugs: existing.enabledSourceSlugs ?? fetched.enabledSourceSlugs,
    sessionFolderPath: fetched.sessionFolderPath ?? existing.sessionFolderPath,
  }
}

/** Keeps what has streamed in since the server took its snapshot; a session at rest is as the server says. */
export function mergeSessionRefreshResult(
  existing: Session | undefined,
  fresh: Session,
): SessionRefreshResult {
  const held = existing?.messages ?? []
  const fetched = fresh.messages ?? []
  if (held.length === 0) return { session: fresh, preservedExistingMessages: false }
  if (fetched.length === 0) return { session: { ...fresh, messages: held }, preservedExistingMessages: true }
  const mayLackSome = fresh.isProcessing || existing?.isProcessing || fresh.lacksMessages
  if (!mayLackSome) return { session: fresh, preservedExistingMessages: false }
  if (fetched.length > held.length) {
    // The page was away for long. The server can't have yet what is on its way.
    const sent = held.filter((message) => isOnItsWay(message) && !fetched.some(({ id }) => id === message.id))
    return { session: { ...fresh, messages: [...fetched, ...sent] }, preservedExistingMessages: false }
  }
  return { session: { ...fresh, messages: mergeById(held, fetched) }, preservedExistingMessages: true }
}

const isOnItsWay = ({ role, isPending }: Message): boolean => role === 'user' && isPending === true

/** In the server's order: a message that waited may have come to its turn while the page heard nothing. */
function mergeById(held: readonly Message[], fetched: readonly Message[]): Message[] {
  const places = new Map(listKeys(fetched).flatMap((keys, place) => keys.map((key) => [key, place] as const)))
  const merged = [...fetched]
  /** What only the page has, by how many of the fetched ones stand before it. */
  const others: Message[][] = []
  let before = 0
  const known = new Set(held.map(({ id }) => id))
  const news = fetched.filter(({ id }) => !known.has(id))
  /** What the page has behind an edited question, the edit took away. */
  let isEdited = false
  for (const [i, keys] of listKeys(held).entries()) {
    const message = held[i]!
    const place = keys.flatMap((key) => places.get(key) ?? [])[0]
    if (place === undefined) {
      // What is on its way to the server comes behind all that it has.
      if (isOnItsWay(message)) isEdited = false
      if (!isEdited && !isOutdated(message, news))
        (others[isOnItsWay(message) ? fetched.length : before] ??= []).push(message)
      continue
    }
    if (message.role === 'user') isEdited = message.content !== fetched[place]!.content
    if (hasMoreStreamedText(message, fetched[place]!)) merged[place] = message
    before = Math.max(before, place + 1)
  }
  return [...(others[0] ?? []), ...merged.flatMap((message, i) => [message, ...(others[i + 1] ?? [])])]
}

/**
 * What the page would show for ever: a text of which it has heard the beginning only and the server has the whole under
 * another id, or a message that waited and was withdrawn meanwhile.
 */
function isOutdated(message: Message, news: readonly Message[]): boolean {
  const { role, isStreaming, isQueued, isPending, content, turnId } = message
  // A stop ends the streaming, also when the page hears of that before the whole.
  const isWhole = (each: Message) =>
    each.role === 'assistant' &&
    each.content.startsWith(content) &&
    (isStreaming || (turnId !== undefined && each.turnId === turnId))
  return role === 'assistant' ? news.some(isWhole) : isQueued === true && !isPending
}

/**
 * By which each message is known again. Only one text streams at once, under an id of the page's own; a tool's call
 * outlives the ids of messages; and a note has another id once the engine's history is read, but stands under the same
 * question.
 */
function listKeys(messages: readonly Message[]): string[][] {
  let questionId = ''
  return messages.map(({ id, role, content, toolUseId, isStreaming }) => {
    if (role === 'user') questionId = id
    if (role === 'info') return [id, `info ${questionId} ${content}`]
    if (toolUseId) return [id, `tool ${toolUseId}`]
    return isStreaming ? [id, 'streaming'] : [id]
  })
}

function hasMoreStreamedText(held: Message, fresh: Message): boolean {
  const areStreaming = [held, fresh].every((message) => message.role === 'assistant' && message.isStreaming)
  return areStreaming && fresh.content.length < held.content.length && held.content.startsWith(fresh.content)
}
