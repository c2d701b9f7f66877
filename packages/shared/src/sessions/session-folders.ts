/*
 * Turns a workspace root and a session id into the paths below `sessions/<id>`, and creates those
 * folders on demand. The path builders only join text and check nothing, so an id from outside has
 * to be validated before it gets here. Creating goes through `ensureFolder`, and
 * `ensureSessionDir` first lets `ensureSessionsDir` confirm that the workspace is there.
 */
import { existsSync, mkdirSync, readdirSync } from 'node:fs'
import { basename, dirname, join } from 'node:path'

const SUBFOLDERS = ['plans', 'attachments', 'long_responses', 'data', 'downloads'] as const

/** Copies of what answers show. Hidden: to people it would be each picture twice. */
export const SHOWN_FILES_FOLDER = '.shown'

export function getSessionsPath(workspaceRoot: string): string {
  return join(workspaceRoot, 'sessions')
}

export function getSessionPath(workspaceRoot: string, sessionId: string): string {
  return join(getSessionsPath(workspaceRoot), sessionId)
}

export function getSessionFilePath(workspaceRoot: string, sessionId: string): string {
  return join(getSessionPath(workspaceRoot, sessionId), 'session.jsonl')
}

export function getSessionPlansPath(workspaceRoot: string, sessionId: string): string {
  return join(getSessionPath(workspaceRoot, sessionId), 'plans')
}

export function getSessionAttachmentsPath(workspaceRoot: string, sessionId: string): string {
  return join(getSessionPath(workspaceRoot, sessionId), 'attachments')
}

/** Says whether a file is the copy that a chat keeps of what was attached to it. */
export function isAttachedCopy(path: string): boolean {
  const folder = dirname(path)
  // A folder named `attachments` may exist anywhere, so the folder above it must also hold a
  // session file. `s/attachments/a.png` passes when `s/session.jsonl` exists;
  // `s/attachments/x/a.png` does not, since its direct parent is `x`.
  return basename(folder) === 'attachments' && existsSync(join(dirname(folder), 'session.jsonl'))
}

export function getSessionDataPath(workspaceRoot: string, sessionId: string): string {
  return join(getSessionPath(workspaceRoot, sessionId), 'data')
}

export function getSessionDownloadsPath(workspaceRoot: string, sessionId: string): string {
  return join(getSessionPath(workspaceRoot, sessionId), 'downloads')
}

/** Raises for a workspace folder that is away, as on a drive not mounted: what is written there now would be hidden later. */
export function ensureSessionsDir(workspaceRoot: string): void {
  // Has to come before the recursive mkdir below, which would create the missing workspace folder
  // itself.
  if (!existsSync(workspaceRoot)) throw new Error(`The workspace folder ${workspaceRoot} is missing`)
  ensureFolder(getSessionsPath(workspaceRoot))
}

export function ensureSessionDir(workspaceRoot: string, sessionId: string): string {
  ensureSessionsDir(workspaceRoot)
  const folder = ensureFolder(getSessionPath(workspaceRoot, sessionId))
  // Existing folders stay as they are, so a repeated call only adds what is missing.
  for (const name of SUBFOLDERS) ensureFolder(join(folder, name))
  return folder
}

export function ensurePlansDir(workspaceRoot: string, sessionId: string): string {
  return ensureFolder(getSessionPlansPath(workspaceRoot, sessionId))
}

export function ensureAttachmentsDir(workspaceRoot: string, sessionId: string): string {
  return ensureFolder(getSessionAttachmentsPath(workspaceRoot, sessionId))
}

export function getExistingSessionIds(workspaceRoot: string): Set<string> {
  const folder = getSessionsPath(workspaceRoot)
  // A workspace without sessions has no such folder yet, and `readdirSync` would throw.
  if (!existsSync(folder)) return new Set()
  const entries = readdirSync(folder, { withFileTypes: true })
  // Links count as well: the name of a session folder that was renamed may live on as a link, and
  // that id is still taken.
  return new Set(
    entries.filter((entry) => entry.isDirectory() || entry.isSymbolicLink()).map((entry) => entry.name),
  )
}

function ensureFolder(folder: string): string {
  mkdirSync(folder, { recursive: true })
  return folder
}
