import { listNamed } from './command-folders'
import { REVISION } from './file-filters'
import {
  ALL_KEPT,
  CHANGED_LINES,
  has,
  isOption,
  isUnknown,
  listPaths,
  LIST_KEPT,
  NAMES_ONLY,
  type GitReading,
} from './git-questions'
import { findUndone } from './git-undoing'

/** By these, git tells which files have changed, and not what in them. */
const SUMMARY =
  /^(-[qs]|--(no-patch|quiet|raw|summary|name-(only|status)|stat|numstat|shortstat|dirstat|compact-summary)(=.*)?)$/
const PATCH = /^(-[pucU]\d*|-L.*|--(patch|unified|cc|remerge-diff|word-diff|color-words)\b.*)$/

/** How they are shown does not matter here; and to ask must neither write a file nor start a program. Names may be cut short. */
const SHOWING = /^(-[MC]\d*%?$|--(o|te|ext|exi|ch|format|pretty|graph|show-s|rel|line-p|sub|find-|ignore-su))/

/** `HEAD:a` is a file, and found by its name. */
const FILE_OF_STATE = /^[^:]+:./

function findChanges(command: string, words: readonly string[]): GitReading | undefined {
  const isPatch = has(words, PATCH)
  const isSummary = !/^(diff|show)$/.test(command) || has(words, SUMMARY)
  if ((isSummary && !isPatch) || words.includes('--no-index')) return undefined
  const chosen = words.filter(
    (word) => ![PATCH, SUMMARY, SHOWING, FILE_OF_STATE].some((one) => one.test(word)),
  )
  // Without a state, another one would be shown.
  if (words.some((word) => FILE_OF_STATE.test(word)) && chosen.every(isOption)) return undefined
  const options = /^diff(-index|-files)?$/.test(command) ? CHANGED_LINES : [...NAMES_ONLY, '--format=']
  return { question: [command, ...options, ...chosen] }
}

function findStashed(words: readonly string[]): GitReading | undefined {
  if (!has(words, PATCH)) return undefined
  const name = words.find((word) => !isOption(word)) ?? '0'
  const state = /^\d+$/.test(name) ? `stash@{${name}}` : name
  return { question: ['diff', ...CHANGED_LINES, `${state}^1`, state] }
}

/** For `git format-patch a`, which writes all that came after. */
function findPatches(words: readonly string[]): GitReading {
  const paths = listPaths(words)
  const before = words.slice(0, words.length - paths.length)
  const counts = before.filter((word) => /^-\d+$/.test(word))
  const states = before.filter((word, i) => !isOption(word) && before[i - 1] !== '-o')
  const since = (state: string) => (state.includes('..') ? state : `${state}..`)
  const chosen =
    counts.length > 0 ? [...counts, ...states] : (states.length > 0 ? states : ['@{u}']).map(since)
  return { question: ['log', ...NAMES_ONLY, '--format=', ...chosen, '--', ...paths], isCopy: true }
}

function findKept(command: string, words: readonly string[]): GitReading | undefined {
  const named = words.filter((word, i) => !isOption(word) && words[i - 1] !== '-o')
  switch (command) {
    case 'log':
    case 'show':
    case 'diff':
    case 'diff-tree':
    case 'diff-index':
    case 'diff-files':
    case 'whatchanged':
      return findChanges(command, words)
    case 'difftool':
      // Its options are its own, and name programs.
      return { question: ALL_KEPT }
    case 'format-patch':
      return findPatches(words)
    case 'reflog':
      return has(words, PATCH) ? { question: ALL_KEPT } : undefined
    case 'status':
      // Once, it shows what will be committed, and twice, what else has changed.
      if (has(words, /^-\w*v\w*v/)) return findChanges('diff', ['HEAD'])
      return has(words, /^(-\w*v|--verb)/) ? findChanges('diff', ['--cached']) : undefined
    case 'stash':
      if (words[0] === 'show') return findStashed(words.slice(1))
      if (words[0] === 'list') return findKept('reflog', words)
      return undefined
    case 'grep': {
      const isPatternOption = (word = '') => /^-\w*[ef]$/.test(word)
      const others = words.filter((word, i) => !isOption(word) && !isPatternOption(words[i - 1]))
      const behindPattern = others.slice(words.some(isPatternOption) ? 0 : 1)
      const paths = words.includes('--')
        ? listPaths(words)
        : behindPattern.filter((word) => !REVISION.test(word))
      // What is no path is a state, in which all is searched.
      return { question: [...LIST_KEPT, '--error-unmatch', '--', ...paths] }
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

/** What a command puts where a later one of the same line finds it, as `git add` does for `git diff --cached`. */
export function findStaging([program, command = '', ...words]: readonly string[]): GitReading | undefined {
  if (program !== 'git' || words.some(isUnknown)) return undefined
  const named = words.filter((word) => !isOption(word))
  const listChanged = (...options: string[]) => ({
    question: [...LIST_KEPT, '--modified', ...options],
  })
  if (command === 'add') return listChanged('--others', '--exclude-standard', '--', ...named)
  if (command === 'commit') return has(words, /^(-\w*a|--all$)/) ? listChanged() : undefined
  if (command === 'reset') return findChanges('diff', named)
  const isPutBack = command === 'stash' && /^(pop|apply)$/.test(words[0] ?? '')
  return isPutBack ? findStashed(['-p', ...words.slice(1)]) : undefined
}

/** By these, `git ls-files` tells other files, and not more of each. */
const CHOOSES_FILES = /^(--|-[cdmo]+|--(cached|deleted|modified|others|exclude.*))$/

/** For commands that name files for others, such as `git diff --name-only`. */
export function findNamesQuestion([command = '', ...words]: readonly string[]):
  readonly string[] | undefined {
  if (command === 'ls-files')
    return words.some(isUnknown)
      ? ALL_KEPT
      : [...LIST_KEPT, ...words.filter((word) => !isOption(word) || CHOOSES_FILES.test(word))]
  if (command === 'status') return findStaging(['git', 'add'])?.question
  if (command === 'grep') return findGitReading(['git', command, ...words], false)?.question
  const isNaming = /^(diff|show|log)$/.test(command) && has(words, /^--name-/)
  return isNaming ? findGitReading(['git', command, '-p', ...words], false)?.question : undefined
}

/** `isToldNames`: by xargs, which puts more words behind it. */
export function findGitReading(
  [program, command = '', ...others]: readonly string[],
  isToldNames: boolean,
): GitReading | undefined {
  if (program !== 'git') return undefined
  const words = others.map((word) => word.replace(/^\$(PWD|\{PWD\})(?=\/|$)/, '.'))
  const found = findUndone(command, words) ?? findKept(command, words)
  if (!found || found.isChange || !(isToldNames || words.some(isUnknown))) return found
  const paths = listPaths(words)
  const isLimited = paths.length > 0 && !isToldNames && !paths.some(isUnknown)
  return { ...found, question: isLimited ? [...LIST_KEPT, '--', ...paths] : ALL_KEPT }
}
