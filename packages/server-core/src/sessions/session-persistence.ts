import { messageToStored } from '@lumet/shared/sessions/message-mapping'
import { sessionPersistenceQueue } from '@lumet/shared/sessions/persistence-queue'
import {
  EMPTY_TOKEN_USAGE,
  pickSessionFields,
  SESSION_PERSISTENT_FIELDS,
} from '@lumet/shared/sessions/session-header'
import { requireSessionHeader } from '@lumet/shared/sessions/session-file'
import { getSessionFilePath } from '@lumet/shared/sessions/session-folders'
import { changeStoredSession } from '@lumet/shared/sessions/session-store'
import type { StoredSession } from '@lumet/shared/sessions/session-types'
import { setTimeout as wait } from 'node:timers/promises'
import { isDeepStrictEqual } from 'node:util'
import { selectOwnMessages } from './engine-sessions/own-messages'
import { isOrvanCanonicalManagedSession, type ManagedSession, type SessionFields } from './managed-session'
import type { SessionContext } from './session-context'

/** Queues a write; `flushManagedSession` waits for it. */
export function persistSession({ log }: SessionContext, managed: ManagedSession): void {
  if (managed.isDeleted) return
  try {
    if (managed.messagesLoaded) sessionPersistenceQueue.enqueue(toStoredSession(managed))
    else void writeChangedFields(log, managed)
  } catch (error) {
    log.error(`Failed to queue session ${managed.id} for persistence:`, error)
  }
}

/** A file is often locked for a moment only. */
const PAUSES_BETWEEN_TRIES_MS = [100, 300, 600]

/**
 * Completes once the session is in its file. What can't be stored is no change: `undo` takes it out of the record again,
 * and this raises.
 */
export async function saveSession(
  context: SessionContext,
  managed: ManagedSession,
  undo: () => void,
): Promise<void> {
  for (const pause of [...PAUSES_BETWEEN_TRIES_MS, undefined]) {
    try {
      return await writeNow(context, managed)
    } catch (error) {
      if (pause !== undefined) {
        await wait(pause)
        continue
      }
      undo()
      // The queue would try the record with the change again.
      if (!managed.messagesLoaded) sessionPersistenceQueue.cancel(managed.workspace.rootPath, managed.id)
      persistSession(context, managed)
      throw error
    }
  }
}

async function writeNow({ log }: SessionContext, managed: ManagedSession): Promise<void> {
  if (managed.isDeleted) return
  if (!managed.messagesLoaded) {
    // A file that can't be read now would count as none, and the change as made.
    requireSessionHeader(getSessionFilePath(managed.workspace.rootPath, managed.id))
    await writeChangedFields(log, managed)
  }
  await managed.fieldWrites
  if (managed.messagesLoaded) await sessionPersistenceQueue.save(toStoredSession(managed))
}

function toStoredSession(managed: ManagedSession): StoredSession {
  const session: StoredSession = {
    ...pickSessionFields({ ...managed, workspaceRootPath: managed.workspace.rootPath }),
    createdAt: managed.createdAt ?? Date.now(),
    lastUsedAt: Date.now(),
    messages: [...selectOwnMessages(managed), ...managed.messagesInTransit].map(messageToStored),
    tokenUsage: managed.tokenUsage ?? { ...EMPTY_TOKEN_USAGE },
  }
  return isOrvanCanonicalManagedSession(managed) ? withoutEngineFields(session, managed) : session
}

/** The engine knows these of its sessions; a copy of ours would grow old. */
const ENGINE_FIELDS = ['createdAt', 'lastUsedAt', 'lastMessageAt', 'workingDirectory', 'sdkCwd'] as const

export function withoutEngineFields(session: StoredSession, managed?: ManagedSession): StoredSession {
  const stripped: StoredSession = { ...session, isKeptByEngine: true }
  for (const field of listEngineFields(managed)) delete stripped[field]
  return stripped
}

/** A name or a folder that the engine hasn't accepted yet is ours alone. */
function listEngineFields(managed?: ManagedSession): (keyof SessionFields)[] {
  const isNameOfEngine = !managed || managed.name === managed.externalBackendSyncedTitle
  return [
    ...ENGINE_FIELDS.filter((field) => field !== 'workingDirectory' || !managed?.isFolderNew),
    ...(isNameOfEngine ? (['name'] as const) : []),
  ]
}

/** The file has more than a session whose messages were never loaded, so only what changed since may reach it. */
function writeChangedFields(log: SessionContext['log'], managed: ManagedSession): Promise<void> | undefined {
  const before = managed.writtenFields ?? { id: managed.id }
  const now = copyPersistedFields(managed)
  const fieldsOfEngine = isOrvanCanonicalManagedSession(managed) ? listEngineFields(managed) : []
  // An older name in the file would be taken for a new one at the next start.
  if (fieldsOfEngine.includes('name')) delete now.name
  const notOurs = ['workspaceRootPath', ...fieldsOfEngine.filter((field) => field !== 'name')]
  const changed = SESSION_PERSISTENT_FIELDS.filter(
    (field) => !notOurs.includes(field) && !isDeepStrictEqual(before[field as 'id'], now[field as 'id']),
  )
  if (changed.length === 0) return undefined
  managed.writtenFields = now
  const changes = pickFields(now, changed)
  const write = changeStoredSession(managed.workspace.rootPath, managed.id, (session) => {
    if (!managed.isDeleted) Object.assign(session, changes)
  })
  const settled = write.catch((error: unknown) => {
    log.error(`Failed to write session ${managed.id}:`, error)
    // So that the next write takes them along.
    managed.writtenFields = { ...managed.writtenFields, ...pickFields(before, changed) } as SessionFields
  })
  managed.fieldWrites = Promise.allSettled([managed.fieldWrites, settled])
  return write
}

function pickFields(fields: SessionFields, names: string[]): Partial<SessionFields> {
  return Object.fromEntries(names.map((name) => [name, fields[name as keyof SessionFields]]))
}

/** The later write of a session whose messages aren't loaded compares with this. */
export function copyPersistedFields(managed: ManagedSession): SessionFields {
  return structuredClone(pickSessionFields({ ...managed, workspaceRootPath: '' }))
}

/** Completes once the write was tried. One that fails is tried again later: whoever must know calls `saveSession`. */
export async function persistNow(context: SessionContext, managed: ManagedSession): Promise<void> {
  context.persist(managed)
  await flushManagedSession(managed)
}

/** Also what is changed meanwhile: whoever reads the file then would take back the change. */
export async function flushManagedSession(managed: ManagedSession): Promise<void> {
  let fieldWrites
  do {
    fieldWrites = managed.fieldWrites
    await fieldWrites
    await sessionPersistenceQueue.flush(managed.workspace.rootPath, managed.id)
  } while (managed.fieldWrites !== fieldWrites)
}

export async function flushAllSessions({ sessions }: SessionContext): Promise<void> {
  for (const managed of sessions.values()) await managed.fieldWrites
  await sessionPersistenceQueue.flushAll()
}
