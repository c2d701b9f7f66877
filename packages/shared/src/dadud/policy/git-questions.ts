/** A command of git that names the files which another one prints or copies: it keeps more of them than lie in the folder. */
export interface GitReading {
  question: readonly string[]
  /** Where it is asked, if not where the command runs. */
  from?: readonly string[]
  /** To where no rule holds. */
  isCopy?: boolean
  /** The files are put back to what git keeps of them, or removed. */
  isChange?: boolean
}

export interface KeptByGit extends GitReading {
  folder: string
}

export const LIST_KEPT = ['ls-files', '-z', '--full-name']

/** Stands in for a question that can't be asked. */
export const ALL_KEPT = [...LIST_KEPT, ':/']

/** A file that got another name counts by both. What is new in a submodule, only programs of its own could tell. */
const NAMES = [
  '-z',
  '-r',
  '--no-relative',
  '--no-renames',
  '--no-ext-diff',
  '--no-textconv',
  '--ignore-submodules=dirty',
]
export const NAMES_ONLY = ['--name-only', ...NAMES]
/** Files that were only touched have no lines to show. */
export const CHANGED_LINES = ['--numstat', ...NAMES]

export const isOption = (word: string) => word.startsWith('-')
/** No question can be asked with it. */
export const isUnknown = (word: string) => /[$`]|\{\}/.test(word)
export const has = (words: readonly string[], pattern: RegExp) => words.some((word) => pattern.test(word))

/** What stands behind `--`, where there is nothing but paths. */
export const listPaths = (words: readonly string[]) =>
  words.includes('--') ? words.slice(words.indexOf('--') + 1) : []
