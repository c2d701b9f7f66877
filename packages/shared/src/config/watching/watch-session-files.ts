import { lstatSync, readdirSync, watch, type FSWatcher } from 'node:fs'
import { basename, join } from 'node:path'
import { getSessionsPath } from '../../sessions/session-folders'
import { isMissingFileError } from '../../utils/stored-json'

export interface SessionFileListeners {
  /** A session's file was written, or its folder has appeared. */
  onChange: (sessionId: string) => void
  onError: (error: unknown) => void
}

/**
 * Watches the files of all sessions in a workspace's folder, until the function that it gives is called. A watcher for any
 * files looks at each of them first, and would keep the server busy for many seconds once there are thousands.
 */
export function watchSessionFiles(workspaceRoot: string, listeners: SessionFileListeners): () => void {
  const folder = getSessionsPath(workspaceRoot)
  const watchAll = process.platform === 'linux' ? watchEach : watchWhole
  const start = (begin: () => () => void): (() => void) => {
    try {
      return begin()
    } catch (error) {
      if (!isMissingFileError(error)) listeners.onError(error)
      return () => {}
    }
  }
  let leave = start(() => watchAll(folder, listeners))
  const leaveWorkspace = start(() => {
    const watcher = watch(workspaceRoot, (event, name) => {
      if (event !== 'rename' || name !== basename(folder)) return
      // It has appeared, or another one stands in its place.
      leave()
      leave = start(() => watchAll(folder, listeners))
    })
    watcher.on('error', listeners.onError)
    return () => watcher.close()
  })
  return () => {
    leaveWorkspace()
    leave()
  }
}

const SESSION_FILE = 'session.jsonl'

/** Where the system itself watches a folder with all below it. */
function watchWhole(folder: string, { onChange, onError }: SessionFileListeners): () => void {
  const watcher = watch(folder, { recursive: true }, (_event, path) => {
    const [id, name] = path?.split(/[\\/]/) ?? []
    if (id && (!name || name === SESSION_FILE)) onChange(id)
  })
  watcher.on('error', onError)
  return () => watcher.close()
}

function watchEach(folder: string, { onChange, onError }: SessionFileListeners): () => void {
  const watchers = new Map<string, FSWatcher>()
  let hasFailed = false
  const leave = (id: string): void => {
    watchers.get(id)?.close()
    watchers.delete(id)
  }
  const follow = (id: string): void => {
    try {
      const watcher = watch(join(folder, id), (_event, name) => {
        if (name === SESSION_FILE) onChange(id)
      })
      watcher.on('error', onError)
      watchers.set(id, watcher)
    } catch (error) {
      // The system lets a user watch only so many, and then refuses all the others too.
      if (!hasFailed && !isMissingFileError(error)) onError(error)
      hasFailed = true
    }
  }
  const whole = watch(folder, (_event, id) => {
    if (!id) return
    leave(id)
    // Links lead to sessions that have another id by now.
    if (!lstatSync(join(folder, id), { throwIfNoEntry: false })?.isDirectory()) return
    follow(id)
    onChange(id)
  })
  whole.on('error', onError)
  for (const entry of readdirSync(folder, { withFileTypes: true })) {
    if (entry.isDirectory()) follow(entry.name)
  }
  return () => {
    whole.close()
    for (const id of [...watchers.keys()]) leave(id)
  }
}
