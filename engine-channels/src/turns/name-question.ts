import type { ChannelBase } from '../base/channel-base'
import type { ChannelEnvelope } from '../envelope'
import { senderLabel } from '../inbound/prompt-text'
import { sanitizeQuotedText } from '../text/sanitize-text'

const LONGEST_QUESTION = 100
/** What an agent says that has nothing to say, such as "<noreply>". */
const TAG_ALONE = /^\s*<\w+>\s*$/

export function questionOf(envelope: ChannelEnvelope): string {
  return envelope.question ?? `${senderLabel(envelope)}: ${envelope.text}`
}

export const quoteQuestion = (envelope: ChannelEnvelope): string =>
  sanitizeQuotedText(questionOf(envelope), LONGEST_QUESTION).trim()

/** Others had their answer first, below which the one to these would look like another answer to them. */
const overtaken = new WeakSet<ChannelEnvelope>()

/**
 * What answers the question. While others wait for answers in the same group, it begins with that: whoever asked for June
 * must not take the figure of May for theirs.
 */
export function nameQuestion(
  channel: ChannelBase,
  question: ChannelEnvelope | undefined,
  answer: string,
): string {
  if (!question?.isGroup || TAG_ALONE.test(answer)) return answer
  const { chatId, threadId, senderId } = question
  const others = channel.unanswered
    .all()
    .filter((one) => one.chatId === chatId && one.threadId === threadId && one.senderId !== senderId)
  for (const other of others) overtaken.add(other)
  if (others.length === 0 && !overtaken.has(question)) return answer
  return `> ${quoteQuestion(question)}\n\n${answer}`
}
