import type { MessagingPlatform } from '@lumet/shared/protocol/messaging-types'
import { OpenMessages } from '@lumet/shared/utils/open-messages'
import { join } from 'node:path'
import type { StoredBinding } from '../bindings/binding-store'
import type { MessagingAdapter } from '../messaging-adapter'

/** By then, nobody waits for them any more, and many may have come together. */
const MAX_AGE_MS = 24 * 60 * 60_000

export const isFresh = ({ timestamp }: { timestamp: number }): boolean => Date.now() - timestamp < MAX_AGE_MS

/** For an answer that has arrived, or was refused. One whose way was cut is kept for the next connection. */
export type ForgetAnswer = (isStillToSend?: boolean) => void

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
  /** Those of an earlier run of the app, or of an earlier connection. */
  private readonly old: Set<UnsentAnswer>
  private isEnding = false

  constructor(folder: string) {
    this.stored = new OpenMessages(join(folder, 'unsent-answers.json'))
    this.old = new Set(this.stored.takeOld())
    this.dropStale()
  }

  private dropStale(): void {
    for (const answer of this.old) {
      if (isFresh(answer)) continue
      this.old.delete(answer)
      this.stored.remove(answer)
    }
  }

  add({ platform, channelId }: StoredBinding, text: string): ForgetAnswer {
    const answer = { platform, channelId, text, timestamp: Date.now() }
    this.stored.add(answer)
    return (isStillToSend) => this.settle(answer, isStillToSend)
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
  takeOld(platform: MessagingPlatform): { channelId: string; text: string; forget: ForgetAnswer }[] {
    this.dropStale()
    const answers = [...this.old].filter((answer) => answer.platform === platform)
    for (const answer of answers) this.old.delete(answer)
    return answers.map((answer) => ({
      ...answer,
      forget: (isStillToSend) => this.settle(answer, isStillToSend),
    }))
  }

  /** What fails from now on fails since the app ends, and is still to be sent. */
  end(): void {
    this.isEnding = true
  }

  private settle(answer: UnsentAnswer, isStillToSend = false): void {
    if (this.isEnding) return
    if (!isStillToSend) this.stored.remove(answer)
    // Unless its chat was disconnected since.
    else if (this.stored.find((stored) => stored === answer)) this.old.add(answer)
  }
}

/** Sends what the disk keeps, and then has it forgotten. */
export async function sendKept(
  adapter: MessagingAdapter,
  forget: ForgetAnswer[],
  send: () => Promise<void>,
): Promise<void> {
  let isStillToSend = false
  try {
    await send()
  } catch (error) {
    isStillToSend = !adapter.isConnected()
    throw error
  } finally {
    for (const each of forget) each(isStillToSend)
  }
}
