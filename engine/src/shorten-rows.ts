import { findStringEnd } from '@lumet/core/json-text'

interface RowsOfText {
  /** Where each row ends in the text. */
  ends: number[]
  /** What a server says behind its rows. */
  rest: string
}

const RECORDS = /^\s*\[\s*\{/

/** Finds the rows without reading their values, which must stay exactly as they are. */
function findRows(text: string): RowsOfText | undefined {
  if (!RECORDS.test(text)) return undefined
  const ends: number[] = []
  let depth = 0
  for (const marks = /["[\]{}]/g; ;) {
    const mark = marks.exec(text)
    if (!mark) return undefined
    if (mark[0] === '"') marks.lastIndex = findStringEnd(text, mark.index) + 1
    else if (mark[0] === '[' || mark[0] === '{') depth++
    else if (--depth === 1) ends.push(marks.lastIndex)
    else if (depth === 0) return { ends, rest: text.slice(marks.lastIndex).trim() }
  }
}

/** Cuts a long list of records between two of them: what is left is JSON still, and can be shown as a table. */
export function shortenRows(text: string, maxLength: number): string | undefined {
  const found = findRows(text)
  if (!found) return undefined
  const { ends, rest } = found
  const room = maxLength - rest.length - 200
  const kept = ends.filter((end) => end <= room).length
  if (kept === 0) return undefined
  const note = `Only ${kept} of ${ends.length} rows are here, the others were left out for their length. ${rest}`
  return `{"rows": ${text.slice(0, ends[kept - 1])}], "note": ${JSON.stringify(note.trim())}}`
}
