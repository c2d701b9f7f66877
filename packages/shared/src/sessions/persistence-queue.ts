import { open } from 'node:fs/promises'
import { setImmediate } from 'node:timers/promises'
import { debug } from '@lumet/core/scoped-logger'
import { passIfDriveCannot } from '../utils/json-files'
import { toPortablePath } from '../utils/paths'
import { replaceFile } from '../utils/replace-file'
import { diskFullError, tellIfDiskIsFull } from '../utils/storage-problems'
import { formatSessionFile, requireSessionHeader, setDamagedFileAside } from './session-file'
import { ensureSessionDir, getSessionFilePath, getSessionPath } from './session-folders'
import {
  createSessionHeader,
  EDITABLE_HEADER_FIELDS,
  getHeaderMetadataSignature,
  pickUnknownFields,
} from './session-header'
import type { SessionHeader, StoredSession } from './session-types'

const LONGEST_RETRY_DELAY_MS = 30_000

interface SessionWrites {
  pending?: { session: StoredSession; timer: NodeJS.Timeout }
  /** The write now running, after which the next one starts. */
  running?: Promise<void>
  /** A running write that nobody wants any more is not tried again when it fails. */
  cancelled?: boolean
  failures: number
  lastSignature?: string
  /** Of the header that still stands in the file while a write runs. */
  replacedSignature?: string
}

/**
 * Writes session files in the background: of a burst of records only the newest, and each in one step, so that the
 * file is always the old one or the new one. What someone else changed in the file's header since this queue's last
 * write is kept.
 *
 * Two workspaces may hold sessions of the same id, so a session is known by its folder.
 */
export class SessionPersistenceQueue {
  private readonly sessions = new Map<string, SessionWrites>()

  constructor(private readonly debounceMs = 500) {}

  /** The queue keeps the record itself until it is written: hand over a fresh one each time. */
  enqueue(session: StoredSession): void {
    this.schedule(this.writesOf(session.workspaceRootPath, session.id), session, this.debounceMs)
  }

  /**
   * Writes the pending record now, or waits for the write that is running. Never raises: a record that could not be
   * written stays pending. Whoever must know calls `save`.
   */
  async flush(workspaceRoot: string, sessionId: string): Promise<void> {
    await this.writePending(this.writesOf(workspaceRoot, sessionId)).catch(() => {})
  }

  /** Waits for a write that is running, and begins none. */
  async waitForWrite(workspaceRoot: string, sessionId: string): Promise<void> {
    await this.writesOf(workspaceRoot, sessionId).running?.catch(() => {})
  }

  /** Writes the record at once; raises when that fails, and still tries again later. */
  async save(session: StoredSession): Promise<void> {
    this.enqueue(session)
    await this.writePending(this.writesOf(session.workspaceRootPath, session.id))
  }

  /** Drops a pending record. The next write takes nothing over from the file. */
  cancel(workspaceRoot: string, sessionId: string): void {
    const writes = this.sessions.get(getSessionPath(workspaceRoot, sessionId))
    if (!writes) return
    if (writes.pending) {
      clearTimeout(writes.pending.timer)
      debug(`[PersistenceQueue] Cancelled pending write for session ${sessionId}`)
    }
    writes.pending = undefined
    writes.lastSignature = undefined
    writes.cancelled = writes.running !== undefined
  }

  async flushAll(): Promise<void> {
    const all = [...this.sessions.values()].map((writes) => this.writePending(writes).catch(() => {}))
    await Promise.all(all)
  }

  hasPending(workspaceRoot: string, sessionId: string): boolean {
    return this.getPending(workspaceRoot, sessionId) !== undefined
  }

  /** A record that is newer than the file. */
  getPending(workspaceRoot: string, sessionId: string): StoredSession | undefined {
    return this.sessions.get(getSessionPath(workspaceRoot, sessionId))?.pending?.session
  }

  isWriting(workspaceRoot: string, sessionId: string): boolean {
    return this.sessions.get(getSessionPath(workspaceRoot, sessionId))?.running !== undefined
  }

  /** Tells the queue's own write of a header from an outside edit. */
  getLastWrittenSignature(workspaceRoot: string, sessionId: string): string | undefined {
    return this.sessions.get(getSessionPath(workspaceRoot, sessionId))?.lastSignature
  }

  /** Whether such a header is only there until the running write is done. */
  isBeingReplaced(workspaceRoot: string, sessionId: string, signature: string): boolean {
    return this.sessions.get(getSessionPath(workspaceRoot, sessionId))?.replacedSignature === signature
  }

  get pendingCount(): number {
    return [...this.sessions.values()].filter((writes) => writes.pending).length
  }

  private writesOf(workspaceRoot: string, sessionId: string): SessionWrites {
    const folder = getSessionPath(workspaceRoot, sessionId)
    let writes = this.sessions.get(folder)
    if (!writes) this.sessions.set(folder, (writes = { failures: 0 }))
    return writes
  }

  private schedule(writes: SessionWrites, session: StoredSession, delayMs: number): void {
    clearTimeout(writes.pending?.timer)
    const timer = setTimeout(() => void this.writePending(writes).catch(() => {}), delayMs)
    // A full disk must not keep the process from ending.
    if (writes.failures > 0) timer.unref()
    writes.pending = { session, timer }
  }

  private async writePending(writes: SessionWrites): Promise<void> {
    while (writes.running) await writes.running.catch(() => {})
    if (!writes.pending) return
    const { session, timer } = writes.pending
    clearTimeout(timer)
    writes.pending = undefined
    writes.cancelled = false
    writes.running = this.writeOrRetryLater(writes, session).finally(() => {
      writes.running = undefined
      writes.replacedSignature = undefined
    })
    await writes.running
  }

  private async writeOrRetryLater(writes: SessionWrites, session: StoredSession): Promise<void> {
    const signatureBefore = writes.lastSignature
    try {
      await this.writeFile(writes, session)
      writes.failures = 0
    } catch (error) {
      console.error(`[PersistenceQueue] Failed to write session ${session.id}:`, error)
      tellIfDiskIsFull(error)
      if (!writes.cancelled) {
        writes.lastSignature = signatureBefore
        writes.failures += 1
        // A newer record makes the failed one needless.
        if (!writes.pending) this.schedule(writes, session, this.retryDelay(writes.failures))
      }
      throw error
    }
  }

  private retryDelay(failures: number): number {
    return Math.min(this.debounceMs * 2 ** failures, LONGEST_RETRY_DELAY_MS)
  }

  private async writeFile(writes: SessionWrites, session: StoredSession): Promise<void> {
    const folder = ensureSessionDir(session.workspaceRootPath, session.id)
    const path = getSessionFilePath(session.workspaceRootPath, session.id)
    const local = createSessionHeader(withPortablePaths(session))
    const onDisk = requireSessionHeader(path)
    const diskSignature = onDisk ? getHeaderMetadataSignature(onDisk) : undefined
    // An edit from outside is taken over, so that whoever watches the file still has to hear of it.
    const replaced = [undefined, diskSignature].includes(writes.lastSignature) ? diskSignature : undefined
    const header = chooseHeader(session.id, local, onDisk, writes.lastSignature)
    // Before the file changes, so that whoever watches it finds the signature of this very write.
    writes.lastSignature = getHeaderMetadataSignature(header)
    writes.replacedSignature = replaced

    const temporary = `${path}.tmp`
    const pieces: Buffer[] = []
    for (const piece of formatSessionFile(header, session.messages, folder)) {
      pieces.push(piece)
      if (pieces.length > 1) await setImmediate()
    }
    const size = pieces.reduce((total, piece) => total + piece.length, 0)
    const file = await open(temporary, 'w')
    try {
      const { bytesWritten } = await file.writev(pieces)
      if (bytesWritten !== size) throw diskFullError(path)
      // Without it, a power cut may leave the new name on an empty file.
      await file.datasync().catch(passIfDriveCannot)
    } finally {
      await file.close()
    }
    if (!onDisk) setDamagedFileAside(path)
    await replaceFile(temporary, path)
    debug(`[PersistenceQueue] Wrote session ${session.id}`)
  }
}

function withPortablePaths(session: StoredSession): StoredSession {
  return {
    ...session,
    workingDirectory: session.workingDirectory && toPortablePath(session.workingDirectory),
    sdkCwd: session.sdkCwd && toPortablePath(session.sdkCwd),
    formerFolders: session.formerFolders?.map(({ path, until }) => ({ path: toPortablePath(path), until })),
  }
}

/** After another writer's edit since this queue's last write, the file's editable fields win. */
function chooseHeader(
  sessionId: string,
  local: SessionHeader,
  onDisk: SessionHeader | null,
  lastSignature: string | undefined,
): SessionHeader {
  if (!onDisk) return local
  const diskSignature = getHeaderMetadataSignature(onDisk)
  const editedOutside = lastSignature !== undefined && diskSignature !== lastSignature
  if (diskSignature !== getHeaderMetadataSignature(local)) {
    debug(
      `[PersistenceQueue] Session ${sessionId} metadata mismatch detected (` +
        `${editedOutside ? 'disk preserved' : 'local preserved'}, previousSig=${lastSignature?.slice(0, 12) ?? '<none>'})`,
    )
  }
  const kept = { ...local, ...pickUnknownFields(onDisk) }
  if (!editedOutside) return kept
  return { ...kept, ...Object.fromEntries(EDITABLE_HEADER_FIELDS.map((field) => [field, onDisk[field]])) }
}

export const sessionPersistenceQueue = new SessionPersistenceQueue()
