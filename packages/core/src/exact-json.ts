import { findStringEnd } from './json-text'

// A page shows figures as they were written. A program's own numbers hold 17 digits and no zeros at the end.

/** A number of a JSON text that would be another, or look like another, as a number of the program. */
export class ExactNumber {
  constructor(readonly text: string) {}

  toJSON(): string {
    return MARK + this.text
  }
}

const MARK = '\0'
const NUMBER = /^-?(0|[1-9]\d*)(\.\d+)?([eE][+-]?\d+)?$/

const isExact = (digits: string) => String(Number(digits)) === digits || !NUMBER.test(digits)

/** Python writes them into its JSON, such as NaN for what is missing. */
const NO_NUMBER = /^(NaN|-?Infinity)$/

/** As `JSON.parse`, with an `ExactNumber` wherever a number would change, and 'NaN' for what is no number. */
export function parseExactJson(json: string): unknown {
  const pieces: string[] = []
  let from = 0
  const tokens = /"|-?\d[\d.eE+-]*|NaN|-?Infinity/g
  for (let token = tokens.exec(json); token; token = tokens.exec(json)) {
    const [text] = token
    const isNoNumber = NO_NUMBER.test(text)
    if (text === '"') tokens.lastIndex = findStringEnd(json, token.index) + 1
    else if (isNoNumber || !isExact(text)) {
      pieces.push(json.slice(from, token.index), isNoNumber ? `"${text}"` : `"\\u0000${text}"`)
      from = tokens.lastIndex
    }
  }
  if (pieces.length === 0) return JSON.parse(json)
  return JSON.parse(pieces.join('') + json.slice(from), (_key, value: unknown) =>
    typeof value === 'string' && value.startsWith(MARK) && NUMBER.test(value.slice(1))
      ? new ExactNumber(value.slice(1))
      : value,
  )
}

export function writeExactJson(value: unknown, indent?: number): string {
  const json = JSON.stringify(value, null, indent) as string | undefined
  return (json ?? '').replace(/"\\u0000(-?\d[\d.eE+-]*)"/g, '$1')
}

/** Sets a JSON text in lines, and changes nothing else. Raises for a text that is none. */
export function indentJson(json: string): string {
  JSON.parse(json)
  const lineOf = (depth: number) => `\n${'  '.repeat(depth)}`
  let indented = ''
  let depth = 0
  const tokens = /"|\[\s*\]|\{\s*\}|[[\]{},:]|[^\s"[\]{},:]+/g
  for (let token = tokens.exec(json); token; token = tokens.exec(json)) {
    const [text] = token
    if (text === '"') {
      tokens.lastIndex = findStringEnd(json, token.index) + 1
      indented += json.slice(token.index, tokens.lastIndex)
    } else if (text === '[' || text === '{') indented += text + lineOf(++depth)
    else if (text === ']' || text === '}') indented += lineOf(--depth) + text
    else if (text === ',') indented += text + lineOf(depth)
    else indented += text === ':' ? ': ' : text.replace(/\s/g, '')
  }
  return indented
}
