/*
 * Turns earlier messages into a tagged text for the model, either to restore a lost session or to
 * start a branch. Both builders share one formatter and give undefined for a missing or empty
 * list. Recovery takes every message that it is handed; a branch takes the last 24.
 */
import type { ContextMessage } from './agent-types'

/** Stands in front of a message whose engine session could not be resumed. */
export function buildRecoveryContext(messages: ContextMessage[] | undefined): string | undefined {
  if (!messages?.length) return undefined
  return `<conversation_recovery>
This session was interrupted and is being restored. Here is the recent conversation context:

${formatContextMessages(messages, 1000)}

Please continue the conversation naturally from where we left off.
</conversation_recovery>

`
}

/** Gives a branch the conversation that it starts from. */
export function buildBranchSeedContext(messages: ContextMessage[] | undefined): string | undefined {
  if (!messages?.length) return undefined
  return `<branch_seed_context>
This is a branched conversation. The context below is the parent transcript up to the selected branch point.
Ignore and do not assume any parent messages that came after this cutoff.

${formatContextMessages(messages.slice(-24), 1200)}
</branch_seed_context>`
}

function formatContextMessages(messages: ContextMessage[], maxLength: number): string {
  return messages
    .map(({ type, content }) => {
      // With a limit of 1000, a text of 1000 characters stays whole; one of 1001 is cut to 1000
      // and marked.
      const text = content.length > maxLength ? `${content.slice(0, maxLength)}...[truncated]` : content
      return `[${type === 'user' ? 'User' : 'Assistant'}]: ${text}`
    })
    .join('\n\n')
}
