import { getKeyString, KEYS } from './local-storage'

/** In letters. The browser begins a new file once it has more than 64 KB to write. */
const ENOUGH = 70_000
/** It writes down once a second what pages store. */
const WRITTEN_AFTER_MS = 3000

/**
 * A full disk or a power cut leaves a damaged place in the file to which the browser adds what pages store. It writes on
 * behind that place, and the next start reads nothing of it: drafts and SQL would be lost with each. So it gets a new file.
 */
export function renewStorage(): void {
  const key = getKeyString(KEYS.renewal)
  try {
    localStorage.setItem(key, String(Date.now()).padEnd(ENOUGH))
    setTimeout(() => localStorage.removeItem(key), WRITTEN_AFTER_MS)
  } catch {
    // Full of drafts, which are as much to write.
  }
}
