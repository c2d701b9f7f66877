import { access, readdir } from 'node:fs/promises'
import { basename, dirname, join } from 'node:path'
import { untilAnswering } from './answering-paths'

// Macs and what they pack may write an "ö" as an o with an accent behind it, while people and models write one sign. To
// Linux and Windows, those are two names.

/** The path of the file that is meant, by the names that the disk has. What isn't there yet keeps its own name. */
export async function findStoredPath(path: string): Promise<string> {
  const folder = dirname(path)
  if (folder === path || /^\p{ASCII}*$/u.test(path)) return path
  await untilAnswering(path)
  const isThere = await access(path).then(
    () => true,
    () => false,
  )
  if (isThere) return path
  const parent = await findStoredPath(folder)
  const name = basename(path)
  const names = await readdir(parent).catch(() => [])
  return join(parent, names.find((each) => each.normalize() === name.normalize()) ?? name)
}

/** A pattern for names, in each way in which they may be written. */
export const listWaysToWrite = (pattern: string): string[] => [
  ...new Set([pattern, pattern.normalize('NFC'), pattern.normalize('NFD')]),
]
