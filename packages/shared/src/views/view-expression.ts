/*
 * Reads a condition in two steps: the text is split into tokens, then one function for each level
 * of binding, from "or" down to a single value, takes tokens at a shared position and returns a
 * closure. Those closures call each other once fields are given, so a text is read once for any
 * number of evaluations. Faults of the text itself, slow patterns included, raise while it is
 * read. An unknown name or a value of the wrong kind raises only when evaluation reaches it.
 */
import { isQuickPattern } from './quick-pattern'

type Scalar = string | number | boolean
export type ViewValue = Scalar | readonly Scalar[]
type Fields = Readonly<Record<string, ViewValue>>
type Evaluate = (fields: Fields) => ViewValue

/** Searching a long text for an awkward pattern would stop the page. */
const MAX_SEARCHED_LENGTH = 200

/**
 * Two-character signs stand before single ones, or "<=" would be read as "<" and a stray "=".
 * Texts keep their quotes as tokens, which tells the text "and" from the word.
 */
const TOKEN = /\s*(?:("(?:[^"\\]|\\.)*")|(\d+(?:\.\d+)?)|([A-Za-z_]\w*)|([=!<>~]=|[<>(),-]))/y

/**
 * Turns the text of a condition into a function. The language joins comparisons (`==`, `!=`, `<`, `<=`, `>`, `>=`,
 * `~=` for patterns, `in` and `not in` for lists) by `and`, `or`, `not` and brackets:
 *
 *   hasUnread == true and ("bug" in labels or sessionStatus in ("todo", "done"))
 *
 * Raises when the text can't be read. The function raises when it meets an unknown name or compares what can't be.
 */
export function compileViewExpression(text: string): (fields: Fields) => ViewValue {
  const tokens = readTokens(text)
  let position = 0

  // Moves on only when all the words match, so a failed try costs nothing and another can follow.
  const takes = (...words: string[]) => {
    if (words.some((word, i) => tokens[position + i] !== word)) return false
    position += words.length
    return true
  }
  const expect = (word: string) => {
    if (!takes(word)) throw new Error(`"${word}" expected before "${tokens[position] ?? 'the end'}"`)
  }

  const readOr = (): Evaluate => {
    let left = readAnd()
    while (takes('or')) {
      // The closure needs a constant of its own: if it read the variable "left", it would find
      // itself there after the assignment and call itself without end.
      const [first, second] = [left, readAnd()]
      // The right side is left alone when the left one is true, so an unknown name there goes
      // unnoticed until the left one is false.
      left = (fields) => isTrue(first(fields)) || isTrue(second(fields))
    }
    return left
  }
  const readAnd = (): Evaluate => {
    let left = readNot()
    while (takes('and')) {
      const [first, second] = [left, readNot()]
      left = (fields) => isTrue(first(fields)) && isTrue(second(fields))
    }
    return left
  }
  const readNot = (): Evaluate => {
    if (!takes('not')) return readComparison()
    const negated = readNot()
    return (fields) => !isTrue(negated(fields))
  }
  const readComparison = (): Evaluate => {
    const left = readValue()
    if (takes('~=')) return searchPattern(left, readPattern())
    // Tokens are compared whole, so the order of the keys doesn't matter. One comparison is read
    // at most: in "1 < 2 < 3" the second "<" is left over and raises at the end.
    const name = takes('not', 'in') ? 'not in' : Object.keys(COMPARISONS).find((word) => takes(word))
    if (!name) return left
    const [compare, right] = [COMPARISONS[name]!, readValue()]
    return (fields) => compare(left(fields), right(fields))
  }
  const readPattern = () => {
    const token = tokens[position++]
    if (!token?.startsWith('"')) throw new Error('A pattern must be a text')
    // The text is unescaped as JSON first, so a backslash meant for the pattern must be written
    // twice.
    return compilePattern(JSON.parse(token) as string)
  }
  const readValue = (): Evaluate => {
    if (takes('(')) {
      const items = [readOr()]
      while (takes(',')) items.push(readOr())
      expect(')')
      // One item in brackets is the item itself, not a list: "(3)" is 3. "count in (3)" still
      // works, as isIn compares with a single value too.
      return items.length === 1 ? items[0]! : (fields) => items.map((item) => item(fields) as Scalar)
    }
    // The minus belongs to a number only. There is no subtraction: "count -3" leaves the minus
    // over and is refused.
    const sign = takes('-') ? -1 : 1
    const token = tokens[position++]
    if (token && /^\d/.test(token)) return constant(sign * Number(token))
    if (token?.startsWith('"') && sign === 1) return constant(JSON.parse(token) as string)
    if (!token || !/^[A-Za-z_]/.test(token) || sign === -1 || RESERVED.has(token)) {
      throw new Error(`A value expected before "${token ?? 'the end'}"`)
    }
    if (token === 'true' || token === 'false') return constant(token === 'true')
    return (fields) => {
      // Own fields only, or "constructor" would yield what the object inherits.
      if (!Object.hasOwn(fields, token)) throw new Error(`Unknown name "${token}"`)
      return fields[token]!
    }
  }

  const evaluate = readOr()
  // Without this, "isNew isOld" would pass as "isNew".
  if (position < tokens.length) throw new Error(`Unexpected "${tokens[position]}"`)
  return evaluate
}

const RESERVED = new Set(['and', 'or', 'not', 'in'])

/**
 * Equality is strict and never raises: 3 and "3" differ, and so do two lists with the same items
 * unless they are one array. The order signs raise for anything but numbers.
 */
const COMPARISONS: Record<string, (a: ViewValue, b: ViewValue) => boolean> = {
  '==': (a, b) => a === b,
  '!=': (a, b) => a !== b,
  '<=': (a, b) => compare(a, b) <= 0,
  '>=': (a, b) => compare(a, b) >= 0,
  '<': (a, b) => compare(a, b) < 0,
  '>': (a, b) => compare(a, b) > 0,
  in: isIn,
  'not in': (a, b) => !isIn(a, b),
}

function readTokens(text: string): string[] {
  const tokens: string[] = []
  // A token takes the blanks before it, not those after, so blanks at the end would match nothing
  // and raise.
  const source = text.trimEnd()
  // The expression is shared and remembers where the last text ended.
  TOKEN.lastIndex = 0
  while (TOKEN.lastIndex < source.length) {
    // Kept for the error message, since a failed match sets lastIndex back to 0.
    const start = TOKEN.lastIndex
    const match = TOKEN.exec(source)
    if (!match) throw new Error(`Unexpected "${source.slice(start).trim().slice(0, 20)}"`)
    tokens.push(match[0].trim())
  }
  return tokens
}

const constant =
  (value: Scalar): Evaluate =>
  () =>
    value

function isTrue(value: ViewValue): boolean {
  if (typeof value !== 'boolean') throw new Error(`Neither true nor false: ${String(value)}`)
  return value
}

function compare(a: ViewValue, b: ViewValue): number {
  if (typeof a === 'number' && typeof b === 'number') return a - b
  throw new Error('Only numbers are smaller or greater')
}

/**
 * A text is not searched for a part: "bug" in "bugs" is false.
 */
function isIn(value: ViewValue, list: ViewValue): boolean {
  return Array.isArray(list) ? list.includes(value) : value === list
}

/**
 * The check counts ways for texts of 200 characters, the length that searchPattern cuts to. Longer
 * texts would make its answer worthless.
 */
function compilePattern(source: string): RegExp {
  if (!isQuickPattern(source)) {
    throw new Error('The pattern could take too long. A repeated group must not repeat anything itself')
  }
  return new RegExp(source)
}

/**
 * A list is searched as its items joined by commas. In a longer text, "$" matches at the cut, and
 * what lies behind it is never found.
 */
const searchPattern =
  (text: Evaluate, pattern: RegExp): Evaluate =>
  (fields) =>
    pattern.test(String(text(fields)).slice(0, MAX_SEARCHED_LENGTH))
