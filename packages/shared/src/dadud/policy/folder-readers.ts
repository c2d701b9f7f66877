import { isGit } from './command-folders'
import { readFilters, takeFromGit } from './file-filters'
import type { FilesBelow } from './file-search'

/** The options by which a program prints what lies below a folder, too; others tell no more than names. */
export interface FolderReader {
  reads: RegExp
  /** It also goes where links below the folder lead. */
  followsLinks?: RegExp
  /** They take no value: behind others, the next word may not be the folder. Absent where one must be named. */
  plainOptions?: RegExp
}

const isWindows = () => process.platform === 'win32'
const ALWAYS = /(?:)/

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

/** `ag` searches like `rg`, and so does `git grep` by options for files that git does not keep. */
function toSearch(line: readonly string[]): readonly string[] {
  const [program = '', ...words] = line
  if (program === 'ag') return ['rg', ...words]
  if (program === 'diff') return [program, ...words.map((word) => (word === '-x' ? '--exclude' : word))]
  const start = words.findIndex((word, i) => !word.startsWith('-') && !/^-[Cc]$/.test(words[i - 1] ?? ''))
  const isOutside = words.some((word) => /^--(untracked|no-index|no-exclude)/.test(word))
  return isGit([program]) && words[start] === 'grep' && isOutside ? ['rg', ...words.slice(start + 1)] : line
}

export function findFolderReader(line: readonly string[]): FolderReader | undefined {
  const [program = '', ...words] = toSearch(line)
  const name = program.toLowerCase().replace(/^.*[\\/]|\.exe$/g, '')
  const reader = isWindows() && name === 'ls' ? LISTING : FOLDER_READERS.get(name)
  return reader && words.some((word) => reader.reads.test(word)) ? reader : undefined
}

/** Whether a search is surely told which folder it goes through; else it may be the one where it runs. */
export function namesFolder({ plainOptions }: FolderReader, line: readonly string[]): boolean {
  if (!plainOptions) return true
  const [, ...words] = toSearch(line)
  const options = words.filter((word) => word.startsWith('-'))
  return words.length - options.length > 1 && options.every((option) => plainOptions.test(option))
}

export const SEES_HIDDEN = /^(-[^-]*[u.]|--hidden|--un|--no-in)/

/** What a command reads with all that lies below. `rg` reads its input where it names no folder, `grep -r` never does. */
export function findSearch(line: readonly string[], hasInput: boolean): FilesBelow | undefined {
  const reader = findFolderReader(line)
  const [program = '', ...words] = toSearch(line)
  if (!reader || words.includes('--files')) return undefined
  const isRipgrep = /(^|[\\/])rg$/.test(program)
  const { rest, ...choice } = readFilters(words, isRipgrep)
  // The numbers belong to options.
  const named = rest.filter((word) => !/^(-|\d+$)/.test(word))
  // What `-g` names is searched even if hidden.
  const seesHidden = !isRipgrep || choice.wanted.length > 0 || words.some((word) => SEES_HIDDEN.test(word))
  if (!reader.plainOptions) return { folders: named, seesHidden, choice }
  if (isGit(line)) return { ...takeFromGit(named.slice(1)), seesHidden }
  const isHere = named.length < 2 && !(hasInput && isRipgrep)
  return { folders: isHere ? ['.'] : named.slice(1), seesHidden, choice }
}
