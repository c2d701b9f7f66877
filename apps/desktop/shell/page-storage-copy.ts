import { cpSync, existsSync, readdirSync, renameSync, rmSync, statSync } from 'node:fs'
import { join } from 'node:path'

/** With nothing in it, the browser's own store has hardly more than a version. */
const EMPTY_BYTES = 200

function isEmpty(store: string): boolean {
  const folder = join(store, 'leveldb')
  if (!existsSync(folder)) return true
  const files = readdirSync(folder).filter((name) => /\.(ldb|log)$/.test(name))
  return files.reduce((sum, name) => sum + statSync(join(folder, name)).size, 0) < EMPTY_BYTES
}

/**
 * When it can't write for some seconds, as on a full disk, the browser deletes all that pages have stored, the user's SQL
 * and drafts among it. So that has a copy from each start, which then comes back. To be called while no browser runs.
 */
export function keepPageStorage(profile: string): void {
  const store = join(profile, 'Default', 'Local Storage')
  const copy = `${store}.last-good`
  const next = `${copy}.next`
  try {
    const [from, to] = isEmpty(store) ? [copy, store] : [store, copy]
    if (isEmpty(from)) return
    rmSync(next, { recursive: true, force: true })
    cpSync(from, next, { recursive: true })
    rmSync(to, { recursive: true, force: true })
    renameSync(next, to)
  } catch {
    // Without room for it, what is there stays.
    rmSync(next, { recursive: true, force: true })
  }
}
