import { existsSync, readdirSync, rmSync, statSync } from 'node:fs'
import { dirname, sep } from 'node:path'
import { debug } from '@lumet/core/scoped-logger'
import { loadStoredConfig } from '../config/global-config'
import { listStatuses, validateSessionStatus } from '../statuses/status-file'
import type { StatusCategory } from '../statuses/status-types'
import { expandPath } from '../utils/paths'
import { perf } from '../utils/performance-tracing'
import { isAbsent } from '../utils/regular-files'
import { sessionPersistenceQueue } from './persistence-queue'
import { getOwnStatus } from './own-status'
import { countPlanFiles } from './plan-files'
import { readSessionHeader, readSessionJsonl, requireSessionHeader } from './session-file'
import {
  ensureSessionDir,
  ensureSessionsDir,
  getExistingSessionIds,
  getSessionFilePath,
  getSessionPath,
  getSessionsPath,
} from './session-folders'
import { EMPTY_TOKEN_USAGE } from './session-header'
import { generateUniqueSessionId } from './session-ids'
import type { PersistedSessionFields, SessionHeader, SessionMetadata, StoredSession } from './session-types'

const DAY_MS = 24 * 60 * 60 * 1000

/** What was noted of a session that is deleted must not lead to a new one. */
const givenIds = new Set<string>()

/**
 * An id that no session of any workspace on this server has, since commands name a session by its id alone.
 */
export function generateSessionId(workspaceRoot: string, hint?: string): string {
  const workspaceRoots = [
    workspaceRoot,
    ...(loadStoredConfig()?.workspaces ?? []).map(({ rootPath }) => rootPath),
  ]
  const inUse = workspaceRoots.flatMap((root) => {
    try {
      return [...getExistingSessionIds(root)]
    } catch (error) {
      if (root === workspaceRoot) throw error
      debug('[sessions] Failed to list the sessions of another workspace:', root, error)
      return []
    }
  })
  const id = generateUniqueSessionId(new Set([...inUse, ...givenIds]), new Date(), hint)
  givenIds.add(id)
  return id
}

export interface CreateStoredSessionOptions extends Pick<
  PersistedSessionFields,
  'name' | 'workingDirectory' | 'enabledSourceSlugs' | 'hidden' | 'sessionStatus' | 'labels' | 'isFlagged'
> {
  slugHint?: string
  model?: string
  llmConnection?: string
}

/** A session's record as it was just made. The model and the connection are for the caller; no file keeps them. */
export interface CreatedSession extends PersistedSessionFields {
  model?: string
  llmConnection?: string
}

/** `onId` hears the id before anything of the session is stored. */
export async function createSession(
  workspaceRoot: string,
  options: CreateStoredSessionOptions = {},
  onId?: (id: string) => void,
): Promise<CreatedSession> {
  const { slugHint, ...fields } = options
  ensureSessionsDir(workspaceRoot)
  const id = generateSessionId(workspaceRoot, slugHint ?? options.name)
  // The folder takes the id before anyone else can be given it.
  const folder = ensureSessionDir(workspaceRoot, id)
  onId?.(id)
  const now = Date.now()
  const session: CreatedSession = {
    ...fields,
    id,
    workspaceRootPath: workspaceRoot,
    createdAt: now,
    lastUsedAt: now,
    sdkCwd: options.workingDirectory ?? folder,
  }
  try {
    await saveSession({ ...session, messages: [], tokenUsage: { ...EMPTY_TOKEN_USAGE } })
  } catch (error) {
    // Or a later try of the failed write would bring up a session that nobody knows of.
    await deleteSession(workspaceRoot, id)
    throw error
  }
  return session
}

export async function getOrCreateLatestSession(workspaceRoot: string): Promise<PersistedSessionFields> {
  const [latest] = listActiveSessions(workspaceRoot)
  if (!latest) return createSession(workspaceRoot)
  const { id, sdkSessionId, workspaceRootPath, name } = latest
  const createdAt = latest.createdAt ?? Date.now()
  const lastUsedAt = latest.lastUsedAt ?? latest.lastMessageAt ?? Date.now()
  return { id, sdkSessionId, workspaceRootPath, name, createdAt, lastUsedAt }
}

/** For an id that others gave; one from outside is checked before, by `validateSessionId`. */
export async function getOrCreateSessionById(
  workspaceRoot: string,
  id: string,
): Promise<PersistedSessionFields> {
  const stored = loadSession(workspaceRoot, id)
  if (stored) {
    const { sdkSessionId, workspaceRootPath, name, createdAt, lastUsedAt, sdkCwd, workingDirectory } = stored
    return { id, sdkSessionId, workspaceRootPath, name, createdAt, lastUsedAt, sdkCwd, workingDirectory }
  }
  const sdkCwd = ensureSessionDir(workspaceRoot, id)
  const now = Date.now()
  const session = { id, workspaceRootPath: workspaceRoot, sdkCwd, createdAt: now, lastUsedAt: now }
  await saveSession({ ...session, messages: [], tokenUsage: { ...EMPTY_TOKEN_USAGE } })
  return session
}

/** Completes once the session is on disk; raises when it could not be written. */
export async function saveSession(session: StoredSession): Promise<void> {
  const header = requireSessionHeader(getSessionFilePath(session.workspaceRootPath, session.id))
  const isKeptByEngine = header !== null && isMinimalHeader(header)
  await sessionPersistenceQueue.save(
    isKeptByEngine ? { ...session, sdkCwd: undefined, isKeptByEngine } : session,
  )
}

/**
 * The agent engine keeps such a session's transcript and times. A name or a working folder in it waits until the engine
 * has taken it.
 */
function isMinimalHeader(header: SessionHeader): boolean {
  const { sdkSessionId, tokenUsage, createdAt, lastUsedAt, lastMessageAt } = header
  return Boolean(sdkSessionId) && !tokenUsage && !createdAt && !lastUsedAt && !lastMessageAt
}

export function loadSession(workspaceRoot: string, id: string): StoredSession | null {
  const end = perf.start('session.loadSession', { sessionId: id })
  const session = readSessionJsonl(getSessionFilePath(workspaceRoot, id))
  end()
  // The file may name another place, as when its workspace has moved; saved under that, the session would be split in two.
  return session && { ...session, id, workspaceRootPath: workspaceRoot }
}

/** What the session manager's record of a session shares with the stored one. */
export type SessionFields = Omit<PersistedSessionFields, 'workspaceRootPath'>

/**
 * Changes a session on disk, starting from its newest state. `live` is the record that the session manager holds of
 * it, if any: it takes the same change in the same moment, or its next save would undo this one.
 */
export async function changeStoredSession(
  workspaceRoot: string,
  id: string,
  change: (session: SessionFields) => void,
  live?: SessionFields,
): Promise<void> {
  await whenSettled(workspaceRoot, id, async () => {
    if (live) change(live)
    const session = loadNewest(workspaceRoot, id)
    if (!session) return
    change(session)
    await saveSession(session)
  })
}

/** Empties the chat and begins a new engine session with its next message. Only for sessions that no manager holds. */
export async function clearSessionMessages(workspaceRoot: string, id: string): Promise<void> {
  await whenSettled(workspaceRoot, id, async () => {
    const session = loadNewest(workspaceRoot, id)
    if (!session) return
    const { sdkSessionId, formerSdkSessionIds = [] } = session
    await sessionPersistenceQueue.save({
      ...session,
      messages: [],
      tokenUsage: { ...EMPTY_TOKEN_USAGE },
      sdkSessionId: undefined,
      engineHistoryStart: undefined,
      // Or the engine's transcript would come back as a session of its own.
      formerSdkSessionIds: sdkSessionId
        ? [...formerSdkSessionIds, sdkSessionId]
        : session.formerSdkSessionIds,
    })
  })
}

/** The persisted fields without the cost of reading the transcript. */
export function readNewestFields(workspaceRoot: string, id: string): Promise<PersistedSessionFields | null> {
  return whenSettled(
    workspaceRoot,
    id,
    () =>
      sessionPersistenceQueue.getPending(workspaceRoot, id) ??
      requireSessionHeader(getSessionFilePath(workspaceRoot, id)),
  )
}

/**
 * Does the work while the session's newest state is its file, or a record that could not be written. What the work
 * reads and hands to the queue before its first wait, nobody comes between.
 */
async function whenSettled<T>(workspaceRoot: string, id: string, work: () => T | Promise<T>): Promise<T> {
  await sessionPersistenceQueue.flush(workspaceRoot, id)
  // While the workspace is out of reach, two who each began another try would wait for each other for ever.
  while (sessionPersistenceQueue.isWriting(workspaceRoot, id))
    await sessionPersistenceQueue.waitForWrite(workspaceRoot, id)
  return work()
}

function loadNewest(workspaceRoot: string, id: string): StoredSession | null {
  const unwritten = sessionPersistenceQueue.getPending(workspaceRoot, id)
  if (unwritten) return { ...unwritten }
  // What is read here holds every outside edit, so the next write must not prefer the file to it.
  sessionPersistenceQueue.cancel(workspaceRoot, id)
  return loadSession(workspaceRoot, id)
}

export async function deleteSession(workspaceRoot: string, id: string): Promise<boolean> {
  const folder = getSessionPath(workspaceRoot, id)
  // An empty id or ".." would name all sessions, or the workspace.
  if (dirname(folder) !== getSessionsPath(workspaceRoot)) throw new Error(`Not a session id: ${id}`)
  do {
    sessionPersistenceQueue.cancel(workspaceRoot, id)
    // A write that still runs would bring the session back.
    await sessionPersistenceQueue.flush(workspaceRoot, id)
  } while (
    sessionPersistenceQueue.isWriting(workspaceRoot, id) ||
    sessionPersistenceQueue.hasPending(workspaceRoot, id)
  )
  if (isAbsent(folder)) return false
  rmSync(folder, { recursive: true, force: true, maxRetries: 3 })
  return true
}

/** Looked through for leftovers of a killed process, which takes a fifth of a listing's time: once is enough. */
const listedWorkspaces = new Set<string>()

/** Newest first, from the header lines alone. */
export function listSessions(workspaceRoot: string): SessionMetadata[] {
  const folder = getSessionsPath(workspaceRoot)
  if (!existsSync(folder)) return []
  const span = perf.span('session.listSessions')
  const entries = readdirSync(folder, { withFileTypes: true })
  span.mark('readdir')
  const checkStatus = rememberStatuses(workspaceRoot)
  const sessions: SessionMetadata[] = []
  const isFirstTime = !listedWorkspaces.has(workspaceRoot)
  listedWorkspaces.add(workspaceRoot)
  for (const entry of entries) {
    if (!entry.isDirectory()) continue
    // To join and normalize thousands of paths would be felt.
    const path = `${folder}${sep}${entry.name}${sep}session.jsonl`
    if (isFirstTime && existsSync(`${path}.tmp`)) removeStaleTemporaryFile(workspaceRoot, entry.name)
    const header = readSessionHeader(path)
    const metadata = header && headerToMetadata(entry.name, header, workspaceRoot, checkStatus)
    if (metadata) sessions.push(metadata)
  }
  span.mark('parsed')
  span.setMetadata('count', sessions.length)
  span.end()
  return sessions.sort((a, b) => lastActivity(b) - lastActivity(a))
}

function lastActivity(session: SessionMetadata): number {
  return session.lastUsedAt ?? session.lastMessageAt ?? session.createdAt ?? 0
}

/** Left by a process that was killed in the middle of a write. */
function removeStaleTemporaryFile(workspaceRoot: string, folderName: string): void {
  if (sessionPersistenceQueue.isWriting(workspaceRoot, folderName)) return
  const path = `${getSessionFilePath(workspaceRoot, folderName)}.tmp`
  try {
    rmSync(path)
  } catch (error) {
    debug('[sessions] Failed to remove a stale temporary file:', path, error)
  }
}

type CheckStatus = (status: string | undefined) => string

/** Each check reads the workspace's status file: once per status is enough for a whole list. */
function rememberStatuses(workspaceRoot: string): CheckStatus {
  const checked = new Map<string | undefined, string>()
  return (status) => {
    let valid = checked.get(status)
    if (valid === undefined) checked.set(status, (valid = validateSessionStatus(workspaceRoot, status)))
    return valid
  }
}

/** One session as `listSessions` gives it; null when it has no file, or one that can't be read. */
export function readSessionMetadata(workspaceRoot: string, id: string): SessionMetadata | null {
  const header = readSessionHeader(getSessionFilePath(workspaceRoot, id))
  return header && headerToMetadata(id, header, workspaceRoot)
}

/** Counted when somebody asks: to look into every plans folder would double the time of a listing. */
const PLAN_COUNT: PropertyDescriptor & ThisType<SessionMetadata> = {
  enumerable: true,
  configurable: true,
  get() {
    return countPlanFiles(this.workspaceRootPath, this.id) || undefined
  },
}

/** The folder's name is the id: one that stands in the file could name any path. */
export function headerToMetadata(
  id: string,
  header: SessionHeader,
  workspaceRoot: string,
  checkStatus: CheckStatus = (status) => validateSessionStatus(workspaceRoot, status),
): SessionMetadata | null {
  try {
    const { enabledSourceSlugs: _slugs, pendingPlanExecution: _plan, todoState, ...listed } = header
    const { sessionStatus: stored = todoState, goneStatus } = listed
    const own = getOwnStatus({ sessionStatus: stored, goneStatus })
    const sessionStatus = checkStatus(own)
    const metadata: SessionMetadata = Object.assign(listed, {
      id,
      workspaceRootPath: workspaceRoot,
      sessionStatus,
      goneStatus: sessionStatus === own ? undefined : own,
    })
    const namedRootPath = expandPath(header.workspaceRootPath ?? workspaceRoot)
    if (namedRootPath !== workspaceRoot) metadata.formerRootPath = namedRootPath
    Object.defineProperty(metadata, 'planCount', PLAN_COUNT)
    if (header.workingDirectory) metadata.workingDirectory = expandPath(header.workingDirectory)
    const sdkCwd = header.sdkCwd ? expandPath(header.sdkCwd) : metadata.workingDirectory
    if (sdkCwd) metadata.sdkCwd = sdkCwd
    for (const former of metadata.formerFolders ?? []) former.path = expandPath(former.path)
    return metadata
  } catch (error) {
    debug(`[sessions] Failed to convert header to metadata for session "${id}" in ${workspaceRoot}:`, error)
    return null
  }
}

export function listActiveSessions(workspaceRoot: string): SessionMetadata[] {
  return listSessions(workspaceRoot).filter((session) => !session.isArchived)
}

export function listArchivedSessions(workspaceRoot: string): SessionMetadata[] {
  return listSessions(workspaceRoot).filter((session) => session.isArchived)
}

export function listFlaggedSessions(workspaceRoot: string): SessionMetadata[] {
  return listSessions(workspaceRoot).filter((session) => session.isFlagged)
}

export function listInboxSessions(workspaceRoot: string): SessionMetadata[] {
  return listSessionsOfCategory(workspaceRoot, 'open')
}

export function listCompletedSessions(workspaceRoot: string): SessionMetadata[] {
  return listSessionsOfCategory(workspaceRoot, 'closed')
}

function listSessionsOfCategory(workspaceRoot: string, category: StatusCategory): SessionMetadata[] {
  const statuses = listStatuses(workspaceRoot).filter((status) => status.category === category)
  const ids = new Set(statuses.map(({ id }) => id))
  return listActiveSessions(workspaceRoot).filter(({ sessionStatus = '' }) => ids.has(sessionStatus))
}

export async function deleteOldArchivedSessions(
  workspaceRoot: string,
  retentionDays: number,
): Promise<number> {
  const cutoff = Date.now() - retentionDays * DAY_MS
  let deleted = 0
  for (const session of listArchivedSessions(workspaceRoot)) {
    const archivedAt = session.archivedAt ?? (lastActivity(session) || fileTime(workspaceRoot, session.id))
    if (archivedAt < cutoff && (await deleteSession(workspaceRoot, session.id))) deleted += 1
  }
  return deleted
}

function fileTime(workspaceRoot: string, id: string): number {
  return statSync(getSessionFilePath(workspaceRoot, id), { throwIfNoEntry: false })?.mtimeMs ?? Date.now()
}
