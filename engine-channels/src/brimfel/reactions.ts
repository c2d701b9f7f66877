import type { BrimfelOpenApi } from './open-api'

interface Reaction {
  conversationId: string
  messageId: string
  sessionId: string
}

/** Marks the messages that the agent works on. */
export class Reactions {
  private readonly active = new Map<string, Reaction>()

  constructor(private readonly api: BrimfelOpenApi) {}

  /** More than one hook tells of a turn: only the first counts, and only the first end. */
  start(reaction: Reaction): void {
    const key = keyOf(reaction)
    if (this.active.has(key)) return
    this.active.set(key, reaction)
    const { messageId, conversationId } = reaction
    void this.api.react('reply', messageId, conversationId).then(() => {
      // The turn was over before the sign came on.
      if (!this.active.has(key)) void this.api.react('recall', messageId, conversationId)
    })
  }

  stop(reaction: Pick<Reaction, 'conversationId' | 'messageId'>): void {
    if (this.active.delete(keyOf(reaction)))
      void this.api.react('recall', reaction.messageId, reaction.conversationId)
  }

  stopSession(sessionId: string): void {
    for (const reaction of [...this.active.values()])
      if (reaction.sessionId === sessionId) this.stop(reaction)
  }

  /** Leaves the signs where they are. */
  forgetAll(): void {
    this.active.clear()
  }
}

const keyOf = ({ conversationId, messageId }: Pick<Reaction, 'conversationId' | 'messageId'>) =>
  `${conversationId}:${messageId}`
