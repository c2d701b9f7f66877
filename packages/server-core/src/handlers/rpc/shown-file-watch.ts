import { unwatchFile, watchFile } from 'node:fs'

/** By looking at the file again and again: it may be replaced, deleted and written anew, or lie on a network's drive. */
const LOOK_INTERVAL_MS = 1000

/** The one file that each client shows, by its id; calling the undo ends the watch. */
const clientWatches = new Map<string, () => void>()

/** Replaces whatever the client watched before. */
export function watchShownFile(clientId: string, path: string, onChange: () => void): void {
  endShownFileWatch(clientId)
  // Another client's listener stays: they are told apart by their functions.
  const listener = () => onChange()
  watchFile(path, { interval: LOOK_INTERVAL_MS, persistent: false }, listener)
  clientWatches.set(clientId, () => unwatchFile(path, listener))
}

export function endShownFileWatch(clientId: string): void {
  clientWatches.get(clientId)?.()
  clientWatches.delete(clientId)
}
