import { splitColumns } from './pdf-columns'
import { FIGURE_GAP, toRuns, type Piece, type Run } from './pdf-runs'

/** In plots, thousands may stand side by side. */
const MOST_COMPARED = 100

/** Where a scan lies askew, the next rows begin above the end of this one. */
const OPEN_ROWS = 4

/** How far one stands below what is nearest to it in a row, in letters. */
function measureRise(row: Run[], run: Run): number {
  const measureGap = ({ start, end }: Run) => Math.max(start - run.end, run.start - end)
  const nearest = row
    .slice(-MOST_COMPARED)
    .reduce((best, other) => (measureGap(other) < measureGap(best) ? other : best))
  if (nearest.isLevel !== run.isLevel) return Infinity
  return Math.abs(nearest.floor - run.floor) / Math.min(nearest.size, run.size)
}

/** As they are seen, in whatever order they were drawn. */
function toRows(runs: Run[]): Run[][] {
  const rows: Run[][] = []
  for (const run of runs.toSorted((one, other) => other.floor - one.floor)) {
    const [beside] = rows
      .slice(-OPEN_ROWS)
      .map((row) => ({ row, rise: measureRise(row, run) }))
      .toSorted((one, other) => one.rise - other.rise)
    if (beside && beside.rise < 0.5) beside.row.push(run)
    else rows.push([run])
  }
  return rows.map((row) => row.toSorted((one, other) => one.start - other.start))
}

/** On the page, in points. */
const NARROWEST_LETTER = 2
const WIDEST_LETTER = 5
const MOST_COLUMNS = 500
const MOST_BLANKS = 4

/** Where no line has anything, a few blanks hold its columns apart as well as many. */
function narrow(lines: string[]): string[] {
  const width = lines.reduce((most, { length }) => Math.max(most, length), 0)
  const isKept: boolean[] = []
  let blanks = 0
  for (let i = 0; i < width; i++) {
    blanks = lines.some((line) => (line[i] ?? ' ') !== ' ') ? 0 : blanks + 1
    isKept.push(blanks <= MOST_BLANKS)
  }
  return lines.map((line) =>
    line
      .split('')
      .filter((_, i) => isKept[i])
      .join(''),
  )
}

function layOutRows(runs: Run[]): string {
  const left = runs.reduce((least, { start }) => Math.min(least, start), Infinity)
  const rows = toRows(runs)
  // Names may stand upright over narrow columns.
  const measureRoom = (run: Run, next: Run | undefined) =>
    run.isLevel ? run.end - run.start : (next?.start ?? Infinity) - run.start - 2 * NARROWEST_LETTER
  // With the narrowest letters no text needs more room than it has on the page.
  const letterWidth = rows
    .flatMap((row) => row.map((run, i) => ({ letters: run.text.length, room: measureRoom(run, row[i + 1]) })))
    .filter(({ letters }) => letters > 3)
    .reduce((least, { letters, room }) => Math.min(least, room / letters), WIDEST_LETTER)
  const lines = rows.map((row) => {
    let line = ''
    let lastEnd = left
    for (const { text, size, start, end } of row) {
      if (line) line += start - lastEnd > FIGURE_GAP * size ? '  ' : ' '
      const column = Math.round((start - left) / Math.max(letterWidth, NARROWEST_LETTER))
      line = line.padEnd(Math.min(column, MOST_COLUMNS)) + text
      lastEnd = end
    }
    return line
  })
  const isFar = (row: Run[], above: Run[] | undefined) =>
    above && above[0]!.floor - row[0]!.floor > 2.2 * Math.max(above[0]!.size, row[0]!.size)
  return narrow(lines)
    .map((line, i) => (isFar(rows[i]!, rows[i - 1]) ? `\n${line}` : line))
    .join('\n')
}

/** Of a page in Hebrew or Arabic, rows and columns begin at the right. */
function fromItsStart(pieces: Piece[]): Piece[] {
  const letters = pieces.reduce((sum, { str, dir }) => sum + (dir === 'rtl' ? str.length : -str.length), 0)
  if (letters <= 0) return pieces
  return pieces.map((piece) => {
    const [a = 0, b = 0, c = 0, d = 0, start = 0, floor = 0] = piece.transform
    return { ...piece, transform: [a, b, c, d, -start - piece.width, floor] }
  })
}

/** The page as it is seen, with its columns one below another: beside an empty cell, a figure would else count for the wrong one. */
export const layOut = (pieces: Piece[]): string =>
  splitColumns(toRuns(fromItsStart(pieces)))
    .map(layOutRows)
    .join('\n\n')
