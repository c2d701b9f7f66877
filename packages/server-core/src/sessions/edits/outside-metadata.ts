import type { SessionEventBody } from '@lumet/shared/protocol/session-events'
import { getOwnStatus } from '@lumet/shared/sessions/own-status'
import { sessionPersistenceQueue } from '@lumet/shared/sessions/persistence-queue'
import { getHeaderMetadataSignature } from '@lumet/shared/sessions/session-header'
import { changeStoredSession } from '@lumet/shared/sessions/session-store'
import type { SessionHeader } from '@lumet/shared/sessions/session-types'
import { isDeepStrictEqual } from 'node:util'
import { pushEvents } from '../event-push'
import { isOrvanCanonicalManagedSession, type ManagedSession } from '../managed-session'
import type { SessionContext } from '../session-context'

const FIELDS = ['labels', 'isFlagged', 'sessionStatus', 'name'] as const
type Field = (typeof FIELDS)[number]
type Metadata = Pick<SessionHeader, Field>

/** An edit of a session's file from outside, and what the session had when it came. */
export interface OutsideEdit {
  edited: Partial<Metadata>
  before: Metadata
}

/** The watcher reports every write of a session's file, our own too. */
export function receiveSessionHeader(
  context: SessionContext,
  managed: ManagedSession,
  header: SessionHeader,
): void {
  const edit = findOutsideEdit(managed, header)
  if (!edit) return
  const guardedFor = (managed._metadataWriteGuardUntil ?? 0) - Date.now()
  if (!managed.isProcessing && guardedFor <= 0)
    return void applyExternalSessionMetadata(context, managed, edit)
  const reason = guardedFor > 0 ? 'recent programmatic write' : 'processing active'
  context.log.info(`Deferred external metadata update for session ${managed.id} (${reason})`)
  managed.pendingExternalMetadata = edit
  // The end of a running turn applies the edit; without a turn nothing else would.
  setTimeout(() => {
    if (managed.isProcessing || managed.pendingExternalMetadata !== edit) return
    managed.pendingExternalMetadata = undefined
    applyExternalSessionMetadata(context, managed, edit)
  }, guardedFor).unref()
}

function findOutsideEdit(managed: ManagedSession, header: SessionHeader): OutsideEdit | undefined {
  const { rootPath } = managed.workspace
  const signature = getHeaderMetadataSignature(header)
  const written = sessionPersistenceQueue.getLastWrittenSignature(rootPath, managed.id)
  if (written === signature || sessionPersistenceQueue.isBeingReplaced(rootPath, managed.id, signature))
    return undefined
  const { labels, isFlagged, sessionStatus, name } = managed
  const before = { labels, isFlagged, sessionStatus, name }
  const base = written === undefined ? before : (JSON.parse(written) as Metadata)
  // Until the first write, a session may show another status than its file has: a default, or one that stands for its own.
  const isStatusSame = !header.sessionStatus || getOwnStatus(header) === getOwnStatus(managed)
  const now = written === undefined && isStatusSame ? { ...header, sessionStatus } : header
  const edited = FIELDS.filter((field) => !isSame(field, base, now)).map((field) => [field, now[field]])
  return edited.length === 0 ? undefined : { edited: Object.fromEntries(edited) as Partial<Metadata>, before }
}

function isSame(field: Field, a: Partial<Metadata>, b: Partial<Metadata>): boolean {
  if (field === 'labels') return isDeepStrictEqual(a.labels ?? [], b.labels ?? [])
  if (field === 'isFlagged') return Boolean(a.isFlagged) === Boolean(b.isFlagged)
  return a[field] === b[field]
}

/** Takes over what was edited and hasn't been changed here since. True when that changed anything. */
export function applyExternalSessionMetadata(
  context: SessionContext,
  managed: ManagedSession,
  { edited, before }: OutsideEdit,
): boolean {
  const changed = FIELDS.filter(
    (field) =>
      field in edited &&
      isSame(field, managed, before) &&
      !isSame(field, managed, edited) &&
      // The engine names such a session, not the header.
      !(field === 'name' && !edited.name && isOrvanCanonicalManagedSession(managed)),
  )
  if (changed.length === 0) return false
  Object.assign(managed, Object.fromEntries(changed.map((field) => [field, edited[field]])))
  pushEvents(context, managed, ...changed.map((field) => buildEvent(field, managed)))
  context.log.info(`External metadata change detected for session ${managed.id}`)
  writeMerged(context, managed)
  return true
}

function buildEvent(field: Field, managed: ManagedSession): SessionEventBody {
  const { labels = [], isFlagged, sessionStatus = '', name } = managed
  switch (field) {
    case 'labels':
      return { type: 'labels_changed', labels }
    case 'isFlagged':
      return { type: isFlagged ? 'session_flagged' : 'session_unflagged' }
    case 'sessionStatus':
      return { type: 'session_status_changed', sessionStatus }
    case 'name':
      return { type: 'name_changed', name }
  }
}

/** A plain write would prefer the file, and so undo what was changed here meanwhile. */
function writeMerged({ log }: SessionContext, managed: ManagedSession): void {
  changeStoredSession(managed.workspace.rootPath, managed.id, (session) => {
    const { labels, isFlagged, sessionStatus, name } = managed
    Object.assign(session, { labels, isFlagged, sessionStatus })
    if (!isOrvanCanonicalManagedSession(managed)) session.name = name
  }).catch((error: unknown) => log.error(`Failed to write session ${managed.id}:`, error))
}
