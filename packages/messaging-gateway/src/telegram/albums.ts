import type { Message } from 'grammy/types'
import { setTimeout as wait } from 'node:timers/promises'

/** The parts of an album come within moments of each other. */
const QUIET_MS = 600

interface Album {
  messages: Message[]
  handled: Promise<void>
}

/** Pictures that are sent together come as a message each, of which one has the caption: they are one question. */
export class Albums {
  private readonly open = new Map<string, Album>()

  /** Handles an album's first message. The others are only done when that is. */
  join(message: Message | undefined, handle: () => Promise<void>): Promise<void> {
    const id = message?.media_group_id
    if (!message || !id) return handle()
    const known = this.open.get(id)
    if (known) {
      known.messages.push(message)
      return known.handled
    }
    const album: Album = { messages: [message], handled: Promise.resolve() }
    this.open.set(id, album)
    album.handled = handle().finally(() => {
      if (this.open.get(id) === album) this.open.delete(id)
    })
    return album.handled
  }

  /** All that belongs to the message, itself first. */
  async gather(message: Message): Promise<Message[]> {
    const id = message.media_group_id ?? ''
    const album = this.open.get(id)
    if (!album) return [message]
    for (let count = 0; count < album.messages.length;) {
      count = album.messages.length
      await wait(QUIET_MS)
    }
    // One that comes later stands for itself.
    this.open.delete(id)
    return album.messages
  }
}
