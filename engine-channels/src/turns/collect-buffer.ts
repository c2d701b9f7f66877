import type { ChannelBase } from '../base/channel-base'
import type { ChannelEnvelope } from '../envelope'
import { findImages } from '../inbound/prompt-text'
import { errorLine, logChannel, logId } from '../text/channel-log'
import { questionOf } from './name-question'
import { callHook } from './task-events'

/** A message that waits for the running turn to end, with the prompt that was made of it. */
export interface CollectBufferEntry {
  text: string
  envelope: ChannelEnvelope
}

const messageIdsOf = (buffer: CollectBufferEntry[]) =>
  buffer.flatMap(({ envelope }) => (envelope.messageId === undefined ? [] : [envelope.messageId]))

export function bufferMessage(channel: ChannelBase, sessionId: string, entry: CollectBufferEntry): void {
  const buffer = channel.collectBuffers.get(sessionId) ?? []
  channel.collectBuffers.set(sessionId, [...buffer, entry])
  const { chatId, messageId } = entry.envelope
  callHook(
    channel,
    () => channel.onPromptBuffered(chatId, sessionId, messageId),
    `onPromptBuffered threw for session ${logId(sessionId)}`,
  )
}

export function isBuffered({ collectBuffers }: ChannelBase, envelope: ChannelEnvelope): boolean {
  return [...collectBuffers.values()].flat().some((entry) => entry.envelope === envelope)
}

/** Drops what waits for the session: all of it, or what `isDropped` names. */
export function dropCollectBuffer(
  channel: ChannelBase,
  sessionId: string,
  isDropped: (entry: CollectBufferEntry) => boolean = () => true,
): void {
  const waiting = channel.collectBuffers.get(sessionId) ?? []
  const dropped = waiting.filter(isDropped)
  if (dropped.length === 0) return
  keepWaiting(
    channel,
    sessionId,
    waiting.filter((entry) => !dropped.includes(entry)),
  )
  for (const { envelope } of dropped) channel.unanswered.remove(envelope)
  callHook(
    channel,
    () => channel.onPromptBufferDropped(dropped[0]!.envelope.chatId, sessionId, messageIdsOf(dropped)),
    `onPromptBufferDropped threw for session ${logId(sessionId)}`,
  )
}

function keepWaiting({ collectBuffers }: ChannelBase, sessionId: string, entries: CollectBufferEntry[]) {
  if (entries.length > 0) collectBuffers.set(sessionId, entries)
  else collectBuffers.delete(sessionId)
}

/**
 * Makes one turn of all that was written in a chat while another ran. What came from other chats of the same session
 * waits for the next, since an answer goes to one chat. `occasion` tells the log which.
 */
export function drainCollectBuffer(channel: ChannelBase, sessionId: string, occasion: string): void {
  // Their turn is the last sender's: whoever was taken off the list must neither hide in it nor cost the others theirs.
  dropCollectBuffer(channel, sessionId, ({ envelope }) => !channel.gate.isAllowed(envelope.senderId))
  const waiting = channel.collectBuffers.get(sessionId) ?? []
  const isNext = ({ envelope: { chatId, threadId } }: CollectBufferEntry) =>
    chatId === waiting[0]!.envelope.chatId && threadId === waiting[0]!.envelope.threadId
  const buffer = waiting.filter(isNext)
  const last = buffer.at(-1)
  if (!last) return
  keepWaiting(
    channel,
    sessionId,
    waiting.filter((entry) => !buffer.includes(entry)),
  )
  const messageIds = messageIdsOf(buffer)
  if (messageIds.length > 0)
    callHook(
      channel,
      () => channel.onPromptBufferDrained(last.envelope.chatId, sessionId, messageIds),
      `onPromptBufferDrained threw for session ${logId(sessionId)}`,
    )

  const envelope: ChannelEnvelope = {
    ...last.envelope,
    text: buffer.map(({ text }) => text).join('\n\n'),
    alreadyPrefixed: true,
    question: buffer.map((entry) => questionOf(entry.envelope)).join(' / '),
    // Their texts speak of the files already.
    attachments: buffer.flatMap((entry) =>
      findImages(entry.envelope).map((image) => ({ type: 'image' as const, ...image })),
    ),
  }
  for (const field of ['referencedText', 'imageBase64', 'imageMimeType'] as const) delete envelope[field]
  channel.markPreflighted(envelope)
  // Each part has been tried as a command. Joined, they could read as one that nobody wrote.
  channel.coalescedEnvelopes.add(envelope)
  channel.processInbound(envelope).catch((error: unknown) => {
    logChannel(
      channel,
      `dropped ${buffer.length} buffered message(s) ${occasion} for session ${logId(sessionId)} (last sender ${logId(envelope.senderId)}): ${errorLine(error)}`,
    )
    channel.apologize(envelope)
  })
  // Their turn waits for the answer in their place.
  for (const entry of buffer) channel.unanswered.remove(entry.envelope)
}
