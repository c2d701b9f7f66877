import { escapePattern } from '@lumet/core/escape-pattern'
import { createLogger } from '@lumet/core/scoped-logger'
import type { Workspace } from '@lumet/shared/config/workspaces/workspace-types'
import { getTranscriptImagesFolder, getTranscriptPath } from '@lumet/shared/dadud/engine-transcript'
import { readSessionHeader } from '@lumet/shared/sessions/session-file'
import { getSessionFilePath, getSessionPath, getSessionsPath } from '@lumet/shared/sessions/session-folders'
import { readSessionMetadata } from '@lumet/shared/sessions/session-store'
import type { SessionHeader, SessionMetadata } from '@lumet/shared/sessions/session-types'
import { folderInJson, insideJson } from '@lumet/shared/utils/folder-in-json'
import { atomicWriteFileSync } from '@lumet/shared/utils/json-files'
import { toPortablePath } from '@lumet/shared/utils/paths'
import { tellIfDiskIsFull } from '@lumet/shared/utils/storage-problems'
import { createHash, randomUUID } from 'node:crypto'
import { cpSync, existsSync, readFileSync, renameSync, rmSync, statSync, writeFileSync } from 'node:fs'
import { sep } from 'node:path'
import type { SessionContext } from './session-context'

// Whoever copies a workspace's folder copies its sessions, but not the engine's transcripts. Both would go on in the same one,
// and what is changed or deleted in one workspace would be so in the other.

const log = createLogger('session')

/** Gives a copied session an id and a transcript of its own, once. Raises when that fails, as on a full disk. */
export function partFromOriginal(
  context: SessionContext,
  workspace: Workspace,
  session: SessionMetadata,
): SessionMetadata | null {
  const { rootPath } = workspace
  const original = findOriginal(context, rootPath, session)
  if (!original) return session
  const { id, sdkSessionId = id } = session
  const twinId = makeTwinId(workspace, id)
  // It exists when the same session was copied here once more, as from a backup.
  const newId = existsSync(getSessionPath(rootPath, twinId)) ? randomUUID() : twinId
  const rename = (text: string): string => {
    const moved = text.replace(folderInJson(original), () => insideJson(rootPath))
    // Ids of messages begin with that of the engine's session.
    const findNewId = (each: string): string => (each === id ? newId : makeTwinId(workspace, each))
    return renameFolders(moved, original, findNewId).replaceAll(sdkSessionId, newId)
  }
  try {
    if (sdkSessionId !== newId) {
      copyTranscript(sdkSessionId, newId, rename)
      changeSessionFile(rootPath, id, newId, rename)
    }
  } catch (error) {
    log.warn(`Session ${id} in ${rootPath} can't be parted from the one in ${original}:`, error)
    // A part of it, as on a full disk, would be listed as a session.
    rmSync(getTranscriptPath(newId), { force: true })
    rmSync(getTranscriptImagesFolder(newId), { recursive: true, force: true })
    tellIfDiskIsFull(error)
    throw error
  }
  try {
    renameSync(getSessionPath(rootPath, id), getSessionPath(rootPath, newId))
    return readSessionMetadata(rootPath, newId)
  } catch (error) {
    log.warn(`Session ${id} in ${rootPath} keeps its id for now:`, error)
    return readSessionMetadata(rootPath, id)
  }
}

/**
 * Leaves out where the sessions were before, unless they may have been copied from there: their workspace was just added, and
 * the other folder is still in place. That is asked once for all, since a network drive that is away takes long to answer.
 */
export function forgetLeftPlaces({ createdAt }: Workspace, listed: readonly SessionMetadata[]): void {
  const isNew = createdAt > performance.timeOrigin
  const places = new Map<string, boolean>()
  for (const session of listed) {
    const { formerRootPath: place } = session
    if (!place) continue
    if (!places.has(place)) places.set(place, isNew && existsSync(place))
    if (!places.get(place)) delete session.formerRootPath
  }
}

/** The workspace folder that has the same session. One that was moved away has it no longer. */
function findOriginal(
  { sessions }: SessionContext,
  rootPath: string,
  { id, formerRootPath }: SessionMetadata,
): string | undefined {
  const candidates = [formerRootPath, sessions.get(id)?.workspace.rootPath]
  return candidates.find((root) => root && root !== rootPath && isTwofold(root, rootPath, id))
}

/**
 * By the folders' numbers: one folder may be reached by two paths, as over a link or a network drive, and backups share files
 * with what they were made of.
 */
function isTwofold(root: string, other: string, id: string): boolean {
  const readNumber = (each: string): bigint => statSync(getSessionsPath(each), { bigint: true }).ino
  try {
    return existsSync(getSessionFilePath(root, id)) && readNumber(root) !== readNumber(other)
  } catch {
    return false
  }
}

/**
 * The same at each try: the next start goes on where the app was killed. With another id, the transcript that was already
 * there would be listed as a session, too.
 */
export function makeTwinId({ id: workspaceId }: Workspace, id: string): string {
  const digest = createHash('sha256').update(`${workspaceId} ${id}`).digest('hex')
  return digest.replace(/^(.{8})(.{4})(.{4})(.{4})(.{12}).*/, '$1-$2-$3-$4-$5')
}

/**
 * The text may also name folders of other sessions, by a former id, or where the workspace was long ago. The original tells
 * whose they are: its links still lead there.
 */
function renameFolders(text: string, original: string, findNewId: (id: string) => string): string {
  const start = escapePattern(insideJson(`${sep}sessions${sep}`))
  const newNames = new Map<string, string>()
  return text.replace(new RegExp(`(?<=${start})[\\w-]+`, 'g'), (name) => {
    if (!newNames.has(name)) {
      const id = readSessionHeader(getSessionFilePath(original, name))?.id
      newNames.set(name, id ? findNewId(id) : name)
    }
    return newNames.get(name)!
  })
}

function copyTranscript(engineSessionId: string, newId: string, rename: (text: string) => string): void {
  const path = getTranscriptPath(engineSessionId)
  if (!existsSync(path)) return
  const images = getTranscriptImagesFolder(engineSessionId)
  if (existsSync(images)) cpSync(images, getTranscriptImagesFolder(newId), { recursive: true })
  // Nothing names it yet, and to wait for the disk at each of thousands would hold up the server.
  writeFileSync(getTranscriptPath(newId), rename(readFileSync(path, 'utf8')), { mode: 0o600 })
}

function changeSessionFile(
  rootPath: string,
  id: string,
  newId: string,
  rename: (text: string) => string,
): void {
  const path = getSessionFilePath(rootPath, id)
  const [header = '', ...messages] = rename(readFileSync(path, 'utf8')).split('\n')
  const own: SessionHeader = {
    ...(JSON.parse(header) as SessionHeader),
    id: newId,
    workspaceRootPath: toPortablePath(rootPath),
    // Those are the original's.
    formerSdkSessionIds: undefined,
    sharedId: undefined,
    sharedUrl: undefined,
  }
  atomicWriteFileSync(path, [JSON.stringify(own), ...messages].join('\n'))
}
