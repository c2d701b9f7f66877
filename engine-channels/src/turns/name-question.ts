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
  const hasOthers = channel.unanswered
    .all()
    .some((one) => one.chatId === chatId && one.threadId === threadId && one.senderId !== senderId)
  if (!hasOthers) return answer
  return `> ${sanitizeQuotedText(questionOf(question), LONGEST_QUESTION).trim()}\n\n${answer}`
}
