import { isRecord } from '@lumet/core/is-record'
import { atomicWriteFileSync, readJsonFileSync } from './json-files'
import { mkdirSync } from 'node:fs'
import { dirname } from 'node:path'

/**
 * What is still to be done for chats, such as a message that no session has yet. Nobody else keeps it, so the disk does:
 * the next start goes on with it.
 */
export class OpenMessages<Message extends object> {
  private messages: Message[]
  private old: Message[]

  /** Without a path, nothing is kept. */
  constructor(private readonly path: string | undefined) {
    this.old = this.messages = readMessages(path)
  }

  /** Those of an earlier run of the app, the oldest first. */
  takeOld(): Message[] {
    const { old } = this
    this.old = []
    return old
  }

  find(isWanted: (message: Message) => boolean): Message | undefined {
    return this.messages.find(isWanted)
  }

  add(message: Message): void {
    if (this.messages.includes(message)) return
    this.messages = [...this.messages, message]
    this.save()
  }

  remove(message: Message | undefined): void {
    if (!message || !this.messages.includes(message)) return
    this.messages = this.messages.filter((other) => other !== message)
    this.save()
  }

  private save(): void {
    if (!this.path) return
    try {
      mkdirSync(dirname(this.path), { recursive: true })
      atomicWriteFileSync(this.path, JSON.stringify(this.messages), { mode: 0o600 })
    } catch {
      // Then only a crash within the next moments loses the message.
    }
  }
}

function readMessages<Message>(path: string | undefined): Message[] {
  try {
    const stored = path && readJsonFileSync(path)
    return Array.isArray(stored) ? (stored.filter(isRecord) as unknown as Message[]) : []
  } catch {
    return []
  }
}
