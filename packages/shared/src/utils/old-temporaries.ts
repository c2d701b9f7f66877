import { readdir, rm, stat } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'

/** Longer than any of them is needed. */
const MAX_AGE_MS = 3_600_000

/** What an app has left in the temporary folder that was killed at work. Other apps may have theirs there still. */
export async function removeOldTemporaries(prefix: string): Promise<void> {
  const names = await readdir(tmpdir()).catch(() => [])
  const remove = async (path: string) => {
    const { mtimeMs } = await stat(path)
    if (Date.now() - mtimeMs > MAX_AGE_MS) await rm(path, { recursive: true, force: true })
  }
  const removals = names.filter((name) => name.startsWith(prefix)).map((name) => remove(join(tmpdir(), name)))
  // Another user's, or gone by itself.
  await Promise.allSettled(removals)
}
