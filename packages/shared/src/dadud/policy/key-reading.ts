import { readdirSync, realpathSync, type Dirent } from 'node:fs'
import { homedir } from 'node:os'
import { isAbsolute } from 'node:path'
import { findKeyFiles, type KeyFiles } from '../../config/key-files'
import { listNamed, type Folders } from './command-folders'
import type { ShellCommands } from './shell-validation'

/** Nobody needs more in order to read, and each is looked at. */
const MOST_FILES = 5000

const WILDCARD = /[*?[]/

/** The options by which a program prints what lies below a folder, too; others tell no more than names. */
interface FolderReader {
  reads: RegExp
  /** It also goes where links below the folder lead. */
  followsLinks?: RegExp
  /** They take no value: behind others, the next word may not be the folder. Absent where one must be named. */
  plainOptions?: RegExp
}

const ALWAYS = /(?:)/
const isWindows = () => process.platform === 'win32'

const GREP: FolderReader = {
  reads: /^(-[^-]*[drR]|--[dr])/,
  followsLinks: /^(-[^-]*R|--de)/,
  plainOptions: /^(-[ivnlowcsFHPrREhIL]+|--\w.*=.*)$/,
}

/** PowerShell hands the files of such a list to what prints them. */
const LISTING: FolderReader = { reads: /^-r/i, plainOptions: /^-r/i }

const FOLDER_READERS = new Map<string, FolderReader>([
  ['grep', GREP],
  ['egrep', GREP],
  ['fgrep', GREP],
  ['rg', { reads: ALWAYS, followsLinks: /^(-[^-]*L|--fo)/, plainOptions: /^(-[ivnlowcsFHP]+|--\w.*=.*)$/ }],
  ['diff', { reads: /^(-[^-]*r|--r)/, followsLinks: ALWAYS }],
  ['git', { reads: /^--no-i/ }],
  ['get-childitem', LISTING],
])

function findFolderReader([program = '', ...words]: readonly string[]): FolderReader | undefined {
  const name = program.toLowerCase().replace(/^.*[\\/]|\.exe$/g, '')
  const reader = isWindows() && name === 'ls' ? LISTING : FOLDER_READERS.get(name)
  return reader && words.some((word) => reader.reads.test(word)) ? reader : undefined
}

/** Whether a search is surely told which folder it goes through; else it may be the one where it runs. */
function namesFolder({ plainOptions }: FolderReader, [, ...words]: readonly string[]): boolean {
  if (!plainOptions) return true
  const options = words.filter((word) => word.startsWith('-'))
  return words.length - options.length > 1 && options.every((option) => plainOptions.test(option))
}

/** Also the parts of a program's text. */
const listPaths = (word: string) => [...listNamed(word), ...word.split(/["'\s=,;:(){}|<>]+/).filter(Boolean)]

function listEntries(folder: string): Dirent[] {
  try {
    return readdirSync(folder, { withFileTypes: true })
  } catch {
    return []
  }
}

/** As the system goes there: behind a link, `..` leads out of where the link leads. */
function findRealPath(path: string): string {
  try {
    return realpathSync.native(path)
  } catch {
    return path
  }
}

/**
 * Gives what a path with wildcards stands for and could be a key or lead to one, and some more; nothing where there is too
 * much.
 */
function createExpansion(keys: KeyFiles): (path: string) => string[] | undefined {
  const known = new Map<string, string[]>()
  const listNames = (path: string) => {
    const folder = findRealPath(path)
    const hasKeys = keys.include(folder) || keys.mayLieIn(folder)
    // Elsewhere, what is neither a folder nor a link is no key, and there may be very many.
    const entries = listEntries(folder).filter((entry) => hasKeys || !entry.isFile())
    return entries.map(({ name }) => name)
  }
  return (path) => {
    let found = ['']
    for (const segment of path.split('/').slice(1)) {
      const [start = ''] = segment.split(WILDCARD, 1)
      const end = /[^*?\]]*$/.exec(segment)![0]
      const isMatch = (name: string) =>
        name.startsWith(start) && name.endsWith(end) && (start !== '' || !name.startsWith('.'))
      found = found.flatMap((folder) => {
        if (!WILDCARD.test(segment)) return [`${folder}/${segment}`]
        const names = known.get(folder) ?? listNames(`${folder}/`)
        known.set(folder, names)
        return names.filter(isMatch).map((name) => `${folder}/${name}`)
      })
      if (found.length > MOST_FILES) return undefined
    }
    return found
  }
}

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
  const expandWildcards = createExpansion(keys)
  let looked = 0
  const isKey = (path: string, reader?: FolderReader, follows = false) => {
    const hasWildcard = WILDCARD.test(path)
    if (hasWildcard && isWindows()) {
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
