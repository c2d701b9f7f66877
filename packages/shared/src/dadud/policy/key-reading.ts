import { homedir } from 'node:os'
import { isAbsolute } from 'node:path'
import { findKeyFiles, type KeyFiles } from '../../config/key-files'
import { listNamed, type Folders } from './command-folders'
import { findFolderReader, namesFolder, type FolderReader } from './folder-readers'
import type { ShellCommands } from './shell-validation'
import { createExpansion, findRealPath, listEntries, MOST_FILES, WILDCARD } from './wildcards'

/** Also the parts of a program's text. */
const listPaths = (word: string) => [...listNamed(word), ...word.split(/["'\s=,;:(){}|<>]+/).filter(Boolean)]

/** Gives whether links below a folder may lead to keys; they may where there is too much to look at. */
function createLinkSearch(keys: KeyFiles): (folder: string) => boolean {
  const seen = new Set<string>()
  return (folder) => {
    const waiting = [folder]
    for (const next of waiting) {
      const place = findRealPath(next)
      if (seen.has(place)) continue
      if (seen.add(place).size > MOST_FILES) return true
      for (const entry of listEntries(place)) {
        const path = `${place}/${entry.name}`
        if (entry.isDirectory()) waiting.push(path)
        if (!entry.isSymbolicLink()) continue
        const target = findRealPath(path)
        if (keys.include(target) || keys.mayLieIn(target)) return true
        waiting.push(target)
      }
    }
    return false
  }
}

/** Whether a line of commands may print keys or logins of the user's. */
export function readsKeys({ commands, inputs }: ShellCommands, folders: Folders): boolean {
  const keys = findKeyFiles()
  const leadsToKeys = createLinkSearch(keys)
  const expandWildcards = createExpansion((folder) => keys.include(folder) || keys.mayLieIn(folder))
  let looked = 0
  const isKey = (path: string, reader?: FolderReader, follows = false) => {
    const hasWildcard = WILDCARD.test(path)
    if (hasWildcard && process.platform === 'win32') {
      // Which files these are, PowerShell decides by rules of its own.
      const folder = path.slice(0, path.search(WILDCARD)).replace(/[^\\/]*$/, '')
      return keys.include(folder) || keys.mayLieIn(folder)
    }
    const found = hasWildcard ? expandWildcards(path) : [path]
    if (!found || (looked += found.length) > MOST_FILES) return true
    return found.map(findRealPath).some((file) => {
      if (keys.include(file)) return true
      return !!reader && (keys.mayLieIn(file) || (follows && leadsToKeys(file)))
    })
  }
  return [...commands, ['<', ...inputs]].some((line) => {
    const words = line.slice(1)
    const reader = findFolderReader(line)
    const follows = words.some((word) => reader?.followsLinks?.test(word))
    // The folders of other users, and those that the shell remembers.
    if (words.some((word) => listNamed(word).some((name) => /^~[^/\\]/.test(name)))) return true
    const isInside = reader && !namesFolder(reader, line)
    if ([...folders].some((folder) => isKey(folder, isInside ? reader : undefined, follows))) return true
    const paths = new Set(words.flatMap(listPaths))
    return [...paths].some((path) => {
      if (isAbsolute(path)) return isKey(path, reader, follows)
      if (path.startsWith('~')) return isKey(homedir() + path.slice(1), reader, follows)
      return [...folders].some((folder) => isKey(`${folder}/${path}`, reader, follows))
    })
  })
}
