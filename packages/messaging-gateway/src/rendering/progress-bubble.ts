import type { Chat } from './chat-state'
import { tryEditMessage, writeWhole } from './sending'

export const THINKING_LABEL = '💭 thinking…'

/** Has the bubble say what the agent does. A slow chat is spared what is outdated by then. */
export async function showStatus(chat: Chat, status: string): Promise<void> {
  const { adapter, binding, state } = chat
  const { bubble, outbox } = state
  bubble.isWanted = true
  await outbox.add(async () => {
    if (bubble.shown === status) return
    if (bubble.messageId === undefined) {
      try {
        bubble.messageId = (await adapter.sendText(binding.channelId, status)).messageId
        bubble.shown = status
      } catch {
        // The next status tries again.
      }
    } else if (adapter.capabilities.messageEditing) {
      bubble.shown = status
      await tryEditMessage(chat, bubble.messageId, status)
    }
  }, 'status')
}

/** The answer takes the bubble's place; without an answer it stays as it is. */
export async function sendAnswer(chat: Chat): Promise<void> {
  const { adapter, state } = chat
  const { bubble, outbox } = state
  const answer = state.answer.trim()
  state.answer = ''
  state.bubble = {}
  if (!answer) return
  await outbox.add(() => writeWhole(chat, answer, adapter.capabilities.messageEditing ? bubble : {}))
}
