import { readdirSync, realpathSync, type Dirent } from 'node:fs'
import { homedir } from 'node:os'
import { isAbsolute } from 'node:path'
import { findKeyFiles, type KeyFiles } from '../../config/key-files'
import { findFolders, isGit, listNamed, type CommandPlace } from './command-folders'
import type { ShellCommands } from './shell-validation'

/** Nobody needs more in order to read, and each is looked at. */
const MOST_FILES = 5000

const WILDCARD = /[*?[]/

const nameOf = (program: string) => program.toLowerCase().replace(/^.*[\\/]/, '')

/** Whether the program prints what lies below a folder, too; others tell no more than names. */
function readsFolders([program = '', ...words]: readonly string[]): boolean {
  const name = nameOf(program)
  if (name === 'rg') return true
  if (isGit([name])) return words.some((word) => word.startsWith('--no-i'))
  return (
    /^([ef]?grep|diff|select-string)$/.test(name) && words.some((word) => /^(-[^-]*[drR]|--[dr])/.test(word))
  )
}

/** Whether a program that reads folders also goes where links below them lead. */
function followsLinks([program = '', ...words]: readonly string[]): boolean {
  const name = nameOf(program)
  if (name === 'diff') return !words.some((word) => word.startsWith('--no-d'))
  const follows = name === 'rg' ? /^(-[^-]*L|--fo)/ : /^(-[^-]*R|--de)/
  return words.some((word) => follows.test(word))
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

/** Whether a program that reads folders is surely told which; a search without any looks where it runs. */
function isToldWhere([program = '', ...words]: readonly string[]): boolean {
  const name = nameOf(program)
  if (name === 'diff' || isGit([name])) return true
  // Others may take the next word for their value.
  const plainOption = name === 'rg' ? /^(-[ivnlowcsFHP]+|--\w.*=.*)$/ : /^(-[ivnlowcsFHPrREhIL]+|--\w.*=.*)$/
  const options = words.filter((word) => word.startsWith('-'))
  return words.length - options.length > 1 && options.every((option) => plainOption.test(option))
}

/** Also the parts of a program's text. */
const listPaths = (word: string) => [...listNamed(word), ...word.split(/["'\s=,;:(){}|<>]+/).filter(Boolean)]

/** The files that a path with wildcards stands for, and some more; nothing where there are too many. */
function expandWildcards(path: string): string[] | undefined {
  let found = ['']
  for (const segment of path.split('/').slice(1)) {
    const [start = ''] = segment.split(/[*?[]/, 1)
    const end = /[^*?\]]*$/.exec(segment)![0]
    const isMatch = (name: string) =>
      name.startsWith(start) && name.endsWith(end) && (start !== '' || !name.startsWith('.'))
    found = found.flatMap((folder) => {
      const names = WILDCARD.test(segment)
        ? listEntries(`${folder}/`).flatMap(({ name }) => (isMatch(name) ? [name] : []))
        : [segment]
      return names.map((name) => `${folder}/${name}`)
    })
    if (found.length > MOST_FILES) return undefined
  }
  return found
}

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

/** Whether a line of commands may print keys or logins of the user's. */
export function readsKeys(
  { commands, inputs }: ShellCommands,
  directory: unknown,
  place: CommandPlace,
): boolean {
  const folders = findFolders(commands, directory, place)
  if (!folders) return true
  const keys = findKeyFiles()
  const leadsToKeys = createLinkSearch(keys)
  const isKey = (path: string, isDeep: boolean, follows: boolean) => {
    const found = process.platform !== 'win32' && WILDCARD.test(path) ? expandWildcards(path) : [path]
    if (!found) return true
    const isDeepKey = (file: string) => keys.mayLieIn(file) || (follows && leadsToKeys(file))
    return found.map(findRealPath).some((file) => keys.include(file) || (isDeep && isDeepKey(file)))
  }
  return [...commands, ['<', ...inputs]].some((words) => {
    const isDeep = readsFolders(words)
    const follows = isDeep && followsLinks(words)
    // The folders of other users, and those that the shell remembers.
    if (words.slice(1).some((word) => listNamed(word).some((name) => /^~[^/\\]/.test(name)))) return true
    if ([...folders].some((folder) => isKey(folder, isDeep && !isToldWhere(words), follows))) return true
    const paths = new Set(words.slice(1).flatMap(listPaths))
    return [...paths].some((path) => {
      if (isAbsolute(path)) return isKey(path, isDeep, follows)
      if (path.startsWith('~')) return isKey(homedir() + path.slice(1), isDeep, follows)
      return [...folders].some((folder) => isKey(`${folder}/${path}`, isDeep, follows))
    })
  })
}
