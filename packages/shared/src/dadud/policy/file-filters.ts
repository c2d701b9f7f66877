import { ANY, takeAll, toChoice, toExpression, type FileChoice } from './file-choice'

// How commands say which files they take: by options such as `--exclude`, by the tests of `find`, by the paths of git.

const FILTER = /^(--(?:include|exclude(?:-dir)?|i?glob|type)(?==|$)|-[gt](?=[^=]|$))=?(.*)$/s

/** Gives the other words, too. `-g` and `-t` say something else to most programs. */
export function readFilters(words: readonly string[], isRipgrep: boolean): FileChoice & { rest: string[] } {
  const rest: string[] = []
  const choice = takeAll()
  const wanted: string[] = []
  for (let i = 0; i < words.length; i++) {
    const word = words[i]!
    const [, option = '', joined = ''] = FILTER.exec(word) ?? []
    if (!option || (/^-\w/.test(option) && !isRipgrep)) {
      rest.push(word)
      continue
    }
    const value = joined || (words[++i] ?? '')
    const isUnwanted = option.startsWith('--exclude') || value.startsWith('!')
    // Most types are called by how their files end.
    const pattern = /^(-t|--type)$/.test(option) ? `*.${value}*` : value.replace(/^!/, '')
    const expression = isUnwanted ? toExpression(pattern) : undefined
    if (expression) choice.unwanted.push(expression)
    if (isUnwanted) choice.leavingOut.push(joined ? word : value)
    else wanted.push(pattern)
  }
  return { ...choice, wanted: toChoice(wanted).wanted, rest }
}

/** Of other tests, only `find` knows what they give; these are none, or are read by themselves. */
const NO_TEST = /^-(a|and|o|or|not|prune|maxdepth|mindepth|depth|print0?|ls)$/

const MOST_TESTS = 500

/** Of such expressions, most only say how a file ends: `.*\.\(ts\|js\)`, or without the backslashes. */
function readEnding(test: string, value: string): RegExp | undefined {
  const [, one, several] = /^\.\*\\\.(?:(\w+)|\\?\((\w+(?:\\?\|\w+)*)\\?\))\$?$/.exec(value) ?? []
  const endings = one ?? several?.replaceAll('\\', '')
  return /^-i?regex$/.test(test) && endings ? new RegExp(`\\.(${endings})$`, 'is') : undefined
}

const isNot = (word = '') => word === '!' || word === '-not'
const isOr = (word = '') => word === '-o' || word === '-or'

/** Of the tests of `find`, names count, and how they are joined; parentheses only behind a "not". */
export function readFindTests(tests: readonly string[]): FileChoice {
  const choice = takeAll()
  // Each is held against all forbidden files.
  if (tests.length > MOST_TESTS) return choice
  const lastPrune = tests.lastIndexOf('-prune')
  let isNotGroup = false
  for (const [i, word] of tests.entries()) {
    const value = tests[i + 1] ?? ''
    if (word === '(' || word === ')') isNotGroup = word === '(' && isNot(tests[i - 1])
    if (word === '-maxdepth') choice.depth = Number(value)
    if (word === '-type' && value === 'f' && !isNot(tests[i - 1])) {
      const isChoice = isOr(tests[i + 2]) || (isOr(tests[i - 1]) && i - 2 !== lastPrune)
      choice.isFilesOnly = !isChoice
    }
    if (!word.startsWith('-') || NO_TEST.test(word)) continue
    const [, kind] = /^-i?(name|path|wholename)$/.exec(word) ?? []
    const isPruned = i < lastPrune
    const expression = kind
      ? toExpression(value, { whole: kind !== 'name', end: !isPruned })
      : readEnding(word, value)
    if (isPruned || isNotGroup || isNot(tests[i - 1])) {
      // `! -name . -prune` stays in the folder.
      if (!expression || value === '.') continue
      choice.unwanted.push(expression)
      choice.leavingOut.push(value)
    } else {
      const isChoice = tests.slice(Math.max(i - 2, 0), i).some((before) => isOr(before))
      const last = isChoice ? choice.wanted.at(-1) : undefined
      if (last) last.push(expression ?? ANY)
      else choice.wanted.push([expression ?? ANY])
    }
  }
  return choice
}

/** A state that git keeps, in which it searches as it does in the folder. */
export const REVISION = /^(HEAD|@|main|master|[\da-f]{7,40}|(origin|refs|tags)\/.*)([~^@].*)?$/

/** So git is told what it shall leave out. */
export const LEFT_OUT = /^:([!^]:?|\(exclude\))/

/** Which files a command of git takes by the words behind its options. */
export function takeFromGit(words: readonly string[]): { folders: string[]; choice: FileChoice } {
  const leavingOut = words.filter((word) => LEFT_OUT.test(word))
  const unwanted = leavingOut.flatMap((word) => {
    const pattern = word.replace(LEFT_OUT, '')
    // To git, an asterisk is any part of a path.
    return toExpression(pattern, { start: !pattern.includes('*') }) ?? []
  })
  const named = words.filter((word) => !REVISION.test(word) && !leavingOut.includes(word))
  const folders = named.filter((word) => !word.includes('*'))
  const patterns = named.filter((word) => word.includes('*'))
  return {
    folders: folders.length > 0 ? folders : ['.'],
    choice: { ...toChoice(patterns), unwanted, leavingOut },
  }
}
