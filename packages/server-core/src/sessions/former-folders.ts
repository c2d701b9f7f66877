import { createLogger } from '@lumet/core/scoped-logger'
import type { Workspace } from '@lumet/shared/config/workspaces/workspace-types'
import { readSessionHeader } from '@lumet/shared/sessions/session-file'
import { getSessionFilePath, getSessionPath, getSessionsPath } from '@lumet/shared/sessions/session-folders'
import type { SessionMetadata } from '@lumet/shared/sessions/session-types'
import { existsSync, lstatSync, readdirSync, readlinkSync, rmSync, symlinkSync, unlinkSync } from 'node:fs'
import { basename, join, resolve } from 'node:path'
import { makeTwinId } from './copied-sessions'

// A session that took another id leaves a link in the place of its old folder: others may know it by the old id, and what
// was said in it names files by their old paths.

const log = createLogger('session')

/** The link names no more than its neighbour, so that both can move. */
export function linkFormerFolder(formerFolder: string, sessionId: string): void {
  symlinkSync(sessionId, formerFolder, 'junction')
}

function listLinks(folder: string): { name: string; path: string }[] {
  if (!existsSync(folder)) return []
  const links = readdirSync(folder, { withFileTypes: true }).filter((entry) => entry.isSymbolicLink())
  return links.map(({ name }) => ({ name, path: join(folder, name) }))
}

/** Sets right what still leads to where the workspace was before. */
export function listFormerIds(workspaceRoot: string): [formerId: string, id: string][] {
  const folder = getSessionsPath(workspaceRoot)
  return listLinks(folder).flatMap(({ name, path }): [string, string][] => {
    const target = resolve(folder, readlinkSync(path))
    const id = basename(target)
    if (id === name || !existsSync(join(folder, id))) return []
    if (target !== resolve(folder, id)) relink(path, id)
    return [[name, id]]
  })
}

/** A backup that followed the links has made whole folders of them, with the file of the session that they led to. */
export function listCopiedFolders(
  workspace: Workspace,
  sessions: readonly SessionMetadata[],
): [formerId: string, id: string][] {
  const ids = new Set(sessions.map(({ id }) => id))
  // The app may have been killed when that session had just been parted from its original.
  const isThere = (id: string): boolean => ids.has(id) || ids.has(makeTwinId(workspace, id))
  return sessions.flatMap(({ id: formerId, sdkSessionId: id }): [string, string][] =>
    id && id !== formerId && isThere(id) && isCopyOf(workspace.rootPath, formerId, id)
      ? [[formerId, id]]
      : [],
  )
}

function isCopyOf(workspaceRoot: string, formerId: string, id: string): boolean {
  return readSessionHeader(getSessionFilePath(workspaceRoot, formerId))?.id === id
}

/** All paths under which files of a session may be known. */
export function listFoldersOf(workspaceRoot: string, sessionId: string): string[] {
  const formerIds = listFormerIds(workspaceRoot).filter(([, id]) => id === sessionId)
  return [sessionId, ...formerIds.map(([formerId]) => formerId)].map((id) =>
    getSessionPath(workspaceRoot, id),
  )
}

function relink(path: string, id: string): void {
  try {
    unlinkSync(path)
    linkFormerFolder(path, id)
  } catch (error) {
    log.warn(`Failed to lead ${path} to ${id}:`, error)
  }
}

/**
 * What is left of a deleted session. Of these ids alone: to look at thousands of links would hold up the server at each
 * deletion.
 */
export function removeFormerFolders(workspaceRoot: string, id: string, formerIds: readonly string[]): void {
  for (const formerId of formerIds) {
    const path = getSessionPath(workspaceRoot, formerId)
    const isLink = lstatSync(path, { throwIfNoEntry: false })?.isSymbolicLink()
    if (isLink && !existsSync(path)) unlinkSync(path)
    if (!isLink && isCopyOf(workspaceRoot, formerId, id)) rmSync(path, { recursive: true, force: true })
  }
}
