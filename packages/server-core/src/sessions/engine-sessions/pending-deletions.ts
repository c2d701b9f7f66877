import { isRecord } from '@lumet/core/is-record'
import { createLogger } from '@lumet/core/scoped-logger'
import { getConfigDir } from '@lumet/shared/config/user-folder'
import { HeldJson } from '@lumet/shared/utils/held-json'
import { join } from 'node:path'

const log = createLogger('pending-deletions')

/**
 * The engine sessions that the user deleted and the engine still has, by id, with the time of their deletion. It may hang
 * or die at that moment, and its list would bring them back.
 */
export class PendingDeletions {
  private readonly file = new HeldJson<Record<string, number>>({
    path: join(getConfigDir(), 'pending-deletions.json'),
    isUsable: isRecord,
    parse: (stored) => (isRecord(stored) ? (stored as Record<string, number>) : {}),
    onUnreadable: (error) => log.warn('The pending deletions are unknown for now:', error),
  })

  /** When the engine deleted them, by the process's clock. */
  private readonly deletedAt = new Map<string, number>()

  /** Whether it is gone for the user, though the engine still named it in a list that it was asked for at that time. */
  has(engineSessionId: string, askedAt: number): boolean {
    return engineSessionId in this.file.get() || (this.deletedAt.get(engineSessionId) ?? 0) > askedAt
  }

  list(): string[] {
    return Object.keys(this.file.get())
  }

  add(engineSessionIds: string[]): void {
    if (engineSessionIds.length === 0) return
    const added = Object.fromEntries(engineSessionIds.map((id) => [id, Date.now()]))
    this.tryToChange((pending) => ({ ...pending, ...added }))
  }

  /** The user has deleted them, and what runs in them is about to end. */
  hide(engineSessionIds: string[]): void {
    for (const id of engineSessionIds) this.deletedAt.set(id, Infinity)
  }

  noteDeleted(engineSessionId: string): void {
    this.remove(engineSessionId)
    this.deletedAt.set(engineSessionId, performance.now())
  }

  remove(engineSessionId: string): void {
    this.deletedAt.delete(engineSessionId)
    if (!(engineSessionId in this.file.get())) return
    this.tryToChange(({ [engineSessionId]: _done, ...others }) => others)
  }

  /** On a full disk, too, sessions can be deleted. */
  private tryToChange(next: (pending: Record<string, number>) => Record<string, number>): void {
    try {
      this.file.change(next)
    } catch (error) {
      log.warn('The pending deletions could not be stored:', error)
    }
  }
}
