import type { ChannelBase } from '../base/channel-base'
import type { ChannelEnvelope } from '../envelope'
import { errorLine, logChannel, logId } from '../text/channel-log'
import { cutText } from '@lumet/core/cut-text'
import { sanitizeQuotedText, sanitizeSenderName } from '../text/sanitize-text'
import { writtenBefore } from '../text/written-before'
import { toWholeLimit, type HistoryEntry } from './group-history-store'

const GROUP_HISTORY_ENTRY_TEXT_LIMIT = 1000
const GROUP_HISTORY_ENTRY_METADATA_LIMIT = 256
const GROUP_HISTORY_CONTEXT_MARKER = '[Chat messages since your last reply - for context]'
const CURRENT_MESSAGE_MARKER = '[Current message - respond to this]'

/** All threads of a group share what was said in it. */
const groupHistoryKey = ({ chatId }: ChannelEnvelope) => chatId

function attempt<Result>(channel: ChannelBase, verb: string, chatId: string, work: () => Result) {
  try {
    return work()
  } catch (error) {
    logChannel(channel, `failed to ${verb} group history for chat ${logId(chatId)}: ${errorLine(error)}`)
    return undefined
  }
}

/** How many messages are kept for the chat; each level of the settings fills in what the one before leaves out. */
function groupHistoryLimit({ config }: ChannelBase, { isGroup, chatId }: ChannelEnvelope): number {
  if (!isGroup) return 0
  const own = Object.hasOwn(config.groups, chatId) ? config.groups[chatId] : undefined
  return toWholeLimit(
    own?.groupHistoryLimit ?? config.groups['*']?.groupHistoryLimit ?? config.groupHistoryLimit,
  )
}

/** Keeps a message that was not meant for the bot, if its sender may talk to the agent. */
export function recordPendingGroupHistory(channel: ChannelBase, envelope: ChannelEnvelope): void {
  const limit = groupHistoryLimit(channel, envelope)
  if (limit === 0 || envelope.text.trim() === '') return
  const cut = (text: string) => cutText(text, GROUP_HISTORY_ENTRY_METADATA_LIMIT)
  attempt(channel, 'record', envelope.chatId, () => {
    const senderId = cut(envelope.senderId)
    if (!channel.gate.isAllowed(senderId)) return
    const entry: HistoryEntry = {
      senderId,
      senderName: cut(envelope.senderName),
      text: cutText(envelope.text, GROUP_HISTORY_ENTRY_TEXT_LIMIT),
      ...(envelope.messageId !== undefined && { messageId: cut(envelope.messageId) }),
      timestamp: envelope.writtenAt ?? Date.now(),
    }
    channel.groupHistory.record(groupHistoryKey(envelope), entry, limit)
  })
}

/** What was said since the last answer; it is told once. */
export function drainPendingGroupHistory(channel: ChannelBase, envelope: ChannelEnvelope): HistoryEntry[] {
  const limit = groupHistoryLimit(channel, envelope)
  if (limit === 0) return []
  const drain = () => channel.groupHistory.drain(groupHistoryKey(envelope), limit)
  return attempt(channel, 'drain', envelope.chatId, drain) ?? []
}

/** A conversation that begins anew knows nothing of what was said before. */
export function clearPendingGroupHistory(channel: ChannelBase, envelope: ChannelEnvelope): void {
  attempt(channel, 'clear', envelope.chatId, () => {
    if (channel.config.sessionScope === 'single') channel.groupHistory.clearAll()
    else if (envelope.isGroup) channel.groupHistory.clear(groupHistoryKey(envelope))
  })
}

export function prependGroupHistoryContext(
  channel: ChannelBase,
  promptText: string,
  entries: HistoryEntry[],
): string {
  // Somebody may have been shut out meanwhile.
  const allowed = entries.filter(({ senderId }) => channel.gate.isAllowed(senderId))
  if (allowed.length === 0) return promptText
  const lines = allowed.map(({ senderName, senderId, text, timestamp }) => {
    const written = writtenBefore(timestamp)
    const line = `- [${sanitizeSenderName(senderName || senderId)}] ${sanitizeQuotedText(text, GROUP_HISTORY_ENTRY_TEXT_LIMIT)}`
    // "I am late" may be from last week.
    return written ? `${line} (${written})` : line
  })
  return [GROUP_HISTORY_CONTEXT_MARKER, ...lines, '', CURRENT_MESSAGE_MARKER, promptText].join('\n')
}
