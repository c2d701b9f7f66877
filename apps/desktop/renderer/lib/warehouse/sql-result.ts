import { readColumnOrder } from '@lumet/core/json-text'

export type SqlRow = Record<string, unknown>

export interface SqlResult {
  rows: SqlRow[]
  columns: string[]
  error?: string
  /** What the server says behind the rows: that there are more. */
  note?: string
}

const EMPTY: SqlResult = { rows: [], columns: [] }

const CLOSING: Record<string, string> = { '[': ']', '{': '}' }

/** The JSON in a text that may say something before and after it: from its first bracket to the last that closes it. */
function findJson(text: string): string | undefined {
  const start = text.search(/[[{]/)
  const end = start < 0 ? -1 : text.lastIndexOf(CLOSING[text[start]!]!)
  return end > start ? text.slice(start, end + 1) : undefined
}

/** Reads the answer of a warehouse query: a list of rows, or an object that tells how it went. */
export function parseSqlResult(text: string): SqlResult {
  const json = findJson(text)
  if (json === undefined) return EMPTY
  let value: unknown
  try {
    value = JSON.parse(json)
  } catch {
    return { ...EMPTY, error: `Parse failed: ${text.slice(0, 300)}` }
  }
  if (Array.isArray(value)) {
    const rows = value as SqlRow[]
    // The lines after it advise agents.
    const [note] = text
      .slice(text.indexOf(json) + json.length)
      .trim()
      .split('\n')
    return { rows, columns: readColumnOrder(json), ...(note && { note }) }
  }
  const { success, message } = value as SqlRow
  if (success === true) return EMPTY
  return { ...EMPTY, error: typeof message === 'string' && message ? message : 'Execution failed' }
}
