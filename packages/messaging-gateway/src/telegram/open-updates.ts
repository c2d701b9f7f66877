import { isRecord } from '@lumet/core/is-record'
import { atomicWriteFileSync, readJsonFileSync } from '@lumet/shared/utils/json-files'
import type { Update } from 'grammy/types'
import { mkdirSync } from 'node:fs'
import { dirname } from 'node:path'

/**
 * What Telegram has handed over and no session has yet. Telegram keeps it no longer, so the disk does: the next start
 * goes on with it.
 */
export class OpenUpdates {
  private updates: Update[]
  private old: Update[]

  /** Without a path, nothing is kept. */
  constructor(private readonly path: string | undefined) {
    this.old = this.updates = readUpdates(path)
  }

  /** Those of an earlier run of the app, the oldest first. */
  takeOld(): Update[] {
    const { old } = this
    this.old = []
    return old
  }

  add(update: Update): void {
    if (this.updates.includes(update)) return
    this.updates = [...this.updates, update]
    this.save()
  }

  remove(update: Update): void {
    if (!this.updates.includes(update)) return
    this.updates = this.updates.filter((other) => other !== update)
    this.save()
  }

  private save(): void {
    if (!this.path) return
    try {
      mkdirSync(dirname(this.path), { recursive: true })
      atomicWriteFileSync(this.path, JSON.stringify(this.updates), { mode: 0o600 })
    } catch {
      // Then only a crash within the next moments loses the message.
    }
  }
}

function readUpdates(path: string | undefined): Update[] {
  try {
    const stored = path && readJsonFileSync(path)
    return Array.isArray(stored) ? (stored.filter(isRecord) as unknown as Update[]) : []
  } catch {
    return []
  }
}
