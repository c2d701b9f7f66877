import type { Message } from '@lumet/shared/sessions/message-types'

/** What the agent says on the way to it is none. */
export function findLastAnswer(messages: readonly Message[]): Message | undefined {
  return messages.findLast(({ role, isIntermediate }) => role === 'assistant' && !isIntermediate)
}
