import { isDeepStrictEqual } from 'node:util'

/** What a server acknowledged. A change whose answer never came may hold or not. */
export class Ledger {
  private readonly values = new Map<string, { stored: unknown; tried: unknown[] }>()
  /** By chat: texts of messages, and whether the server said that it has them. */
  readonly said = new Map<string, Map<string, boolean>>()

  /** Changes one value, one change at a time. */
  async change(key: string, value: unknown, apply: () => Promise<unknown>): Promise<void> {
    const entry = this.values.get(key) ?? { stored: undefined, tried: [] }
    this.values.set(key, entry)
    entry.tried.push(value)
    await apply()
    entry.stored = value
    entry.tried = []
  }

  async say(chat: string, text: string, send: () => Promise<unknown>): Promise<void> {
    const texts = this.said.get(chat) ?? new Map<string, boolean>()
    this.said.set(chat, texts)
    texts.set(text, false)
    await send()
    texts.set(text, true)
  }

  /** What is wrong with the value that stands there now. */
  check(key: string, now: unknown): string[] {
    const { stored, tried } = this.values.get(key) ?? { stored: undefined, tried: [] }
    if (stored === undefined || [stored, ...tried].some((value) => isDeepStrictEqual(value, now))) return []
    return [`${key}: ${JSON.stringify(now)} instead of ${JSON.stringify(stored)}`]
  }

  checkSaid(chat: string, texts: readonly string[]): string[] {
    return [...(this.said.get(chat) ?? [])].flatMap(([text, isAcknowledged]) => {
      const count = texts.filter((each) => each === text).length
      if (count === 1 || (count === 0 && !isAcknowledged)) return []
      return [`${chat}: "${text}" is there ${count} times${isAcknowledged ? '' : ' (not acknowledged)'}`]
    })
  }
}
