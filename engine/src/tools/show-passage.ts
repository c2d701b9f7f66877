import { cutText } from '@lumet/core/cut-text'
import { MAX_RESULT_LENGTH } from '../shorten-text'

export const MAX_LINES = 2000

/** Lines of a file, as its reader asks for them. */
export interface Passage {
  path: string
  /** Counted from 1. */
  offset?: number
  limit?: number
}

/** As much of the passage as a model can take at once, and where it ends. */
export function showPassage(content: string, { path, offset = 1, limit = MAX_LINES }: Passage): string {
  if (content.includes('\0')) throw new Error(`${path} is not a text file`)
  const lines = content.split('\n')
  if (offset > lines.length) throw new Error(`${path} has only ${lines.length} lines`)

  let end = Math.min(offset - 1 + Math.min(limit, MAX_LINES), lines.length)
  let text = lines.slice(offset - 1, end).join('\n')
  while (text.length > MAX_RESULT_LENGTH && end > offset) {
    end = offset + Math.floor((end - offset) / 2)
    text = lines.slice(offset - 1, end).join('\n')
  }
  if (text.length > MAX_RESULT_LENGTH) {
    // As it stands in the file: a list of records would be cut like the answer of a server.
    const shown = cutText(text, MAX_RESULT_LENGTH - 200)
    return `${shown}\n\n[Line ${offset} of ${lines.length}: ${shown.length} of its ${text.length} characters]`
  }
  if (offset === 1 && end === lines.length) return text
  return `${text}\n\n[Lines ${offset} to ${end} of ${lines.length}]`
}
