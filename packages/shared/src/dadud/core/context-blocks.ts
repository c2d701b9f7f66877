import type { ContextMessage } from './agent-types'

const MAX_RECOVERY_CHARS = 1000
const MAX_SEED_CHARS = 1200
const MAX_SEED_MESSAGES = 24
const MAX_SUMMARY_MESSAGE_CHARS = 500
const MAX_SUMMARY_CHARS = 12_000

const roleOf = (message: ContextMessage) => (message.type === 'user' ? 'User' : 'Assistant')

function formatMessages(messages: ContextMessage[], maxChars: number): string {
  return messages
    .map((message) => {
      const { content } = message
      const text = content.length > maxChars ? `${content.slice(0, maxChars)}...[truncated]` : content
      return `[${roleOf(message)}]: ${text}`
    })
    .join('\n\n')
}

/** Stands in front of the message when the engine's own record of the conversation is lost. Ends with an empty line. */
export function buildRecoveryContext(messages: ContextMessage[] = []): string | undefined {
  if (messages.length === 0) return undefined
  return `<conversation_recovery>
This session was interrupted and is being restored. Here is the recent conversation context:

${formatMessages(messages, MAX_RECOVERY_CHARS)}

Please continue the conversation naturally from where we left off.
</conversation_recovery>

`
}

export function buildBranchSeedContext(messages: ContextMessage[] = []): string | undefined {
  if (messages.length === 0) return undefined
  return `<branch_seed_context>
This is a branched conversation. The context below is the parent transcript up to the selected branch point.
Ignore and do not assume any parent messages that came after this cutoff.

${formatMessages(messages.slice(-MAX_SEED_MESSAGES), MAX_SEED_CHARS)}
</branch_seed_context>`
}

export function buildTransferredSessionContext(summary: string): string {
  return `<session_transfer_summary>
This session goes on from an earlier conversation, of which all or the beginning was summarized.
Use the summary below as prior context for the next turn.

${summary}
</session_transfer_summary>`
}

function buildConversationSummaryTranscript(messages: ContextMessage[]): string {
  return messages
    .map((message) => `${roleOf(message)}: ${message.content.slice(0, MAX_SUMMARY_MESSAGE_CHARS)}`)
    .join('\n\n')
    .slice(0, MAX_SUMMARY_CHARS)
}

export function buildConversationSummaryPrompt(messages: ContextMessage[]): string | undefined {
  if (messages.length === 0) return undefined
  return `Summarize this conversation concisely. Preserve: key decisions, ongoing tasks, technical context, and the user's current goal. Be specific, not generic.

${buildConversationSummaryTranscript(messages)}`
}

export async function generateConversationSummary(
  messages: ContextMessage[],
  runMiniCompletion: (prompt: string) => Promise<string | undefined>,
): Promise<string | undefined> {
  const prompt = buildConversationSummaryPrompt(messages)
  return prompt === undefined ? undefined : runMiniCompletion(prompt)
}
