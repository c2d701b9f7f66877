import { listNamed } from './command-folders'
import { REVISION } from './file-filters'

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

/** Stands in for a question that can't be asked. */
export const ALL_KEPT = ['ls-files', '-z', '--full-name', ':/']

const NAMES_ONLY = ['--name-only', '-z', '--no-relative', '--no-ext-diff', '--no-textconv']

/** By these, git tells which files have changed, and not what in them. */
const SUMMARY =
  /^(-s|--(no-patch|quiet|raw|summary|name-(only|status)|stat|numstat|shortstat|dirstat|compact-summary)(=.*)?)$/
const PATCH = /^(-[pucU]\d*|-L.*|--(patch|unified|cc|remerge-diff|word-diff|color-words)\b.*)$/

/** How they are shown does not matter here; and to ask must neither write a file nor start a program. Names may be cut short. */
const SHOWING = /^--(o|te|ext|exi|ch|format|pretty|graph|show-s|rel|sub)/

/** `HEAD:a` is a file, and found by its name. */
const FILE_OF_STATE = /^[^:]+:./

const ONLY_SHELL_KNOWS = /[$`]|\{\}/

const isOption = (word: string) => word.startsWith('-')

function findChanges(command: string, words: readonly string[]): GitReading | undefined {
  const isPatch = words.some((word) => PATCH.test(word))
  const isSummary = command === 'log' || words.some((word) => SUMMARY.test(word))
  if ((isSummary && !isPatch) || words.includes('--no-index')) return undefined
  const chosen = words.filter(
    (word) => ![PATCH, SUMMARY, SHOWING, FILE_OF_STATE].some((one) => one.test(word)),
  )
  // Without a state, another one would be shown.
  if (words.some((word) => FILE_OF_STATE.test(word)) && chosen.every(isOption)) return undefined
  return { question: [command, ...NAMES_ONLY, ...(command === 'diff' ? [] : ['--format=']), ...chosen] }
}

function findStashed(words: readonly string[]): GitReading | undefined {
  if (!words.some((word) => PATCH.test(word))) return undefined
  const name = words.find((word) => !isOption(word)) ?? '0'
  const state = /^\d+$/.test(name) ? `stash@{${name}}` : name
  return { question: ['diff', ...NAMES_ONLY, `${state}^1`, state] }
}

/** What would be lost of files that have changed since. */
function findPutBack(words: readonly string[]): GitReading {
  const start = words.indexOf('--')
  const states = words.slice(0, Math.max(start, 0)).filter((word) => !isOption(word))
  const paths = words.slice(start + 1).filter((word) => !isOption(word))
  return { question: ['diff', ...NAMES_ONLY, ...states, '--', ...paths], isChange: true }
}

function findKept(command: string, words: readonly string[]): GitReading | undefined {
  const named = words.filter((word, i) => !isOption(word) && words[i - 1] !== '-o')
  switch (command) {
    case 'log':
    case 'show':
    case 'diff':
      return findChanges(command, words)
    case 'stash':
      if (words[0] === 'show') return findStashed(words.slice(1))
      return /^(push|save|-.*|)$/.test(words[0] ?? '') ? findPutBack(['HEAD', '--']) : undefined
    case 'reset':
      return words.includes('--hard') ? findPutBack([named[0] ?? 'HEAD', '--']) : undefined
    case 'checkout':
    case 'restore':
      return named.length > 0 && !words.includes('--staged') ? findPutBack(words) : undefined
    case 'clean': {
      const kept = words.some((word) => /^-\w*[xX]/.test(word)) ? [] : ['--exclude-standard']
      const question = ['ls-files', '--others', '-z', '--full-name', ...kept, '--', ...named]
      return words.some((word) => /^(-\w*f|--force)/.test(word)) ? { question, isChange: true } : undefined
    }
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
  [program, command = '', ...others]: readonly string[],
  isToldNames: boolean,
): GitReading | undefined {
  if (program !== 'git') return undefined
  const words = others.map((word) => word.replace(/^\$(PWD|\{PWD\})(?=\/|$)/, '.'))
  const found = findKept(command, words)
  const isKnown = !isToldNames && !words.some((word) => ONLY_SHELL_KNOWS.test(word))
  // Whoever goes to another branch changes nothing that matters here.
  return found && !isKnown && !found.isChange ? { ...found, question: ALL_KEPT } : found
}
