const CODE = /(?<!`)(`+)(?!`)[^]*?[^`]\1(?!`)/g
/** What stands around a bar that may belong to a text: the double one of SQL, then also one without blanks beside it. */
const BARS_IN_TEXT = [/\|\|/, /\|\||^\S\|\S$/]

/**
 * A row of a Markdown table that has more cells than the table's head, as with `a || b` in SQL: with the bars of its
 * texts escaped, and without empty cells behind the last column. Readers would leave out its last cells, mostly figures.
 */
export function escapeTextBars(row: string, columns: number): string {
  const text = row
    .trim()
    .replace(/^\|/, '')
    .replace(/(?<!\\)\|$/, '')
  const bars = findBars(text)
  if (bars.length < columns) return row
  const lastCell = bars.at(-1)!
  if (text.slice(lastCell + 1).trim() === '') return escapeTextBars(`|${text.slice(0, lastCell)}|`, columns)
  const codes = [...text.matchAll(CODE)].map(({ 0: code, index }) => [index, index + code.length] as const)
  const apart = bars.filter((bar) => !codes.some(([start, end]) => start < bar && bar < end))
  const inText = BARS_IN_TEXT.map((mark) =>
    apart.filter((bar) => mark.test(text.slice(Math.max(bar - 1, 0), bar + 2))),
  ).find((found) => apart.length - found.length === columns - 1)
  const between = apart.filter((bar) => !inText?.includes(bar))
  const escaped = text.replace(/(?<!\\)\|/g, (bar, place: number) => (between.includes(place) ? bar : '\\|'))
  return `|${escaped}|`
}

/** Of a row as it comes from there. */
export const countCells = (row: string) => findBars(row).length - 1

const findBars = (text: string) => [...text.matchAll(/(?<!\\)\|/g)].map(({ index }) => index)
