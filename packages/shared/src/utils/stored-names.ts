import { withPlainSigns } from '@lumet/core/plain-signs'
import { access, readdir } from 'node:fs/promises'
import { basename, dirname, join } from 'node:path'
import { untilAnswering } from './answering-paths'

// A Mac may write an "ö" as an o with an accent behind it, and Word names a file "O’Brien". People and models, who see no
// difference, write one sign and a plain apostrophe: to the disk, those are other names.

const asRead = (name: string): string => withPlainSigns(name.normalize())

/**
 * The path of the file that is meant, by the names that the disk has, once its folders answer. What isn't there yet keeps
 * its own name.
 */
export async function findStoredPath(path: string): Promise<string> {
  await untilAnswering(path)
  const isThere = await access(path).then(
    () => true,
    () => false,
  )
  const folder = dirname(path)
  if (isThere || folder === path) return path
  const parent = await findStoredPath(folder)
  const name = basename(path)
  const wanted = asRead(name)
  const names = await readdir(parent).catch(() => [])
  return join(parent, names.find((each) => asRead(each) === wanted) ?? name)
}

/** A pattern for names, in the ways in which they are mostly written: ripgrep takes no choice of signs beyond ASCII. */
export function listWaysToWrite(pattern: string): string[] {
  const ways = [pattern.replaceAll('’', "'"), pattern.replaceAll("'", '’')]
  return [...new Set(ways.flatMap((way) => [way.normalize('NFC'), way.normalize('NFD')]))]
}
