import { isRecord } from '@lumet/core/is-record'
import { createLogger } from '@lumet/core/scoped-logger'
import { getConfigDir } from '@lumet/shared/config/user-folder'
import { isContentHeldBack } from '@lumet/shared/config/workspaces/brought-content'
import { getSessionFilePath } from '@lumet/shared/sessions/session-folders'
import { loadSession } from '@lumet/shared/sessions/session-store'
import { HeldJson } from '@lumet/shared/utils/held-json'
import { toPortablePath } from '@lumet/shared/utils/paths'
import { existsSync, readFileSync, statSync } from 'node:fs'
import { join } from 'node:path'
import type { ManagedSession } from '../managed-session'
import type { SessionContext } from '../session-context'

const log = createLogger('unfinished-messages')

/** One that ended the server so often would do it again. */
const MAX_TRIES = 3

interface UnfinishedMessage {
  /** As it is stored: the home folder may have moved before the next server starts. */
  workspaceRoot: string
  sessionId: string
  /** How often a server has begun its turn. */
  tries: number
  /** The number of the user's folder in which it was noted. */
  folder?: string
}

type Notes = Record<string, UnfinishedMessage>

/**
 * Which messages of the user were taken and have no answer yet, by message id. It stands in the user's own folder: when
 * a server was killed, the next one goes on with these, and with nothing else that a session's file says, since session
 * folders come from elsewhere, too.
 */
export class UnfinishedMessages {
  private readonly path = join(getConfigDir(), 'unfinished-messages.json')
  private readonly file = new HeldJson<Notes>({
    path: this.path,
    isUsable: isRecord,
    parse: (stored) =>
      Object.fromEntries(
        Object.entries(isRecord(stored) ? stored : {}).filter(([, note]) => isNote(note)),
      ) as Notes,
    onUnreadable: (error) => log.warn('The unfinished messages are unknown for now:', error),
  })

  /** Counts up with each note, by message id. */
  private readonly order = new Map<string, number>()
  private count = 0

  /** Raises when that can't be stored: then the message was not taken. */
  note({ id, workspace }: ManagedSession, messageId: string): void {
    const workspaceRoot = toPortablePath(workspace.rootPath)
    const note = { workspaceRoot, sessionId: id, tries: 0, folder: readFolderNumber() }
    this.file.change((notes) => ({ ...notes, [messageId]: note }))
    this.order.set(messageId, ++this.count)
  }

  /**
   * Servers of before there were such notes left their waiting messages in the sessions' files only. Called before
   * anything is noted; later, the file is there.
   */
  takeOverWaiting(sessions: Iterable<ManagedSession>): void {
    if (existsSync(this.path)) return
    const found = [...sessions].flatMap(({ id, workspace: { rootPath: workspaceRoot } }) =>
      isContentHeldBack(workspaceRoot)
        ? []
        : findWaiting(workspaceRoot, id).map((messageId) => [
            messageId,
            { workspaceRoot: toPortablePath(workspaceRoot), sessionId: id, tries: 0 },
          ]),
    )
    this.tryToChange((notes) => ({ ...(Object.fromEntries(found) as Notes), ...notes }))
  }

  /** Whether it may go on by itself after the server was killed. */
  isNoted({ workspace }: ManagedSession, messageId: string): boolean {
    const note = this.file.get()[messageId]
    return note !== undefined && liesIn(note, workspace) && note.tries < MAX_TRIES
  }

  /** The user's folder was copied meanwhile, as to a new computer or from a backup: another server may have answered it. */
  isCopied(messageId: string): boolean {
    const folder = this.file.get()[messageId]?.folder
    return folder !== undefined && folder !== readFolderNumber()
  }

  canStore(): boolean {
    try {
      this.file.change((notes) => notes)
      return true
    } catch {
      return false
    }
  }

  noteTry(messageId: string): void {
    const note = this.file.get()[messageId]
    if (note) this.tryToChange((notes) => ({ ...notes, [messageId]: { ...note, tries: note.tries + 1 } }))
  }

  /** The session's turn is over, and all that was said in it; only what still waits stays noted. */
  endTurn(managed: ManagedSession): void {
    this.remove(this.listSaid(managed))
  }

  /** What the session's turn, or the last one, has dealt with: all but what waits for the next. */
  listSaid({ id, workspace, messageQueue, messagesInTransit }: ManagedSession): string[] {
    const waiting = new Set([
      ...messageQueue.map(({ messageId }) => messageId),
      ...[...messagesInTransit].map((message) => message.id),
    ])
    const isOver = ([messageId, note]: [string, UnfinishedMessage]): boolean =>
      note.sessionId === id && liesIn(note, workspace) && !waiting.has(messageId)
    return Object.entries(this.file.get())
      .filter(isOver)
      .map(([messageId]) => messageId)
  }

  /** Not what was noted again by then, since its turn runs once more. */
  async removeAfter(stored: Promise<unknown>, messageIds: string[]): Promise<void> {
    const last = this.count
    await stored
    this.remove(messageIds.filter((id) => (this.order.get(id) ?? 0) <= last))
  }

  remove(messageIds: string[]): void {
    if (messageIds.length === 0) return
    for (const id of messageIds) this.order.delete(id)
    try {
      this.file.shrink((notes) =>
        Object.fromEntries(Object.entries(notes).filter(([messageId]) => !messageIds.includes(messageId))),
      )
    } catch (error) {
      log.warn('The unfinished messages could not be stored:', error)
    }
  }

  renameSession(oldId: string, { id, workspace }: ManagedSession): void {
    const isMeant = (note: UnfinishedMessage): boolean => note.sessionId === oldId && liesIn(note, workspace)
    if (!Object.values(this.file.get()).some(isMeant)) return
    this.tryToChange((notes) =>
      Object.fromEntries(
        Object.entries(notes).map(([key, note]) => [key, isMeant(note) ? { ...note, sessionId: id } : note]),
      ),
    )
  }

  listSessionIds(): string[] {
    return [...new Set(Object.values(this.file.get()).map(({ sessionId }) => sessionId))]
  }

  /** A note too many costs a look at its session after a crash. */
  private tryToChange(next: (notes: Notes) => Notes): void {
    try {
      this.file.change(next)
    } catch (error) {
      log.warn('The unfinished messages could not be stored:', error)
    }
  }
}

const readFolderNumber = (): string | undefined =>
  statSync(getConfigDir(), { bigint: true, throwIfNoEntry: false })?.ino.toString()

function liesIn(note: UnfinishedMessage, { rootPath }: ManagedSession['workspace']): boolean {
  return toPortablePath(note.workspaceRoot) === toPortablePath(rootPath)
}

function findWaiting(workspaceRoot: string, sessionId: string): string[] {
  try {
    // Most files have none, and needn't be parsed.
    if (!readFileSync(getSessionFilePath(workspaceRoot, sessionId), 'utf8').includes('"isQueued":true'))
      return []
    const { messages = [] } = loadSession(workspaceRoot, sessionId) ?? {}
    return messages
      .filter(({ type, isQueued, isHidden }) => type === 'user' && isQueued && !isHidden)
      .map(({ id }) => id)
  } catch (error) {
    log.warn(`The waiting messages of session ${sessionId} are unknown:`, error)
    return []
  }
}

function isNote(value: unknown): boolean {
  return (
    isRecord(value) &&
    typeof value.workspaceRoot === 'string' &&
    typeof value.sessionId === 'string' &&
    typeof value.tries === 'number'
  )
}

/** Called at the start: the messages that a killed server left without an answer get one, whether anybody looks or not. */
export function resumeUnfinishedSessions({ unfinished, sessions, operations, log }: SessionContext): void {
  unfinished.takeOverWaiting(sessions.values())
  for (const id of unfinished.listSessionIds()) {
    const managed = sessions.get(id)
    if (!managed) continue
    void Promise.resolve(operations.ensureMessagesLoaded(managed)).catch((error: unknown) =>
      log.warn(`The waiting messages of session ${id} could not be read:`, error),
    )
  }
}
