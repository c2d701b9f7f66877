import type { MessagingPlatform } from '@lumet/shared/protocol/messaging-types'
import { OpenMessages } from '@lumet/shared/utils/open-messages'
import { join } from 'node:path'
import type { StoredBinding } from '../bindings/binding-store'

/** By then, nobody waits for them any more, and many may have come together. */
const MAX_AGE_MS = 24 * 60 * 60_000

interface UnsentAnswer {
  platform: MessagingPlatform
  channelId: string
  text: string
  timestamp: number
}

/**
 * Answers on their way into a chat, which may take long while the platform is out of reach or wants to be left alone. The
 * disk keeps them too, so that they arrive though the app ends meanwhile.
 */
export class UnsentAnswers {
  private readonly stored: OpenMessages<UnsentAnswer>
  /** Those of an earlier run of the app. */
  private readonly old: Set<UnsentAnswer>
  private isEnding = false

  constructor(folder: string) {
    this.stored = new OpenMessages(join(folder, 'unsent-answers.json'))
    const old = this.stored.takeOld()
    this.old = new Set(old.filter(({ timestamp }) => Date.now() - timestamp < MAX_AGE_MS))
    for (const answer of old) if (!this.old.has(answer)) this.forget(answer)
  }

  /** Gives the way to forget the answer, once it has arrived or was refused. */
  add({ platform, channelId }: StoredBinding, text: string): () => void {
    const answer = { platform, channelId, text, timestamp: Date.now() }
    this.stored.add(answer)
    return () => this.forget(answer)
  }

  /** Forgets those for chats that were disconnected. */
  keepOnly(bindings: StoredBinding[]): void {
    const isLost = ({ platform, channelId }: UnsentAnswer) =>
      !bindings.some((binding) => binding.platform === platform && binding.channelId === channelId)
    for (let lost = this.stored.find(isLost); lost; lost = this.stored.find(isLost)) {
      this.old.delete(lost)
      this.stored.remove(lost)
    }
  }

  /** Each with the way to forget it, the oldest first. */
  takeOld(platform: MessagingPlatform): { channelId: string; text: string; forget: () => void }[] {
    const answers = [...this.old].filter((answer) => answer.platform === platform)
    for (const answer of answers) this.old.delete(answer)
    return answers.map((answer) => ({ ...answer, forget: () => this.forget(answer) }))
  }

  /** What fails from now on fails since the app ends, and is still to be sent. */
  end(): void {
    this.isEnding = true
  }

  private forget(answer: UnsentAnswer): void {
    if (!this.isEnding) this.stored.remove(answer)
  }
}
