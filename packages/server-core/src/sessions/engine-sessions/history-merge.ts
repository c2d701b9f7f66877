import type { SessionHistory } from '@lumet/shared/dadud/core/agent-types'
import { isLastingId } from '@lumet/shared/dadud/engine-transcript'
import { messageToStored } from '@lumet/shared/sessions/message-mapping'
import type { Message } from '@lumet/shared/sessions/message-types'
import {
  extractLastFinalMessageId,
  extractLastMessageRole,
  extractPreview,
} from '@lumet/shared/sessions/session-header'
import { applyAvailableCommandsSnapshot } from '../agents/available-commands'
import { isOrvanCanonicalManagedSession, type ManagedSession } from '../managed-session'
import type { SessionContext } from '../session-context'
import { extractImagePreviews, hasImagePreview, removeImagePreviews } from '../turns/image-previews'
import { findLegacyAttachments } from './legacy-attachments'
import { hasLocalState, isEngineHistoryId, isOlderThanEngineSession, selectOwnMessages } from './own-messages'

/** Takes over what the engine remembers of a session. `source` is for the log. */
export function applyEngineHistory(
  context: SessionContext,
  managed: ManagedSession,
  history: SessionHistory,
  source: string,
): void {
  const { messages, availableCommands = [], availableSkills, availableSkillDetails, tokenUsage } = history
  const snapshot = { availableCommands, availableSkills, availableSkillDetails }
  applyAvailableCommandsSnapshot(context, managed, snapshot, source)
  if (tokenUsage) managed.tokenUsage = tokenUsage
  managed.model ??= history.model ?? managed.firstModel
  for (const { id } of messages) managed.recordedMessageIds.add(id)
  if (messages.length === 0) return
  managed.messages = isOrvanCanonicalManagedSession(managed)
    ? addOwnMessages(context, managed, messages)
    : messages
  updateListFields(managed)
}

/** Messages from before the engine session first, then the engine's with what only the app knows of them. */
function addOwnMessages(context: SessionContext, managed: ManagedSession, history: Message[]): Message[] {
  const own = selectOwnMessages(managed)
  const known = new Set(history.map(({ id }) => id))
  // The first question may have been stopped before its engine session began, and its stop stays with it.
  const start = own.findIndex(
    (message) => known.has(message.id) || !isOlderThanEngineSession(managed, message),
  )
  const older = start < 0 ? own : own.slice(0, start)
  const local = own.slice(older.length)
  if (!own.some(hasLocalState)) {
    try {
      local.push(...findLegacyAttachments(managed, history))
    } catch (error) {
      context.log.warn(`Failed to infer legacy Orvan attachments for session ${managed.id}:`, error)
    }
  }
  return [...older, ...mergeLocalMessages(history, local, managed.sdkSessionId)]
}

/** Each local message is laid over the engine's message of the same id; the others keep their own place. */
export function mergeLocalMessages(
  history: readonly Message[],
  local: readonly Message[],
  engineSessionId?: string,
): Message[] {
  if (local.length === 0) return [...history]
  const byId = new Map(local.map((overlay) => [overlay.id, overlay]))
  const overlays = new Map(
    history.flatMap((message) => {
      const overlay = byId.get(message.id)
      return overlay?.role === message.role ? [[message, overlay] as const] : []
    }),
  )
  const placed = new Set(overlays.values())
  const isNamed = (message: Message): boolean => {
    const isOfEngine = isEngineHistoryId(message.id, engineSessionId)
    // The client names what the user says, and the engine all else.
    return isOfEngine === (message.role !== 'user') && isLastingId(message.id, engineSessionId)
  }
  const nameless = history.filter((message) => !overlays.has(message))
  const unplaced = local.filter((overlay) => !placed.has(overlay))
  const normalized = new Map([...normalizeAll(history), ...normalizeAll(local)])
  const unplacedNameless = unplaced.filter((overlay) => !isNamed(overlay))
  const pairs: { message: Message; overlay: Message; score: number }[] = []
  // Of two long histories there are millions, and hardly any of them match.
  for (const message of nameless) {
    for (const overlay of isNamed(message) ? unplacedNameless : unplaced) {
      const score = scoreMatch(message, overlay, normalized)
      if (score > 0) pairs.push({ message, overlay, score })
    }
  }
  pairs.sort((a, b) => b.score - a.score)
  for (const { message, overlay } of pairs) {
    if (overlays.has(message) || placed.has(overlay)) continue
    overlays.set(message, overlay)
    placed.add(overlay)
  }
  const merged = history.map((message) => {
    const overlay = overlays.get(message)
    return overlay ? mergeOrvanCanonicalVisualOverlay(message, overlay, normalized) : message
  })
  const end = history.at(-1)?.timestamp ?? 0
  return [...merged, ...placeRest(local, overlays, end)].sort((a, b) => a.timestamp - b.timestamp)
}

/** What the engine doesn't know, behind all that was said before it: the engine may have recorded that much later. */
function placeRest(
  local: readonly Message[],
  overlays: ReadonlyMap<Message, Message>,
  end: number,
): Message[] {
  const times = new Map([...overlays].map(([message, overlay]) => [overlay, message.timestamp]))
  let earliest = 0
  return local.flatMap((message) => {
    earliest = Math.max(earliest, times.get(message) ?? 0)
    if (times.has(message)) return []
    // It waits for the end of all that the engine knows. What came while it waited keeps its place.
    const start = message.isQueued ? Math.max(earliest, end) : earliest
    return { ...message, timestamp: Math.max(message.timestamp, start) }
  })
}

/** For records without an id. Mentions reach the engine in a form of its own, and white space may change on the way. */
function normalize(content: string): string {
  return removeImagePreviews(content)
    .replace(/\[skill:(?:[^\]:]*:)?([^\]:]+)\]/g, '@$1')
    .replace(/\s+/g, ' ')
    .trim()
}

type Normalized = ReadonlyMap<Message, string>

/** Every stop is told in the same words: the question before it says which one is meant. */
function normalizeAll(messages: readonly Message[]): [Message, string][] {
  let questionId = ''
  return messages.map((message) => {
    const { id, role, content } = message
    if (role === 'user') questionId = id
    return [message, role === 'info' ? `${questionId} ${content}` : normalize(content)]
  })
}

function scoreMatch(message: Message, overlay: Message, normalized: Normalized): number {
  if (message.role !== overlay.role) return 0
  const [a, b] = [normalized.get(message)!, normalized.get(overlay)!]
  if (message.role === 'info') return Number(a === b)
  const [shorter, longer] = a.length < b.length ? [a, b] : [b, a]
  const distance = Math.abs(message.timestamp - overlay.timestamp)
  let score = 0
  if (message.content === overlay.content) score += 500
  if (a && a === b) score += 400
  if (shorter.length >= 16 && longer.includes(shorter)) score += 250
  // Two different texts that the user sent are two messages, however close in time.
  const isOtherText = score === 0 && message.role === 'user' && b !== ''
  if (distance <= 30_000 && !isOtherText) score += 100 - Math.floor(distance / 1000)
  return score
}

function mergeOrvanCanonicalVisualOverlay(
  message: Message,
  overlay: Message,
  normalized: Normalized,
): Message {
  const merged = { ...message }
  // What the user wrote, without what the model was told of the files.
  if (message.role === 'user' && message.id === overlay.id) {
    return { ...merged, ...overlay, timestamp: message.timestamp, isQueued: false }
  }
  if (overlay.attachments?.length) merged.attachments = overlay.attachments
  if (!message.textElements?.length && overlay.textElements) merged.textElements = overlay.textElements
  if (!message.annotations?.length && overlay.annotations) merged.annotations = overlay.annotations
  if (!message.shownFiles?.length && overlay.shownFiles) merged.shownFiles = overlay.shownFiles
  const previews = extractImagePreviews(overlay.content)
  if (previews.length === 0 || hasImagePreview(message.content)) return merged
  const [a, b] = [normalized.get(message)!, normalized.get(overlay)!]
  const isSameText = !a || (b !== '' && (a.includes(b) || b.includes(a)))
  merged.content = isSameText ? overlay.content : [message.content.trimEnd(), ...previews].join('\n\n')
  return merged
}

function updateListFields(managed: ManagedSession): void {
  const { messages } = managed
  const stored = messages.map(messageToStored)
  const isCanonical = isOrvanCanonicalManagedSession(managed)
  const lastTime = messages.at(-1)!.timestamp
  managed.messageCount = isCanonical ? undefined : messages.length
  managed.preview = extractPreview(stored.filter((message) => !message.isHidden))
  if (isCanonical) managed.createdAt = messages[0]!.timestamp
  managed.lastMessageAt = lastTime
  managed.lastMessageRole = extractLastMessageRole(stored) ?? managed.lastMessageRole
  managed.lastUsedAt = isCanonical ? lastTime : Math.max(managed.lastUsedAt ?? 0, lastTime)
  managed.lastFinalMessageId = extractLastFinalMessageId(stored)
}
