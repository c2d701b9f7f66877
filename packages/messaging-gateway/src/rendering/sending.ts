/*
 * Puts text into a chat, as new messages or by editing one that stands there, in pieces no longer
 * than the adapter allows. An edit refused for too many requests leaves a slower pace in the
 * chat's state, and the next edit is scheduled by it. An edit that succeeds clears that pace.
 */
import { errorText } from '@lumet/core/error-text'
import type { Chat } from './chat-state'
import { splitText } from './texts'

const DEFAULT_EDIT_INTERVAL_MS = 3500
const MAX_EDIT_INTERVAL_MS = 15_000
const BACKOFF_RESET_MS = 30_000

export async function sendText({ adapter, binding }: Chat, text: string): Promise<void> {
  // One after the other, to keep the order; if a piece fails, those after it are not sent.
  for (const piece of splitText(text, adapter.capabilities.maxMessageLength)) {
    await adapter.sendText(binding.channelId, piece)
  }
}

/** Brings a message to this text, or sends the text anew; what doesn't fit in one message follows in others. */
export async function writeWhole(
  chat: Chat,
  text: string,
  message: { messageId?: string; shown?: string },
): Promise<void> {
  const [first = '', ...others] = splitText(text, chat.adapter.capabilities.maxMessageLength)
  const isThere =
    message.messageId !== undefined &&
    (message.shown === first || (await tryEditMessage(chat, message.messageId, first)))
  const { adapter, binding } = chat
  // When the edit took the first piece, only the rest follows; otherwise all are sent anew, before
  // the old message is deleted, so a failed send leaves that one standing.
  for (const piece of isThere ? others : [first, ...others]) {
    await adapter.sendText(binding.channelId, piece)
  }
  // It would go on saying what is no longer so.
  if (!isThere && message.messageId !== undefined) {
    await adapter.deleteMessage?.(binding.channelId, message.messageId)
  }
}

/** False when the message still shows its old text. */
export async function tryEditMessage(chat: Chat, messageId: string, text: string): Promise<boolean> {
  const { adapter, binding, state } = chat
  try {
    await adapter.editMessage(binding.channelId, messageId, text)
    state.slowedDown = undefined
    return true
  } catch (error) {
    const reason = errorText(error)
    if (/429|Too Many Requests/.test(reason)) {
      // Refusals in a row give 7000, then 14000, then 15000 ms, where doubling would give 28000.
      const intervalMs = Math.min(getPace(chat) * 2, MAX_EDIT_INTERVAL_MS)
      state.slowedDown = { at: Date.now(), intervalMs }
    }
    // The message has this text already, so callers may treat it as edited.
    return reason.includes('message is not modified')
  }
}

export function getEditInterval(chat: Chat): number {
  // A configured 1000 ms becomes 3500; 5000 stays, until a refusal makes it 7000.
  return Math.max(chat.binding.config.editIntervalMs, getPace(chat))
}

function getPace({ state: { slowedDown } }: Chat): number {
  const isSlow = slowedDown && Date.now() - slowedDown.at < BACKOFF_RESET_MS
  return isSlow ? slowedDown.intervalMs : DEFAULT_EDIT_INTERVAL_MS
}
