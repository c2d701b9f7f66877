const DELIMITERS = /^\|?(\s*:?-+:?\s*\|)+(\s*:?-+:?)?\s*$/
/** How many rows are parsed together: with each piece of a growing table, only those of its last part. */
const PART_ROWS = 20

const countCells = (row: string) =>
  row
    .replace(/\\[\\|]/g, '')
    .trim()
    .replace(/^\||\|$/g, '')
    .split('|').length

/** Whether a table begins with these two lines. */
export const beginsTable = (head: string, delimiters: string): boolean =>
  DELIMITERS.test(delimiters) && head.startsWith('|') && countCells(head) === countCells(delimiters)

/** Cuts a long table into several, each with the same head; nothing for any other text. */
export function splitTable(text: string): string[] | undefined {
  const [head = '', delimiters = '', ...rows] = text.split('\n')
  if (rows.length <= PART_ROWS || !beginsTable(head, delimiters)) return undefined
  // A line that begins otherwise may be something else than a row.
  if (!rows.every((row) => row.startsWith('|'))) return undefined
  const parts: string[] = []
  for (let start = 0; start < rows.length; start += PART_ROWS) {
    parts.push([head, delimiters, ...rows.slice(start, start + PART_ROWS)].join('\n'))
  }
  return parts
}
