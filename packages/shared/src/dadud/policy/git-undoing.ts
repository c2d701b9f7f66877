import {
  CHANGED_LINES,
  has,
  isOption,
  isUnknown,
  listPaths,
  LIST_KEPT,
  type GitReading,
} from './git-questions'

/** What would be lost of files that are not as git keeps them, or as it kept them in the state that is named. */
function findPutBack(words: readonly string[]): GitReading {
  const isSource = (i: number) => /^(-s|--source)$/.test(words[i - 1] ?? '')
  const source = words.flatMap((word, i) => (isSource(i) ? word : (/^--source=(.+)/.exec(word)?.[1] ?? [])))
  const named = words.filter((word, i) => (word === '--' || !isOption(word)) && !isSource(i))
  // Of several, the first may be a state, which git tells. One alone would be another branch.
  const chosen = named.length > 1 ? [...source, ...named].filter((word) => !isUnknown(word)) : named
  const separator = chosen.includes('--') || chosen.length > 1 ? [] : ['--']
  return { question: ['diff', ...CHANGED_LINES, ...separator, ...chosen], isChange: true }
}

/** What goes from the folder: changes, and files that git does not keep if an option says so. */
function findStashing(words: readonly string[]): GitReading {
  const isMessage = (i: number) => /^(-\w*m|--message)$/.test(words[i - 1] ?? '')
  const named =
    words[0] === 'push' ? words.filter((word, i) => i > 0 && !isOption(word) && !isMessage(i)) : []
  const paths = words.includes('--') ? listPaths(words) : named
  if (!has(words, /^(-\w*[ua]|--include-untracked|--all)$/)) return findPutBack(['HEAD', '--', ...paths])
  const ignored = has(words, /^(-\w*a|--all)$/) ? [] : ['--exclude-standard']
  return { question: [...LIST_KEPT, '--modified', '--others', ...ignored, '--', ...paths], isChange: true }
}

/** Of commands that put files back or remove them: whoever goes to another branch changes nothing that matters here. */
export function findUndone(command: string, words: readonly string[]): GitReading | undefined {
  const named = words.filter((word) => !isOption(word))
  switch (command) {
    case 'reset':
      return words.includes('--hard')
        ? findPutBack([named.find((word) => !isUnknown(word)) ?? 'HEAD', '--'])
        : undefined
    case 'stash':
      return /^(push|save|-.*|)$/.test(words[0] ?? '') ? findStashing(words) : undefined
    case 'rm':
      return words.includes('--cached')
        ? undefined
        : { question: [...LIST_KEPT, '--', ...named], isChange: true }
    case 'switch':
    case 'checkout':
      if (has(words, /^(-f|--force|--discard-changes)$/)) return findPutBack(['HEAD', '--'])
      if (command === 'switch' || has(words, /^(-[bB]|--orphan)$/)) return undefined
      return named.length > 0 ? findPutBack(words) : undefined
    case 'restore':
      return has(words, /^(-S|--staged)$/) && !has(words, /^(-W|--worktree)$/)
        ? undefined
        : findPutBack(words.includes('--') ? words : ['--', ...words])
    case 'clean': {
      const isPattern = (i: number) => /^-\w*e$/.test(words[i - 1] ?? '')
      const kept = words.flatMap((word, i) =>
        isPattern(i) ? `--exclude=${word}` : word.startsWith('--exclude=') ? word : [],
      )
      if (!has(words, /^-\w*[xX]/)) kept.push('--exclude-standard')
      const paths = words.filter((word, i) => !isOption(word) && !isPattern(i))
      const question = [...LIST_KEPT, '--others', ...kept, '--', ...paths]
      return has(words, /^(-\w*f|--force)/) ? { question, isChange: true } : undefined
    }
    default:
      return undefined
  }
}
