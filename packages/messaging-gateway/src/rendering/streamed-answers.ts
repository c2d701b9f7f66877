import type { Chat, LiveMessage } from './chat-state'
import { getEditInterval, tryEditMessage, writeWhole } from './sending'
import { truncate } from './texts'
import { sendKept } from './unsent-answers'

/** The first piece posts a message; the others reach it by edits, as often as the platform likes. */
export async function streamPiece(chat: Chat, delta: string): Promise<void> {
  const { adapter, binding, state } = chat
  const { live, outbox } = state
  live.text += delta
  if (!adapter.capabilities.messageEditing || !live.text.trim()) return
  if (live.messageId) scheduleEdit(chat, live)
  if (live.isPosted) return
  live.isPosted = true
  await outbox.add(async () => {
    const text = visiblePart(chat, live)
    try {
      live.messageId = (await adapter.sendText(binding.channelId, text)).messageId
      live.shown = text
      scheduleEdit(chat, live)
    } catch {
      // The next piece tries again, and the whole text comes at the end in any case.
      live.isPosted = false
    }
  })
}

function scheduleEdit(chat: Chat, live: LiveMessage): void {
  if (live.editTimer || live.isFinished) return
  live.editTimer = setTimeout(() => {
    live.editTimer = undefined
    void chat.state.outbox.add(async () => {
      const text = visiblePart(chat, live)
      if (live.isFinished || text === live.shown) return
      if (await tryEditMessage(chat, live.messageId!, text)) live.shown = text
      scheduleEdit(chat, live)
    }, 'edit')
  }, getEditInterval(chat))
}

function visiblePart({ adapter }: Chat, { text }: LiveMessage): string {
  return truncate(text.trim(), adapter.capabilities.maxMessageLength)
}

/** Ends the message that is being written, so that what follows stands in the next one. */
export async function finishLiveMessage(chat: Chat, wholeText?: string): Promise<void> {
  const { adapter, binding, unsentAnswers } = chat
  const { live, outbox } = chat.state
  const text = (wholeText ?? live.text).trim()
  stopEdits(live)
  chat.state.live = { text: '' }
  if (!text) return
  const forget = unsentAnswers ? [unsentAnswers.add(binding, text)] : []
  await outbox.add(() => sendKept(adapter, forget, () => writeWhole(chat, text, live)))
}

export function stopEdits(live: LiveMessage): void {
  clearTimeout(live.editTimer)
  live.isFinished = true
}
