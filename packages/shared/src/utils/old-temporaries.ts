import { lstat, readdir, rm } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'

/** Longer than any of them is needed. */
const MAX_AGE_MS = 3_600_000

/** What an app has left in the temporary folder that was killed at work. Other apps may have theirs there still. */
export async function removeOldTemporaries(prefix: string): Promise<void> {
  const names = await readdir(tmpdir()).catch(() => [])
  const left = names.filter((name) => name.startsWith(prefix))
  // Some are gone by themselves.
  await Promise.allSettled(left.map((name) => removeOwnTemporary(name, MAX_AGE_MS)))
}

/** Another user's stays: in place of what is just being deleted there, they could put a link to the files of ours. */
export async function removeOwnTemporary(name: string, minAgeMs = -Infinity): Promise<void> {
  const path = join(tmpdir(), name)
  const { mtimeMs, uid } = await lstat(path)
  if (process.getuid && uid !== process.getuid()) return
  if (Date.now() - mtimeMs > minAgeMs) await rm(path, { recursive: true, force: true })
}
