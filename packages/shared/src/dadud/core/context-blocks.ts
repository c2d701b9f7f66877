import { resolveEngineSkillMentions } from '../../mentions/bracket-mentions'
import type { ContextMessage } from './agent-types'

const MIN_RECOVERY_CHARS = 1000
const RECOVERY_MESSAGES = 6
const MIN_SEED_CHARS = 1200
export const MAX_SEED_MESSAGES = 24
/** All that the user said, together: rules may well stand at the end of a long message. */
const MAX_USER_CHARS = 24_000
/** Of the last answers, together: the user may go on from the end of a long table. Earlier ones are cut. */
const MAX_ANSWERS_CHARS = 24_000
/** Of one call: a query is hardly longer, a file that was written may well be. */
const MAX_CALL_CHARS = 4000
const MAX_CALLS_CHARS = 24_000
const MIN_SUMMARY_CHARS = 500

/** With the time: "today" may have been last year. */
function nameSpeaker({ type, timestamp }: ContextMessage): string {
  const time = timestamp === undefined ? '' : `, ${new Date(timestamp).toISOString().slice(0, 16)} UTC`
  return `${type === 'user' ? 'User' : 'Assistant'}${time}`
}

/** How long each text may be so that all fit together. Short ones leave their share to the long. */
function findShare(texts: readonly string[], room: number): number {
  const lengths = texts.map(({ length }) => length).sort((a, b) => a - b)
  let left = room
  for (const [i, length] of lengths.entries()) {
    const share = Math.floor(left / (lengths.length - i))
    if (length > share) return share
    left -= length
  }
  return room
}

function formatMessages(told: ContextMessage[], minAnswerChars: number): string {
  // The skills that the user called there hold here, too.
  const messages = told.map((message) => ({
    ...message,
    content: resolveEngineSkillMentions(message.content),
  }))
  const words = messages.flatMap(({ type, content }) => (type === 'user' ? [content] : []))
  const maxUserChars = Math.max(minAnswerChars, findShare(words, MAX_USER_CHARS))
  let roomForAnswers = MAX_ANSWERS_CHARS
  let roomForCalls = MAX_CALLS_CHARS
  // The last answer first: it is the one that is asked about.
  return messages
    .toReversed()
    .map((message) => {
      const { type, calls = [] } = message
      const text = cutLong(
        message.content,
        type === 'user' ? maxUserChars : Math.max(minAnswerChars, roomForAnswers),
      )
      if (type === 'assistant') roomForAnswers -= text.length
      const behind = calls.map((call) => cutLong(call, MAX_CALL_CHARS)).join('\n')
      roomForCalls -= behind.length
      const isTold = behind && roomForCalls >= 0
      return `[${nameSpeaker(message)}]: ${text}${isTold ? `\n[Tool calls behind this answer:\n${behind}]` : ''}`
    })
    .toReversed()
    .join('\n\n')
}

const cutLong = (text: string, maxChars: number): string =>
  text.length > maxChars ? `${text.slice(0, maxChars)}...[truncated]` : text

/** Stands in front of the message when the engine's own record of the conversation is lost. Ends with an empty line. */
export function buildRecoveryContext(messages: ContextMessage[] = []): string | undefined {
  if (messages.length === 0) return undefined
  const older = buildOlderWords(messages, RECOVERY_MESSAGES)
  return `<conversation_recovery>
This session was interrupted and is being restored. Here is the recent conversation context:

${formatMessages(messages.slice(-RECOVERY_MESSAGES), MIN_RECOVERY_CHARS)}${older && `\n\n${older}`}

Please continue the conversation naturally from where we left off. What was asked above may already be done, wholly or in part: take it up again only if the message below wants that, and check first how far it got.
</conversation_recovery>

`
}

/** Also with no message: the parent's work for the one that is said anew is done. */
export function buildBranchSeedContext(messages?: ContextMessage[]): string | undefined {
  if (!messages) return undefined
  return `<branch_seed_context>
This is a branched conversation. The context below is the parent transcript up to the selected branch point.
Ignore and do not assume any parent messages that came after this cutoff.
What the parent has done in files, databases and elsewhere, before or after it, stays done: look before you repeat it.

${formatMessages(messages.slice(-MAX_SEED_MESSAGES), MIN_SEED_CHARS)}
</branch_seed_context>`
}

/** What the user said before the last messages, which are told whole: what they decided and forbade still holds. */
export function buildOlderWords(messages: ContextMessage[], lastCount = MAX_SEED_MESSAGES): string {
  const words = messages.slice(0, -lastCount).filter(({ type }) => type === 'user')
  if (words.length === 0) return ''
  return `Before the messages above, the user said:\n\n${formatMessages(words, 0)}`
}

export function buildTransferredSessionContext(summary: string): string {
  return `<session_transfer_summary>
This session goes on from an earlier conversation, of which all or the beginning was summarized.
Use the summary below as prior context for the next turn.

${summary}
</session_transfer_summary>`
}

export function buildConversationSummaryPrompt(
  messages: ContextMessage[],
  earlierSummary?: string,
): string | undefined {
  if (messages.length === 0) return undefined
  const said = messages.map(({ calls: _calls, ...message }) => message)
  const minAnswerChars = Math.min(MIN_SUMMARY_CHARS, Math.floor(MAX_ANSWERS_CHARS / messages.length))
  const earlier = earlierSummary ? `Summary of its beginning:\n${earlierSummary}\n\n` : ''
  return `Summarize this conversation concisely. Preserve: key decisions, figures with their dates, ongoing tasks, technical context, and the user's current goal. Be specific, not generic.

${earlier}${formatMessages(said, minAnswerChars)}`
}

export async function generateConversationSummary(
  messages: ContextMessage[],
  runMiniCompletion: (prompt: string) => Promise<string | undefined>,
  earlierSummary?: string,
): Promise<string | undefined> {
  const prompt = buildConversationSummaryPrompt(messages, earlierSummary)
  return prompt === undefined ? undefined : runMiniCompletion(prompt)
}
