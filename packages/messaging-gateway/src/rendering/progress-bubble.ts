import type { Chat } from './chat-state'
import { tryEditMessage, writeWhole } from './sending'
import { sendKept } from './unsent-answers'

export const THINKING_LABEL = '💭 thinking…'

/** Has the bubble say what the agent does. A slow chat is spared what is outdated by then. */
export async function showStatus(chat: Chat, status: string): Promise<void> {
  const { adapter, binding, state, openBubbles } = chat
  const { bubble, outbox } = state
  bubble.isWanted = true
  await outbox.add(async () => {
    if (bubble.shown === status) return
    if (bubble.messageId === undefined) {
      try {
        const { messageId } = await adapter.sendText(binding.channelId, status)
        Object.assign(bubble, { messageId, shown: status })
        if (adapter.capabilities.messageEditing) {
          openBubbles?.add({ platform: binding.platform, channelId: binding.channelId, messageId })
        }
      } catch {
        // The next status tries again.
      }
    } else if (adapter.capabilities.messageEditing) {
      bubble.shown = status
      await tryEditMessage(chat, bubble.messageId, status)
    }
  }, 'status')
}

/** Something else says now what the agent did. */
export async function removeStatus({ adapter, binding, state, openBubbles }: Chat): Promise<void> {
  const { bubble, outbox } = state
  if (!bubble.isWanted || !adapter.deleteMessage) return
  state.bubble = {}
  await outbox.add(async () => {
    if (bubble.messageId === undefined) return
    await adapter.deleteMessage?.(binding.channelId, bubble.messageId)
    openBubbles?.remove(binding.channelId, bubble.messageId)
  })
}

/**
 * The answer takes the bubble's place, unless it would then stand above what was written since: there, nobody would look
 * for it. Without an answer the bubble stays as it is.
 */
export async function sendAnswer(chat: Chat): Promise<void> {
  const { adapter, binding, state, openBubbles } = chat
  const { bubble, outbox, forgetAnswer } = state
  const answer = state.answer.trim()
  state.answer = ''
  state.forgetAnswer = []
  state.bubble = {}
  if (!answer && !bubble.isWanted) return
  const { channelId } = binding
  await outbox.add(async () => {
    try {
      await sendKept(adapter, forgetAnswer, async () => {
        if (!answer) return
        const { messageId } = bubble
        const isBuried = messageId !== undefined && adapter.isNewest?.(channelId, messageId) === false
        await writeWhole(chat, answer, adapter.capabilities.messageEditing && !isBuried ? bubble : {})
        if (isBuried) await adapter.deleteMessage?.(channelId, messageId)
      })
    } catch (error) {
      if (bubble.messageId !== undefined) openBubbles?.leaveToNext(channelId, bubble.messageId)
      throw error
    }
    if (bubble.messageId !== undefined) openBubbles?.remove(channelId, bubble.messageId)
    // That of a chat which was away meanwhile.
    if (answer) await openBubbles?.removeOld(adapter, channelId)
  })
}
