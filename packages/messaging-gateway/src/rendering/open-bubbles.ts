import type { MessagingPlatform } from '@lumet/shared/protocol/messaging-types'
import { OpenMessages } from '@lumet/shared/utils/open-messages'
import { join } from 'node:path'
import type { StoredBinding } from '../bindings/binding-store'
import type { MessagingAdapter } from '../messaging-adapter'

export const INTERRUPTED_LABEL = '⚠️ Response interrupted'

interface OpenBubble {
  platform: MessagingPlatform
  channelId: string
  messageId: string
}

/**
 * The messages that say what an agent does right now. The disk keeps them too, so that none goes on saying so after the
 * app was ended in the middle of an answer.
 */
export class OpenBubbles {
  private readonly stored: OpenMessages<OpenBubble>
  /** Those of an earlier run of the app. */
  private readonly old: Set<OpenBubble>
  /** The chats that hear by such a message that their answer was interrupted, or have heard it. */
  private readonly toldChats: Set<string>

  constructor(folder: string) {
    this.stored = new OpenMessages(join(folder, 'open-bubbles.json'))
    this.old = new Set(this.stored.takeOld())
    this.toldChats = new Set(Array.from(this.old, ({ channelId }) => channelId))
  }

  add(bubble: OpenBubble): void {
    this.stored.add(bubble)
  }

  remove(channelId: string, messageId: string): void {
    this.stored.remove(
      this.stored.find((bubble) => bubble.channelId === channelId && bubble.messageId === messageId),
    )
  }

  /** The answer waits for the next connection, and takes the message's place then. */
  leaveToNext(channelId: string, messageId: string): void {
    const bubble = this.stored.find((each) => each.channelId === channelId && each.messageId === messageId)
    if (bubble) this.old.add(bubble)
  }

  saysInterrupted(channelId: string): boolean {
    return this.toldChats.has(channelId)
  }

  /** For a chat that gets the answer after all. Never fails. */
  async removeOld(adapter: MessagingAdapter, channelId: string): Promise<void> {
    const bubbles = [...this.old].filter(
      (bubble) => bubble.platform === adapter.platform && bubble.channelId === channelId,
    )
    for (const bubble of bubbles) this.old.delete(bubble)
    this.toldChats.delete(channelId)
    for (const { messageId } of bubbles) {
      await adapter.deleteMessage?.(channelId, messageId).catch(() => {})
      this.remove(channelId, messageId)
    }
  }

  /** For chats that were disconnected: nobody tells them any more what the agent does. Never fails. */
  async removeLost(adapter: MessagingAdapter, bindings: StoredBinding[]): Promise<void> {
    const { platform } = adapter
    const isBound = ({ channelId }: OpenBubble) =>
      bindings.some((binding) => binding.platform === platform && binding.channelId === channelId)
    const lost = [...this.old].filter((bubble) => bubble.platform === platform && !isBound(bubble))
    for (const { channelId } of lost) await this.removeOld(adapter, channelId)
  }

  /** Never fails: a chat may be gone by now. */
  async endOld(adapter: MessagingAdapter): Promise<void> {
    for (const bubble of this.old) {
      const { platform, channelId, messageId } = bubble
      if (platform !== adapter.platform) continue
      this.old.delete(bubble)
      try {
        // An edit gives no sign, and what was written or asked since stands below it.
        await adapter.sendText(channelId, INTERRUPTED_LABEL)
        await adapter.deleteMessage?.(channelId, messageId)
      } catch {
        // The chat is gone.
      }
      this.remove(channelId, messageId)
    }
  }
}
