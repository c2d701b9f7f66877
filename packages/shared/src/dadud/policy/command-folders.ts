import { expandPath, isPathInsideOrEqual } from '../../utils/paths'
import { isInSessionFolder, type SessionFolders } from './write-targets'

export const isGit = ([program = '']: readonly string[]) => /(^|[\\/])git(\.exe)?$/i.test(program)

/** Where programs such as git, make and tar work when they are told so: each name is seen from the one before. */
export const listWorkFolders = (words: readonly string[]): string[] =>
  words.flatMap((word, i) => {
    if (/^(-\w*C|--directory|--chdir)$/.test(word)) return words[i + 1] ?? []
    return /^(?:-C|--(?:directory|chdir)=)(.+)/s.exec(word)?.[1] ?? []
  })

/** Nobody needs more in order to read; each step may double them. */
const MOST_FOLDERS = 100

export interface CommandPlace extends SessionFolders {
  workingDirectory?: string
}

/** Each folder in which a line may run its commands. */
export type Folders = ReadonlySet<string>

/** For who may only agree to what is sure: gives nothing where only the shell knows. */
export function findFolders(
  commands: readonly string[][],
  directory: unknown,
  { workingDirectory }: CommandPlace,
): Folders | undefined {
  const visited = new Set([expandPath(typeof directory === 'string' ? directory : '.', workingDirectory)])
  for (const words of commands) {
    const [program = '', ...others] = words
    const named = isGit(words) ? listWorkFolders(others) : []
    if (/^(cd|chdir|sl|pushd|set-location|push-location)$/i.test(program)) {
      const target = others.find((word) => !word.startsWith('-')) ?? '~'
      // `-P` follows links first, and `-` goes back; PowerShell's options say no more than what follows.
      const isPlain = process.platform === 'win32' || !others.some((word) => word.startsWith('-'))
      // Where a wildcard leads is not known here.
      if (!isPlain || /[*?[]/.test(target)) return undefined
      named.push(target)
    }
    // The folders of other users, and those that the shell remembers.
    if (named.some((path) => /^~[^/\\]/.test(path))) return undefined
    // A folder that can't be entered is not left either, so that each step may begin in any of them.
    for (const path of named) for (const folder of [...visited]) visited.add(expandPath(path, folder))
    if (visited.size > MOST_FOLDERS) return undefined
  }
  return visited
}

const HOME = /^\$(HOME\b|\{HOME\})/
const HERE = /^(\$(PWD\b|\{PWD\}|\(pwd\))|`pwd`|~\+)/

/** As far as it is known without a shell. */
export const toPath = (name: string, folder: string) =>
  expandPath(name.replace(HOME, '~').replace(HERE, '.'), folder)

/** Nobody needs more in one word. */
const MOST_CHOICES = 100

/** A shell makes several words of `{a,b}/c`. */
export function listChoices(word: string): string[] {
  const found = new Set([word])
  for (const one of found) {
    const [braces = ''] = /\{[^{}]*,[^{}]*\}/.exec(one) ?? []
    if (!braces || found.size > MOST_CHOICES) continue
    for (const choice of braces.slice(1, -1).split(',')) found.add(one.replace(braces, () => choice))
  }
  return [...found]
}

/** What a word may name: itself, or what stands behind its options. */
export const listNamed = (word: string): string[] => {
  const behindOptions = /^-\w/.test(word) ? [1, 2, 3, 4].map((length) => word.slice(1 + length)) : []
  return [word, word.replace(/^-[^=]*=/, ''), ...behindOptions].filter(
    (name) => name && !name.startsWith('-'),
  )
}

/** Whether the command names a place outside of the working folder. */
export function leavesFolder(
  [, ...words]: readonly string[],
  directory: unknown,
  { workingDirectory = '.' }: CommandPlace,
): boolean {
  const folder = expandPath(typeof directory === 'string' ? directory : '.', workingDirectory)
  return words
    .flatMap(listNamed)
    .some(
      (name) =>
        /^[/~]|(^|\/)\.\.(\/|$)/.test(name) &&
        !isPathInsideOrEqual(workingDirectory, expandPath(name, folder)),
    )
}

/** Whether the line runs its commands in the working folder or below: elsewhere, others may have written what they run. */
export const staysInFolder = (folders: Folders, { workingDirectory = '.' }: CommandPlace): boolean =>
  [...folders].every((folder) => isPathInsideOrEqual(workingDirectory, folder))

/**
 * Whether a command of the line works in or on the session's own folders. There the agent writes without asking, also
 * what a program would run.
 */
export function usesSessionFolders(
  commands: readonly string[][],
  folders: Folders,
  place: CommandPlace,
): boolean {
  const named = commands.flatMap(([, ...words]) => words.flatMap(listNamed))
  return [...folders].some((folder) =>
    ['.', ...named].some((path) => isInSessionFolder(expandPath(path, folder), place)),
  )
}
