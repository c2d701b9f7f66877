import type { OrvanPermissionRules } from '@lumet/shared/dadud/core/engine-settings-types'
import { listChoices, listNamed, toPath } from '@lumet/shared/dadud/policy/command-folders'
import { isTaken, type Search } from '@lumet/shared/dadud/policy/file-search'
import type { KeptByGit } from '@lumet/shared/dadud/policy/git-questions'
import { createExpansion, listEntries, MOST_FILES, WILDCARD } from '@lumet/shared/dadud/policy/wildcards'
import { followLinks } from '@lumet/shared/utils/path-containment'
import { expandPath, isPathInsideOrEqual } from '@lumet/shared/utils/paths'
import { isFolder } from '@lumet/shared/utils/regular-files'
import { existsSync } from 'node:fs'
import { join, relative } from 'node:path'
import { listKeptByGit } from './kept-by-git'
import { foldPath, listPlaces, parseRule, toPathMatcher } from './rule-matching'

/** What a call names beside its own target, any of which may be a file. */
export interface NamedFiles {
  words: Iterable<string>
  changed: Iterable<string>
  /** Those in which a shell puts the names of files in place of wildcards. */
  wildcards?: ReadonlySet<string>
  /** What it reads or copies with all that lies below. */
  searched?: readonly Search[]
  keptByGit?: readonly KeptByGit[]
  /** Each in which it may work. */
  folders: Iterable<string>
}

/** Behind a colon, git names a file as it was, behind `@`, curl one to send, and behind `if=`, dd one to copy. */
const listFiles = (word: string) =>
  listChoices(word)
    .flatMap((name) => [
      name,
      ...[/^[^:\s]*:/, /^[^@\s]*@/, /^[io]f=/].map((start) => name.replace(start, '')),
    ])
    .flatMap(listNamed)

/** Gives what a path with wildcards stands for; plain files only where the rules may mean some. */
function createExpansionFor(patterns: string[], cwd: string): (path: string) => string[] | undefined {
  const starts = patterns
    .flatMap((pattern) => [pattern, expandPath(pattern, cwd)])
    .map((path) => path.split(WILDCARD)[0]!)
    .flatMap((start) => [start, followLinks(start)])
    .map(foldPath)
  return createExpansion((folder) => {
    const place = foldPath(folder)
    return starts.some((start) => start.startsWith(place) || place.startsWith(start))
  })
}

/** Thousands of files that nobody wrote would stand in for all others. */
const NOT_ENTERED = /^(node_modules|\.git|\.venv)$/

/** The files themselves, and those that lie in the folders; of very many, the upper ones. */
function listFilesBelow(paths: readonly string[]): string[] {
  const folders = paths.filter(isFolder)
  const files = paths.filter((path) => !folders.includes(path))
  const { length } = folders
  for (const [i, folder] of folders.entries()) {
    if (i >= length && files.length + folders.length > MOST_FILES) break
    for (const entry of listEntries(folder))
      if (!entry.isDirectory()) files.push(join(folder, entry.name))
      else if (!NOT_ENTERED.test(entry.name)) folders.push(join(folder, entry.name))
  }
  return files
}

/** Whether any of the patterns means a file that goes by any of these paths. */
function createMatcher(patterns: string[], cwd: string): (paths: string[]) => boolean {
  const matchers = patterns.map((pattern) => toPathMatcher(pattern, cwd, false))
  return (paths) => matchers.some((matches) => matches(paths))
}

/** The searches that come upon a forbidden file that is there. */
function findSearches(patterns: string[], cwd: string, searches: readonly Search[]): Search[] {
  if (searches.length === 0 || patterns.length === 0) return []
  const expand = createExpansion(() => true, foldPath)
  const forbidden = patterns
    // "src/**/a" is also "src/a".
    .flatMap((pattern) => [pattern, pattern.replace(/\*\*[\\/]/g, '')])
    .flatMap((pattern) => expand(expandPath(pattern.replace(/[\\/]\**$/, ''), cwd)) ?? [])
    .filter((path) => existsSync(path))
    .map(followLinks)
  const files = listFilesBelow([...new Set(forbidden)])
  // And any that lies further down. Most are told apart by the end of the pattern: thousands of files meet hundreds of them.
  const deep = patterns
    .filter((pattern) => /\*\*[\\/]/.test(pattern))
    .map((pattern) => ({
      end: foldPath(pattern)
        .split(/[*?\]\\/]/)
        .at(-1)!,
      matches: toPathMatcher(pattern, cwd, false),
    }))
  const isDeep = (path: string) => {
    const place = foldPath(path)
    return deep.some(({ end, matches }) => place.includes(end) && matches([path]))
  }
  const isForbidden = createMatcher(patterns, cwd)
  const known = new Map<string, string[]>()
  const listDeep = (folder: string) => {
    const found = known.get(folder) ?? listFilesBelow([folder]).filter(isDeep)
    known.set(folder, found)
    return found
  }
  return searches.filter((search) => {
    if (!existsSync(search.folder)) return false
    const start = followLinks(search.folder)
    const isFound = (path: string) =>
      isPathInsideOrEqual(start, path) && isTaken(search, relative(start, path))
    if (search.namedByGit)
      return listKeptByGit(start, search.namedByGit).some(
        (path) => isForbidden([path]) && existsSync(path) && isFound(path),
      )
    return files.some(isFound) || (deep.length > 0 && listDeep(start).some(isFound))
  })
}

/** Those by which git prints or copies a forbidden file, which may be there no more. */
function findKeptByGit(patterns: string[], cwd: string, readings: readonly KeptByGit[]): KeptByGit[] {
  if (patterns.length === 0) return []
  const isForbidden = createMatcher(patterns, cwd)
  return readings.filter(({ folder, question }) =>
    listKeptByGit(folder, question).some((path) => isForbidden([path])),
  )
}

/**
 * How a command or a server's tool may reach a file that the user's rules keep from the agent's own tools: nobody knows
 * what such a call makes of its words, while a search surely comes upon what lies in its way.
 */
export function findWayToForbiddenFile(
  { deny }: OrvanPermissionRules,
  cwd: string,
  getFiles: () => NamedFiles,
): 'word' | 'search' | undefined {
  const listPatterns = (names: string[]) =>
    deny
      .map(parseRule)
      .flatMap(({ name, pattern = '*' }) => (names.includes(name) && pattern !== '*' ? pattern : []))
  const unread = listPatterns(['Read', 'read_file'])
  const unchanged = listPatterns(['Edit', 'Write', 'edit', 'write_file'])
  if (unread.length + unchanged.length === 0) return undefined
  const files = getFiles()
  const { words, changed, wildcards, folders } = files
  const listPaths = (name: string) => [...folders].map((place) => toPath(name, place))

  const isNamed = (patterns: string[], names: Iterable<string>, isChange: boolean) => {
    if (patterns.length === 0) return false
    const isMeant = createMatcher(patterns, cwd)
    const isForbidden = (path: string, isFolderMeant: boolean) => {
      const places = [...new Set(listPlaces(path))]
      // Who names a folder means what lies in it.
      const inside = isFolderMeant ? places.map((place) => join(place, '*')) : []
      return isMeant([...places, ...inside])
    }
    const expand = createExpansionFor(patterns, cwd)
    let looked = 0
    const isMeantByWildcard = (word: string, path: string) => {
      const found = expand(path)
      // More than can be looked at may hold anything.
      if (!found || (looked += found.length) > MOST_FILES) return true
      // Who reads all that is there, such as their sizes, rarely goes into folders.
      const isFolderMeant = isChange || !/(^|\/)\*\/?$/.test(word)
      const meant = word.endsWith('/') ? found.filter(isFolder) : found
      return meant.some((path) => isForbidden(path, isFolderMeant))
    }
    return (
      [...new Set([...names].flatMap(listFiles).flatMap(listPaths))].some((path) =>
        isForbidden(path, true),
      ) ||
      [...names].some(
        (word) => wildcards?.has(word) && listPaths(word).some((path) => isMeantByWildcard(word, path)),
      )
    )
  }
  if (isNamed(unread, [...folders, ...words], false) || isNamed(unchanged, changed, true)) return 'word'
  const { searched = [], keptByGit = [] } = files
  const findWays = (patterns: string[], isChanging: boolean): { isCopy?: boolean }[] => {
    const isWanted = ({ isChange = false }) => isChange === isChanging
    return [
      ...findSearches(patterns, cwd, searched.filter(isWanted)),
      ...findKeptByGit(patterns, cwd, keptByGit.filter(isWanted)),
    ]
  }
  if (findWays(unchanged, true).length > 0) return 'word'
  const found = findWays(unread, false)
  if (found.length === 0) return undefined
  // Whoever copies a folder can't leave that to a tool.
  return found.every(({ isCopy }) => isCopy) ? 'word' : 'search'
}
