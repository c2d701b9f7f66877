import { isConnectionLoss } from '@lumet/shared/protocol/connection-state'
import { isDeepStrictEqual } from 'node:util'

/** A message that somebody sent. */
export interface Said {
  id: string
  /** What it may read: more than one while nobody knows whether it was changed. */
  texts: string[]
  isAcknowledged: boolean
  /** Somebody stopped the agent meanwhile: nobody has to answer the message. */
  isStopped?: boolean
}

/** What a server acknowledged. A change whose answer never came may hold or not. */
export class Ledger {
  private readonly values = new Map<string, { stored: unknown; tried: unknown[] }>()
  /** By chat. */
  readonly said = new Map<string, Said[]>()

  constructor(private readonly isGivenBack: (text: string) => boolean) {}

  /** Changes one value, one change at a time. */
  async change(key: string, value: unknown, apply: () => Promise<unknown>): Promise<void> {
    const entry = this.values.get(key) ?? { stored: undefined, tried: [] }
    this.values.set(key, entry)
    entry.tried.push(value)
    await apply()
    entry.stored = value
    entry.tried = []
  }

  /** Another chat may get the id of a deleted one. */
  forget(chat: string): void {
    this.said.delete(chat)
    for (const key of this.values.keys()) if (key.startsWith(`${chat} `)) this.values.delete(key)
  }

  async say(message: Said, send: () => Promise<unknown>): Promise<void> {
    await send()
    message.isAcknowledged = true
  }

  /** Says a message in other words. What the server refuses has changed nothing. */
  async edit(message: Said, text: string, send: () => Promise<unknown>): Promise<void> {
    const before = message.texts
    message.texts = [...before, text]
    try {
      await send()
      message.texts = [text]
    } catch (error) {
      if (!isConnectionLoss(error)) message.texts = before
      throw error
    }
  }

  /** What is wrong with the value that stands there now. */
  check(key: string, now: unknown): string[] {
    const { stored, tried } = this.values.get(key) ?? { stored: undefined, tried: [] }
    if (stored === undefined || [stored, ...tried].some((value) => isDeepStrictEqual(value, now))) return []
    return [`${key}: ${JSON.stringify(now)} instead of ${JSON.stringify(stored)}`]
  }

  checkSaid(chat: string, shown: readonly string[]): string[] {
    return (this.said.get(chat) ?? []).flatMap(({ texts, isAcknowledged }) => {
      const places = [...shown, ...texts.filter(this.isGivenBack)]
      const count = places.filter((each) => texts.includes(each)).length
      if (count === 1 || (count === 0 && !isAcknowledged)) return []
      return [
        `${chat}: "${texts.join('" or "')}" is there ${count} times${isAcknowledged ? '' : ' (not acknowledged)'}`,
      ]
    })
  }
}
