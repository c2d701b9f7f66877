/*
 * Finds out whether a message wants the chat's memory extended, listed or cleared, and does it.
 * Fixed phrases are tried first, then a classifier if the host gives one. Clearing takes two
 * messages: a request, noted in the channel's `pendingClears`, and a confirmation by the same
 * person in the same place. After a change the chat's sessions are taken out of
 * `instructedSessions`, so that they don't go on with old facts.
 */
import { errorText } from '@lumet/core/error-text'
import type { ChannelBase } from '../base/channel-base'
import type { ChannelEnvelope } from '../envelope'
import { errorLine, logChannel } from '../text/channel-log'
import { sanitizePromptText } from '../text/sanitize-text'
import type { MemoryTarget } from './channel-memory'
import { parseChannelMemoryIntent, type MemoryIntent } from './memory-intents'

const CHANNEL_MEMORY_CLASSIFIER_MIN_CONFIDENCE = 0.7
const CHANNEL_MEMORY_CLASSIFIER_TRIGGER_RE =
  /记住|记得|记一下|记忆|忘掉|忘记|清空|清除|删除|保存|remember|memory|forget/i
const CLEAR_REQUEST_LIFETIME_MS = 300_000

export function channelMemoryTarget(
  channel: ChannelBase,
  { chatId, threadId }: Pick<ChannelEnvelope, 'chatId' | 'threadId'>,
): MemoryTarget {
  // An empty thread id is left out altogether, so it means the same as none.
  return { channelName: channel.name, chatId, ...(threadId && { threadId }) }
}

/** What the message asks of the chat's memory, if anything. */
export async function findMemoryIntent(
  channel: ChannelBase,
  text: string,
): Promise<MemoryIntent | undefined> {
  return parseChannelMemoryIntent(text) ?? (await classifyChannelMemoryIntent(channel, text))
}

/**
 * Gives nothing when the classifier is absent, switched off, unsure or failing; the message is
 * then treated as one without a memory request.
 */
async function classifyChannelMemoryIntent(
  channel: ChannelBase,
  text: string,
): Promise<MemoryIntent | undefined> {
  const { memoryIntentClassifier, channelMemory, config } = channel
  // Each question costs a call of the model.
  if (!memoryIntentClassifier || !channelMemory || config.memory?.classifyIntent === false) return undefined
  // Texts that begin with a slash or an exclamation mark, and those without any of the trigger
  // words, never reach the model.
  if (/^\s*[/!]/.test(text) || !CHANNEL_MEMORY_CLASSIFIER_TRIGGER_RE.test(text)) return undefined
  try {
    const { intent, confidence, memory } = await memoryIntentClassifier.classifyChannelMemoryIntent(text)
    // Written as a negation so that a confidence that is missing or NaN is refused too. Exactly
    // 0.7 is enough.
    if (!(confidence >= CHANNEL_MEMORY_CLASSIFIER_MIN_CONFIDENCE)) return undefined
    const fact = memory?.trim()
    // "remember" without a fact matches nothing below and ends as undefined.
    if (intent === 'remember' && fact) return { kind: 'remember', text: fact }
    if (intent === 'list') return { kind: 'list' }
    // Only a person confirms.
    if (intent === 'clear_all') return { kind: 'clear_request' }
  } catch (error) {
    logChannel(channel, `channel memory intent classifier failed: ${errorLine(error, 200)}`)
  }
  return undefined
}

/** Does what the message asks, and says so in the chat. */
export async function handleChannelMemoryIntent(
  channel: ChannelBase,
  envelope: ChannelEnvelope,
  intent: MemoryIntent,
  options: { skipPendingClear?: boolean } = {},
): Promise<void> {
  const reply = (text: string) => channel.reply(envelope, text)
  // Sender, chat and thread together, so nobody can confirm another's request. As JSON the parts
  // can't run into each other: "a" with "bc" differs from "ab" with "c".
  const clearKey = JSON.stringify([envelope.senderId, envelope.chatId, envelope.threadId ?? ''])
  if (intent.kind === 'clear_request') {
    channel.pendingClears.set(clearKey, Date.now() + CLEAR_REQUEST_LIFETIME_MS)
    return reply(
      'This clears channel memory for this chat. Say "确认清空记忆" or "confirm clear memory" to proceed.',
    )
  }
  const memory = channel.channelMemory
  if (!memory) return reply('Channel memory is not available.')
  const target = channelMemoryTarget(channel, envelope)

  // Undefined means that the work failed and the chat has already been told, so callers just
  // return. The work itself must therefore never give undefined when it succeeds.
  async function attempt<Result>(name: string, work: () => Promise<Result>): Promise<Result | undefined> {
    try {
      return await work()
    } catch (error) {
      logChannel(channel, `channel memory ${name} failed: ${errorLine(error, 200)}`)
      await reply(`Failed to ${name} channel memory: ${sanitizePromptText(errorText(error))}`)
      return undefined
    }
  }

  if (intent.kind === 'remember') {
    const isSaved = await attempt('save', async () => {
      await memory.appendChannelMemory(target, intent.text)
      // Appending gives no value, which would look like a failure.
      return true
    })
    if (!isSaved) return
    invalidateSessionContext(channel, envelope)
    return reply('Channel memory updated.')
  }
  if (intent.kind === 'list') {
    const facts = await attempt('read', () => memory.readChannelMemory(target))
    // Compared with undefined because an empty text is a good answer: there are no facts.
    if (facts === undefined) return
    return reply(facts.trim() === '' ? 'No channel memory saved.' : sanitizePromptText(facts.trim()))
  }
  // What is left is the confirmed clearing. With `skipPendingClear` it needs no earlier request.
  if (!options.skipPendingClear) {
    // Without a request this is 0, which is always past.
    const validUntil = channel.pendingClears.get(clearKey) ?? 0
    // Removed before the check, so one request serves for one confirmation, even if it has expired
    // or the clearing fails.
    channel.pendingClears.delete(clearKey)
    // A request made at 12:00 is good until just before 12:05.
    if (Date.now() >= validUntil) return reply('No pending clear request. Say "清空记忆" first.')
  }
  const result = await attempt('clear', () => memory.clearChannelMemory(target))
  if (!result) return
  invalidateSessionContext(channel, envelope)
  return reply(result.changed ? 'Channel memory cleared.' : 'No channel memory saved.')
}

/** The chat's sessions are told its facts anew with their next turn. */
function invalidateSessionContext(channel: ChannelBase, envelope: ChannelEnvelope) {
  const { channelName, chatId, threadId } = channelMemoryTarget(channel, envelope)
  // The sender isn't compared, since all who write in this chat or thread share its memory.
  const routes = channel.router
    .getAll()
    .filter(
      ({ target }) =>
        target.channelName === channelName &&
        target.chatId === chatId &&
        (target.threadId || undefined) === threadId,
    )
  for (const { sessionId } of routes) channel.instructedSessions.delete(sessionId)
  if (routes.length > 0) return
  // Reached only when no route matched; the router is then asked for the session of this very
  // message.
  const sessionId = channel.router.getSession(envelope)
  if (sessionId) channel.instructedSessions.delete(sessionId)
}
