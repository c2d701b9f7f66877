/*
 * Puts a session's messages together from two sources: the updates that the engine sent and the
 * transcript that it keeps on disk. The updates give the base list; slash commands and then the
 * other transcript messages are merged in by time, each step skipping what is already there. Text
 * elements are applied to the finished list, and usage, commands and the model are added beside
 * it. Each step hands its list to the next, so their order matters.
 */
import type { Message } from '../../../sessions/message-types'
import type { SessionHistory } from '../../core/agent-types'
import { getRecordedModel, isLastingId } from '../../engine-transcript'
import { normalizeOrvanAssistantText } from '../turns/assistant-text'
import { extractAvailableCommandsSnapshot } from '../session/available-commands'
import type { LooseRecord } from '../lenient-record'
import { loadSlashCommandInvocationMessages } from './slash-command-history'
import { extractLatestTokenUsage } from '../turns/token-usage'
import { loadOrvanTranscriptTelemetryMessages } from './transcript-history'
import { readTranscriptRecords } from './transcript-records'
import { applyOrvanTranscriptTextElements, readOrvanTranscriptTextElements } from './transcript-text-elements'
import { buildHistoryMessages } from './update-history'

export interface HistorySource {
  engineSessionId: string
  /** The session's updates, in the order in which they happened. */
  updates: LooseRecord[]
  /** Whether a turn of this engine session is running now. */
  isTurnRunning: boolean
  /**
   * Only passed on to the token usage.
   */
  contextWindow?: number
  debug: (text: string) => void
}

/** A session's messages from all that the engine keeps of it. */
export function buildSessionHistory(source: HistorySource): SessionHistory {
  const { engineSessionId, updates } = source
  // Read once and shared by all the steps below, so they work from the same state of the file.
  const records = readTranscriptRecords(engineSessionId, source.debug)
  let messages = buildHistoryMessages(engineSessionId, updates)
  messages = mergeSlashCommandMessages(messages, loadSlashCommandInvocationMessages(records, engineSessionId))
  messages = mergeTranscriptMessages(
    messages,
    loadOrvanTranscriptTelemetryMessages(records, engineSessionId, source.isTurnRunning),
    engineSessionId,
  )
  // Comes after both merges, so that messages which only the transcript knows can get their
  // elements too.
  messages = applyOrvanTranscriptTextElements(
    messages,
    readOrvanTranscriptTextElements(records, engineSessionId),
  )
  // Usage comes from the updates alone, while the model comes from the transcript alone; either is
  // left out when not found.
  const tokenUsage = extractLatestTokenUsage(updates, source.contextWindow)
  const model = getRecordedModel(records)
  return {
    messages,
    ...(model && { model }),
    ...extractAvailableCommandsSnapshot(updates),
    ...(tokenUsage && { tokenUsage }),
  }
}

function mergeSlashCommandMessages(messages: Message[], slashMessages: Message[]): Message[] {
  // Commands are compared with the existing messages only, not with one another, so the same
  // command run twice within seconds stays twice.
  const additions = slashMessages.filter(
    (slash) => !messages.some((message) => isSameSlashCommandMessage(message, slash)),
  )
  // At equal times the user's message goes first, so a command stands above its answer: for an
  // assistant a and a user b this gives 1 - 0 = 1, which puts b first.
  return insertByTime(messages, additions, (a, b) => Number(b.role === 'user') - Number(a.role === 'user'))
}

function isSameSlashCommandMessage(message: Message, slash: Message): boolean {
  const { role, content, timestamp } = message
  if (role !== slash.role || Math.abs(timestamp - slash.timestamp) > 10_000) return false
  // The engine's text gets the same clean-up here that it gets for display; without it, equal
  // answers could look different.
  const shown = role === 'assistant' ? normalizeOrvanAssistantText(content) : content
  return shown.trim() === slash.content.trim()
}

/** The transcript fills in the results and messages that the updates lack. */
function mergeTranscriptMessages(
  messages: Message[],
  transcriptMessages: Message[],
  engineSessionId: string,
): Message[] {
  // The loop below writes into tool messages, so it works on copies and leaves the caller's
  // objects alone. The map holds these same copies, which is how the changes reach the result.
  const merged = messages.map((message) => ({ ...message }))
  const toolsById = new Map(merged.filter((m) => m.toolUseId).map((m) => [m.toolUseId, m]))
  const isKnown = findSameMessages(merged, engineSessionId)
  const additions = transcriptMessages.filter((transcript) => {
    const tool = transcript.toolUseId ? toolsById.get(transcript.toolUseId) : undefined
    if (tool) {
      // An empty name doesn't replace the engine's, hence ||. Below, an empty result or an isError
      // of false is a real value and does replace it, hence ??.
      tool.toolName = transcript.toolName || tool.toolName
      tool.toolDisplayName = transcript.toolDisplayName || tool.toolDisplayName
      tool.toolResult = transcript.toolResult ?? tool.toolResult
      tool.toolStatus = transcript.toolStatus ?? tool.toolStatus
      tool.isError = transcript.isError ?? tool.isError
      return false
    }
    // A tool message that got this far matched no known call, so it is added without comparing
    // texts.
    return transcript.role === 'tool' || !isKnown(transcript)
  })
  return insertByTime(merged, additions)
}

/**
 * Text and time only tell where a record has no id. To compare each with each would hold up the server for seconds when a
 * chat of thousands of messages is opened.
 */
function findSameMessages(messages: Message[], engineSessionId: string): (message: Message) => boolean {
  const isNamed = ({ id }: Message): boolean => isLastingId(id, engineSessionId)
  const ids = new Set(messages.filter(isNamed).map(({ id }) => id))
  const textOf = ({ role, content }: Message): string => `${role} ${content}`
  // Messages of the same role and text share a list, so a lookup compares times within that list
  // alone.
  const byText = new Map<string, Message[]>()
  for (const message of messages) {
    // Tools are known by their calls.
    if (message.role === 'tool') continue
    const others = byText.get(textOf(message))
    if (others) others.push(message)
    else byText.set(textOf(message), [message])
  }
  return (message) => {
    const hasName = isNamed(message)
    if (hasName && ids.has(message.id)) return true
    const others = byText.get(textOf(message)) ?? []
    // Two messages that both have lasting ids, but different ones, stay apart even with equal text
    // and time. Otherwise up to one second counts as the same: 'Hi' at 0 and at 1000 ms match, at
    // 1001 they don't.
    return others.some(
      (other) => !(hasName && isNamed(other)) && Math.abs(other.timestamp - message.timestamp) <= 1000,
    )
  }
}

/** Sorting keeps the order of equals; a list without additions stays as the engine gave it. */
function insertByTime(
  messages: Message[],
  additions: Message[],
  compareEqualTimes: (a: Message, b: Message) => number = () => 0,
): Message[] {
  if (!additions.length) return messages
  // Existing messages stand before additions of the same time unless compareEqualTimes says
  // otherwise; it is asked only when the difference is 0. The spread keeps sort from reordering
  // the caller's array.
  return [...messages, ...additions].sort((a, b) => a.timestamp - b.timestamp || compareEqualTimes(a, b))
}
