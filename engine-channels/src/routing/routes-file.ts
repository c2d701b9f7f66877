import { errorText } from '@lumet/core/error-text'
import { isRecord } from '@lumet/core/is-record'
import { readTextIfPresent } from '@lumet/shared/utils/stored-json'
import { renameSync } from 'node:fs'
import { isSessionTarget, type SessionTarget } from '../envelope'
import { writePrivateFile } from '../files/private-files'
import { sanitizeLogText } from '../text/sanitize-text'

export interface SavedRoute {
  sessionId: string
  target: SessionTarget
  cwd: string
}

/** Routes by their keys. */
export type SavedRoutes = Record<string, SavedRoute>

function isSavedRoute(value: unknown): value is SavedRoute {
  if (!isRecord(value)) return false
  const { sessionId, target, cwd } = value
  return [sessionId, cwd].every((text) => typeof text === 'string' && text !== '') && isSessionTarget(target)
}

/**
 * Gives nothing when there is no file; a damaged one is moved aside. Raises when it can't be read now: the next change would
 * write over it, and every chat would lose its session.
 */
export function readRoutesFile(
  path: string | undefined,
): { routes: [key: string, SavedRoute][]; droppedKeys: string[] } | undefined {
  const text = path && readTextIfPresent(path)
  if (!path || text === undefined) return undefined
  let value: unknown
  try {
    value = JSON.parse(text)
  } catch (error) {
    moveAside(path)
    log(`Corrupted persist file at ${sanitizeLogText(path, 1024)}: ${sanitizeLogText(errorText(error), 512)}`)
    return undefined
  }
  if (!isRecord(value)) {
    moveAside(path)
    log(`Invalid route store at ${sanitizeLogText(path, 1024)}: expected an object`)
    return undefined
  }
  const entries = Object.entries(value)
  return {
    routes: entries.filter((entry): entry is [string, SavedRoute] => isSavedRoute(entry[1])),
    droppedKeys: entries.flatMap(([key, route]) => (isSavedRoute(route) ? [] : [key])),
  }
}

export function writeRoutesFile(path: string, routes: SavedRoutes): void {
  try {
    writePrivateFile(path, JSON.stringify(routes, null, 2))
  } catch (error) {
    // Chats go on; only a restart would forget them.
    log(
      `Failed to persist routes at ${sanitizeLogText(path, 1024)}: ${sanitizeLogText(errorText(error), 512)}`,
    )
  }
}

function moveAside(path: string) {
  try {
    renameSync(path, `${path}.corrupt-${Date.now()}`)
  } catch {
    // The next write replaces it.
  }
}

function log(text: string) {
  console.error(`[SessionRouter] ${text}`)
}
