import { relative } from 'node:path'
import { watch } from 'chokidar'

/** Turns a burst of writes into one notice. */
const NOTICE_DELAY_MS = 100

/** The times that files bear come from a clock with coarse steps. */
const FILE_CLOCK_LAG_MS = 20

/** The one folder that each client watches, by its id; calling the undo ends the watch. */
const clientSessionWatches = new Map<string, () => void>()

/** Replaces whatever the client watched before. */
export function watchSessionFolder(
  clientId: string,
  folder: string,
  on: { change: () => void; error: (error: unknown) => void },
): void {
  cleanupSessionFileWatchForClient(clientId)
  let notice: NodeJS.Timeout | undefined
  let isReady = false
  const startedAt = Date.now() - FILE_CLOCK_LAG_MS
  const watcher = watch(folder, {
    ignored: (path) => isIgnored(relative(folder, path)),
    followSymlinks: false,
    alwaysStat: true,
  })
  const end = (): void => {
    clearTimeout(notice)
    void watcher.close()
    if (clientSessionWatches.get(clientId) === end) clientSessionWatches.delete(clientId)
  }
  watcher.on('all', (_event, path, stats) => {
    // The first look around finds everything; only what changed since the call counts. The folder itself changes with
    // every rewrite of the session's own file.
    if (!isReady && (path === folder || (stats && stats.ctimeMs < startedAt))) return
    clearTimeout(notice)
    notice = setTimeout(on.change, NOTICE_DELAY_MS)
  })
  watcher.on('ready', () => (isReady = true))
  watcher.on('error', (error) => {
    end()
    on.error(error)
  })
  clientSessionWatches.set(clientId, end)
}

export function cleanupSessionFileWatchForClient(clientId: string): void {
  clientSessionWatches.get(clientId)?.()
}

/** The session's own file is rewritten all the time, under temporary names too. */
function isIgnored(path: string): boolean {
  return path.startsWith('.') || path.includes('session.jsonl')
}
