import { cutText } from '@lumet/core/cut-text'
import { getMimeExtension } from '@lumet/shared/tool-results/binary-content'
import { READABLE_INSTEAD } from '@lumet/shared/tool-results/zip-kind'
import { getFileType, type FileType } from '@lumet/shared/utils/file-attachments'
import { MAX_RESULT_LENGTH } from '../shorten-text'

export const MAX_LINES = 2000
/** Leaves room for the note on where the passage ends. */
const MAX_PASSAGE_LENGTH = MAX_RESULT_LENGTH - 200

/** Lines of a file, as its reader asks for them. */
export interface Passage {
  path: string
  /** Counted from 1. */
  offset?: number
  limit?: number
}

/** First and last line, counted from 1. */
export type LineRange = readonly [number, number]
export const ALL_LINES: LineRange = [1, Infinity]
export const NO_LINES: LineRange = [1, 0]

/** Which lines the text shows that was made of a passage; no end means that of the file. */
export function linesOfPassage(text: string): LineRange {
  const [note, first, last, count] = /\n\n\[Lines? (\d+)(?: to (\d+))? of (\d+)[^\n]*\]$/.exec(text) ?? []
  if (!note) return ALL_LINES
  // Of a very long line, only the beginning.
  if (!last) return NO_LINES
  return [Number(first), last === count ? Infinity : Number(last)]
}

/** They name their kind at the start. */
const OPEN_DOCUMENT = /application\/vnd\.oasis\.opendocument\.(text|spreadsheet|presentation)/

const ATTACHED: Partial<Record<FileType, string>> = {
  office: ': its text comes with a message that the user attaches it to',
  image: ': you see it with a message that the user attaches it to',
}

function refuseBinary(content: string, path: string): never {
  const [mimeType] = OPEN_DOCUMENT.exec(content.slice(0, 200)) ?? []
  const readable = READABLE_INSTEAD[getMimeExtension(mimeType)]
  const advice = readable
    ? `: it can be read once the user has saved it as ${readable} and attached that`
    : (ATTACHED[getFileType(path)] ?? '')
  throw new Error(`${path} is not a text file${advice}`)
}

/** Files that are no text have zeros here already. Further on, a power failure may have left them in a log. */
const START_LENGTH = 8192

/** As much of the passage as a model can take at once, and where it ends. */
export function showPassage(whole: string, { path, offset = 1, limit = MAX_LINES }: Passage): string {
  if (whole.slice(0, START_LENGTH).includes('\0')) refuseBinary(whole, path)
  const content = whole.replace(/\0+/g, '\uFFFD')
  const lines = content.split('\n')
  // The end of the last line begins no other one: models count the rows of tables by it.
  if (lines.length > 1 && lines.at(-1) === '') lines.pop()
  if (offset > lines.length) throw new Error(`${path} has only ${lines.length} lines`)

  let end = Math.min(offset - 1 + Math.min(limit, MAX_LINES), lines.length)
  let text = lines.slice(offset - 1, end).join('\n')
  if (offset === 1 && end === lines.length && content.length <= MAX_RESULT_LENGTH) return content
  while (text.length > MAX_PASSAGE_LENGTH && end > offset) {
    end = offset + Math.floor((end - offset) / 2)
    text = lines.slice(offset - 1, end).join('\n')
  }
  if (text.length > MAX_PASSAGE_LENGTH) {
    // As it stands in the file: a list of records would be cut like the answer of a server.
    const shown = cutText(text, MAX_PASSAGE_LENGTH)
    return `${shown}\n\n[Line ${offset} of ${lines.length}: ${shown.length} of its ${text.length} characters]`
  }
  return `${text}\n\n[Lines ${offset} to ${end} of ${lines.length}]`
}
