import { unwatchFile, watchFile } from 'node:fs'

/** By looking at the file again and again: it may be replaced, deleted and written anew, or lie on a network's drive. */
const LOOK_INTERVAL_MS = 1000

/** The one file that each client shows, by its id; calling the undo ends the watch. */
const clientWatches = new Map<string, () => void>()

/** Ends what the client watched before. The path may take a while to come, and another file be shown by then. */
export async function watchShownFile(
  clientId: string,
  path: Promise<string>,
  onChange: () => void,
): Promise<void> {
  endShownFileWatch(clientId)
  let end = () => {}
  const leave = () => end()
  clientWatches.set(clientId, leave)
  const file = await path
  if (clientWatches.get(clientId) !== leave) return
  // Another client's listener stays: they are told apart by their functions.
  const listener = () => onChange()
  watchFile(file, { interval: LOOK_INTERVAL_MS, persistent: false }, listener)
  end = () => unwatchFile(file, listener)
}

export function endShownFileWatch(clientId: string): void {
  clientWatches.get(clientId)?.()
  clientWatches.delete(clientId)
}
