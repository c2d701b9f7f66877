import { existsSync, readdirSync, realpathSync, type Dirent } from 'node:fs'

/** Nobody needs more in order to read, and each is looked at. */
export const MOST_FILES = 5000

export const WILDCARD = /[*?[]/

export function listEntries(folder: string): Dirent[] {
  try {
    return readdirSync(folder, { withFileTypes: true })
  } catch {
    return []
  }
}

/** As the system goes there: behind a link, `..` leads out of where the link leads. */
export function findRealPath(path: string): string {
  try {
    return realpathSync.native(path)
  } catch {
    return path
  }
}

/**
 * Gives what a path with wildcards stands for and could be a guarded file or lead to one, and some more; nothing where
 * there is too much. `mayHold` says of a folder whether such files may lie in it or further down. Names are the same when
 * `fold` makes them so.
 */
export function createExpansion(
  mayHold: (folder: string) => boolean,
  fold?: (name: string) => string,
): (path: string) => string[] | undefined {
  const form = fold ?? String
  /** Their forms, too: a folder of thousands of files may be looked at for each of hundreds of rules. */
  const known = new Map<string, { name: string; formed: string }[]>()
  const listNames = (path: string) => {
    const folder = findRealPath(path)
    const isHolder = mayHold(folder)
    // Elsewhere, what is neither a folder nor a link is of no interest, and there may be very many.
    const entries = listEntries(folder).filter((entry) => isHolder || !entry.isFile())
    return entries.map(({ name }) => ({ name, formed: form(name) }))
  }
  return (path) => {
    let found = ['']
    for (const segment of path.split('/').slice(1)) {
      const wanted = form(segment)
      const [start = ''] = wanted.split(WILDCARD, 1)
      const end = /[^*?\]]*$/.exec(wanted)![0]
      const isPlain = !WILDCARD.test(segment)
      const isMatch = (name: string) => {
        if (isPlain) return name === wanted
        return name.startsWith(start) && name.endsWith(end) && (start !== '' || !name.startsWith('.'))
      }
      found = found.flatMap((folder) => {
        const exact = `${folder}/${segment}`
        if (isPlain && (!fold || existsSync(exact))) return [exact]
        const names = known.get(folder) ?? listNames(`${folder}/`)
        known.set(folder, names)
        return names.filter(({ formed }) => isMatch(formed)).map(({ name }) => `${folder}/${name}`)
      })
      if (found.length > MOST_FILES) return undefined
    }
    return found
  }
}
