import { escapePattern } from '@lumet/core/escape-pattern'
import { listChoices } from './command-folders'

/** Which of the files below a folder a command takes, by their paths as it sees them. */
export interface FileChoice {
  /** A file fits one of each list. */
  wanted: RegExp[][]
  unwanted: RegExp[]
  /** How many names a path may have, from the folder. */
  depth: number
  /** No folders are among them. */
  isFilesOnly?: boolean
  /** The words that only say what is left out. */
  leavingOut: string[]
}

/** What a command takes of folders, each named as in the line. */
export interface FilesBelow {
  folders: string[]
  seesHidden: boolean
  choice: FileChoice
  /** To where no rule holds. */
  isCopy?: boolean
}

export const takeAll = (): FileChoice => ({ wanted: [], unwanted: [], depth: Infinity, leavingOut: [] })

const ANY = /(?:)/

/** Several in a row would try each way to share a long path between them. */
const MOST_ASTERISKS = 5

interface Meaning {
  /** The pattern stands for the whole path. */
  whole?: boolean
  /** It stands for the path's first names, with or without "./", not for some anywhere in it. */
  start?: boolean
  /** Nothing lies below what is meant. */
  end?: boolean
}

export function toExpression(
  pattern: string,
  { whole = false, start = false, end = false }: Meaning = {},
): RegExp | undefined {
  if (/[\\$`]|\[(?!\w+\])/.test(pattern) || pattern.split('*').length > MOST_ASTERISKS + 1) return undefined
  const named = whole ? pattern : pattern.replace(start ? /^\.\/|\/\**$/g : /^(\.?\/|\*\*\/)+|\/\**$/g, '')
  const source = escapePattern(named)
    .replaceAll('\\*\\*/', '(?:.*/)?')
    .replaceAll('\\*', whole ? '.*' : '[^/]*')
    .replaceAll('\\?', '.')
    .replace(/\\\[(\w+)\\\]/g, '[$1]')
    .replace(
      /\\\{(.*?)\\\}/g,
      (_, choices: string) => `(?:${choices.replace(/['"]/g, '').replaceAll(',', '|')})`,
    )
  const before = whole ? '^' : start ? '^(?:\\./)?' : '(?:^|/)'
  return new RegExp(`${before}${source}${end ? '$' : '(?:/|$)'}`, 'is')
}

/** `patterns`: those of which a file fits one, if there are any. */
export const toChoice = (patterns: readonly string[]): FileChoice => ({
  ...takeAll(),
  wanted: patterns.length > 0 ? [patterns.map((pattern) => toExpression(pattern) ?? ANY)] : [],
})

export const joinChoices = (one: FileChoice, other: FileChoice): FileChoice => ({
  wanted: [...one.wanted, ...other.wanted],
  unwanted: [...one.unwanted, ...other.unwanted],
  depth: Math.min(one.depth, other.depth),
  isFilesOnly: one.isFilesOnly || other.isFilesOnly,
  leavingOut: [...one.leavingOut, ...other.leavingOut],
})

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

const isNot = (word = '') => word === '!' || word === '-not'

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
      const isChoice =
        /^-or?$/.test(tests[i + 2] ?? '') || (/^-or?$/.test(tests[i - 1] ?? '') && i - 2 !== lastPrune)
      choice.isFilesOnly = !isChoice
    }
    if (!word.startsWith('-') || NO_TEST.test(word)) continue
    const [, kind] = /^-i?(name|path|wholename)$/.exec(word) ?? []
    const isPruned = i < lastPrune
    const expression = kind ? toExpression(value, { whole: kind !== 'name', end: !isPruned }) : undefined
    if (isPruned || isNotGroup || isNot(tests[i - 1])) {
      // `! -name . -prune` stays in the folder.
      if (!expression || value === '.') continue
      choice.unwanted.push(expression)
      choice.leavingOut.push(value)
    } else {
      const isChoice = tests.slice(Math.max(i - 2, 0), i).some((before) => /^-or?$/.test(before))
      const last = isChoice ? choice.wanted.at(-1) : undefined
      if (last) last.push(expression ?? ANY)
      else choice.wanted.push([expression ?? ANY])
    }
  }
  return choice
}

/** One folder of a command's, with what it takes there. */
export interface Search {
  folder: string
  /** What stands before the rest of each path as the command sees it. */
  prefix: string
  seesHidden: boolean
  choice: FileChoice
  /** A folder that is taken brings all that lies in it. */
  takesFolders?: boolean
  isCopy?: boolean
  /** The files are changed, whether or not they are read. */
  isChange?: boolean
}

export const EVERYTHING: Search = { folder: '/', prefix: '/', seesHidden: true, choice: takeAll() }

const HIDDEN = /(^|\/)\./

export function listSearches(
  { folders, choice, ...below }: FilesBelow,
  toPath: (name: string) => string,
): Search[] {
  return folders.flatMap(listChoices).map((name) => {
    // What the shell puts in place of `$(ls *.ts)` is listed by itself.
    const [, prefix = '', pattern] = /^([^*?$`]*\/)?([^/$`]*[*?][^$`]*)$/.exec(name) ?? []
    if (!pattern) return { ...below, folder: toPath(name), prefix: name.replace(/\/?$/, '/'), choice }
    // The shell names each that fits, but no hidden ones.
    const hidden = pattern.startsWith('.') ? [] : [new RegExp(`^${escapePattern(prefix)}\\.`)]
    const named = {
      ...choice,
      wanted: [...choice.wanted, [toExpression(name, { start: true }) ?? ANY]],
      unwanted: [...choice.unwanted, ...hidden],
      depth: choice.depth + pattern.replace(/\/$/, '').split('/').length,
    }
    return { ...below, folder: toPath(prefix || '.'), prefix, choice: named }
  })
}

/** Whether the search takes a file that is named from its folder. */
export function isTaken({ prefix, seesHidden, choice, takesFolders }: Search, file: string): boolean {
  const names = file.split(/[\\/]/)
  if (!seesHidden && HIDDEN.test(names.join('/'))) return false
  if (choice.unwanted.some((expression) => expression.test(prefix + names.join('/')))) return false
  const isFitting = (count: number) => {
    const path = prefix + names.slice(0, count).join('/')
    return (
      count <= choice.depth && choice.wanted.every((list) => list.some((expression) => expression.test(path)))
    )
  }
  return (
    isFitting(names.length) ||
    (!!takesFolders && !choice.isFilesOnly && names.some((_, count) => isFitting(count)))
  )
}
