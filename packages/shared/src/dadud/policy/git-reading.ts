import { listNamed } from './command-folders'
import { REVISION } from './file-filters'

/** A command of git that names the files which another one prints or copies: it keeps more of them than lie in the folder. */
export interface GitReading {
  question: readonly string[]
  /** Where it is asked, if not where the command runs. */
  from?: readonly string[]
  /** To where no rule holds. */
  isCopy?: boolean
}

export interface KeptByGit extends GitReading {
  folder: string
}

/** Stands in for a question that can't be asked. */
export const ALL_KEPT = ['ls-files', '-z', '--full-name', ':/']

const NAMES_ONLY = ['--name-only', '-z', '--no-relative', '--no-ext-diff', '--no-textconv']

/** By these, git tells which files have changed, and not what in them. */
const SUMMARY =
  /^(-s|--(no-patch|quiet|raw|summary|name-(only|status)|stat|numstat|shortstat|dirstat|compact-summary)(=.*)?)$/
const PATCH = /^(-[pucU]\d*|-L.*|--(patch|unified|cc|remerge-diff|word-diff|color-words)\b.*)$/

/** They say which states and files are meant, some of them by the next word. */
const CHOOSING =
  /^(-|-\d+|-[nSG].*|-[imcER]|--(author|committer|grep|since|until|after|before|diff-filter|skip|max-count|first-parent|(no-)?merges|all|branches|remotes|tags|cached|staged|merge-base|follow|reverse|invert-grep|pickaxe-(all|regex)|cc)?(=.*)?)$/s

/** `HEAD:a` is a file, and found by its name. */
const FILE_OF_STATE = /^[^:]+:./

const ONLY_SHELL_KNOWS = /[$`]|\{\}/

function findChanges(command: string, words: readonly string[]): GitReading | undefined {
  const isPatch = words.some((word) => PATCH.test(word))
  const isSummary = command === 'log' || words.some((word) => SUMMARY.test(word))
  if ((isSummary && !isPatch) || words.includes('--no-index')) return undefined
  const meant = words.filter((word) => !word.startsWith('-') || CHOOSING.test(word))
  const chosen = meant.filter((word) => !FILE_OF_STATE.test(word))
  if (chosen.length < meant.length && chosen.length === 0) return undefined
  return { question: [command, ...NAMES_ONLY, ...(command === 'diff' ? [] : ['--format=']), ...chosen] }
}

function findStashed(words: readonly string[]): GitReading | undefined {
  if (!words.some((word) => PATCH.test(word))) return undefined
  const name = words.find((word) => !word.startsWith('-')) ?? '0'
  const state = /^\d+$/.test(name) ? `stash@{${name}}` : name
  return { question: ['diff', ...NAMES_ONLY, `${state}^1`, state] }
}

function findKept(command: string, words: readonly string[]): GitReading | undefined {
  const named = words.filter((word, i) => !word.startsWith('-') && words[i - 1] !== '-o')
  switch (command) {
    case 'log':
    case 'show':
    case 'diff':
      return findChanges(command, words)
    case 'stash':
      return words[0] === 'show' ? findStashed(words.slice(1)) : undefined
    case 'grep': {
      const paths = named.slice(1).filter((word) => !REVISION.test(word))
      return { question: ['ls-files', '-z', '--full-name', '--', ...paths] }
    }
    case 'archive':
      return { question: ['ls-tree', '-r', '-z', '--name-only', '--full-name', ...named], isCopy: true }
    case 'worktree':
      return words[0] === 'add' ? { question: ALL_KEPT, isCopy: true } : undefined
    case 'clone': {
      const from = words.flatMap(listNamed).map((word) => word.replace(/^file:\/\//, ''))
      return { question: ALL_KEPT, from, isCopy: true }
    }
    default:
      return undefined
  }
}

/** `isToldNames`: by xargs, which puts more words behind it. */
export function findGitReading(
  [program, command = '', ...words]: readonly string[],
  isToldNames: boolean,
): GitReading | undefined {
  const found = program === 'git' ? findKept(command, words) : undefined
  const isKnown = !isToldNames && !words.some((word) => ONLY_SHELL_KNOWS.test(word))
  return found && !isKnown ? { ...found, question: ALL_KEPT } : found
}
