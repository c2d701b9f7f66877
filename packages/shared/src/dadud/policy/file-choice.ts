import { escapePattern } from '@lumet/core/escape-pattern'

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

export const takeAll = (): FileChoice => ({ wanted: [], unwanted: [], depth: Infinity, leavingOut: [] })

/** For a pattern that can't be read here: any file may be meant. */
export const ANY = /(?:)/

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
