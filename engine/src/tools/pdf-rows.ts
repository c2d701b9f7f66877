import { writeRaised } from '@lumet/core/raised-text'

export interface Piece {
  str: string
  /** How it is turned, and where on the page it begins, in points. */
  transform: number[]
  width: number
  hasEOL: boolean
}

const isLevel = ({ transform: [across = 0, up = 0] }: Piece) => Math.abs(up) < Math.abs(across)

/** How far one stands above or below the other, in letters. */
function measureRise({ transform: one }: Piece, { transform: other }: Piece): number {
  return Math.abs(one[5]! - other[5]!) / Math.max(Math.abs(one[0]!), Math.abs(other[0]!))
}

/** Many programs print a text twice, hardly apart, to make it bold. */
function withoutSecondPrints(pieces: Piece[]): Piece[] {
  const printed = new Map<string, number[]>()
  return pieces.map((piece) => {
    const { str, transform } = piece
    const [across = 0, , , , start = 0, floor = 0] = transform
    if (!str.trim()) return piece
    const inRow = `${Math.round(floor)} ${str}`
    const starts = printed.get(inRow) ?? []
    if (starts.some((other) => Math.abs(other - start) < Math.abs(across) / 5)) return { ...piece, str: '' }
    printed.set(inRow, [...starts, start])
    return piece
  })
}

/** Where each is drawn by itself, such as the entries of a form or a stamp across the page, no line's end stands between. */
const areApart = (one: Piece, other: Piece) =>
  isLevel(one) !== isLevel(other) || (isLevel(one) && measureRise(one, other) > 1)

function splitLines(pieces: Piece[]): Piece[][] {
  const lines: Piece[][] = [[]]
  let last: Piece | undefined
  for (const piece of pieces) {
    const isText = piece.str.trim() !== ''
    if (isText && last && areApart(last, piece)) lines.push([])
    if (isText) last = piece
    if (isText || lines.at(-1)!.length > 0) lines.at(-1)!.push(piece)
    if (!piece.hasEOL) continue
    lines.push([])
    last = undefined
  }
  return lines
}

function measureGap(
  { transform: one, width }: Piece,
  { transform: other, width: otherWidth }: Piece,
): number {
  return Math.max(other[4]! - one[4]! - width, one[4]! - other[4]! - otherWidth)
}

/** By what stands in the same row, or else over it. Columns have rows of their own, of which the nearest is meant. */
export function addWhereItStands(rows: Piece[][], pieces: Piece[]): boolean {
  const [first] = pieces
  if (!first || !isLevel(first)) return false
  const [, , , , start = 0, floor = 0] = first.transform
  const places = rows.flatMap((row) => {
    const [other] = row
    if (!other || !isLevel(other)) return []
    const gap = Math.min(...row.map((each) => measureGap(each, first)))
    return [{ row, gap, floor: other.transform[5]!, isBeside: measureRise(other, first) < 0.5 }]
  })
  const [beside] = places.filter(({ isBeside }) => isBeside).toSorted((one, other) => one.gap - other.gap)
  if (beside) {
    const next = beside.row.findIndex(({ str, transform }) => str.trim() && transform[4]! > start)
    beside.row.splice(next < 0 ? beside.row.length : next, 0, ...pieces)
    return true
  }
  const [above] = places
    .filter((place) => place.gap < 0 && place.floor > floor)
    .toSorted((one, other) => one.floor - other.floor)
  if (!above) return false
  // Down to where the rows go on below it, or at the top of another column.
  const isBetween = (row: Piece[] | undefined) =>
    row?.[0] && row[0].transform[5]! > floor && row[0].transform[5]! < above.floor
  let next = rows.indexOf(above.row) + 1
  while (isBetween(rows[next])) next++
  rows.splice(next, 0, pieces)
  return true
}

/**
 * Forms that were made final have their entries behind all other text. They belong in the rows where they stand: listed
 * alone, they would count for other questions.
 */
export function toRows(pieces: Piece[]): Piece[][] {
  const rows: Piece[][] = []
  const lines = splitLines(withoutSecondPrints(pieces))
  for (const [i, line] of lines.entries()) {
    const isEntry = [lines[i - 1], line].every((each) => each?.length && !each.at(-1)!.hasEOL)
    if (!isEntry || !addWhereItStands(rows, line)) rows.push(line)
  }
  return rows
}

/** Wider than the blanks between words, also in justified lines, measured by the height of their letters. */
const WIDE_GAP = 1.5
/** The width of a letter in the small print of tables. */
const LETTER_WIDTH = 4
const MOST_COLUMNS = 500

/** The text with its columns one below another: beside an empty cell, a figure would else count for the wrong one. */
export function layOut(rows: Piece[][]): string {
  const left = rows
    .flat()
    .reduce((least, { str, transform }) => (str ? Math.min(least, transform[4]!) : least), Infinity)
  const layOutRow = (row: Piece[]) => {
    let line = ''
    let [lineSize, lineFloor, lineEnd] = [0, 0, left]
    // A minus sign is often a piece of its own.
    let [beforeRaised, raised] = ['', '']
    for (const piece of row) {
      const { transform, width } = piece
      const str = line ? piece.str : piece.str.trimStart()
      const [across = 0, , , , start = 0, floor = 0] = transform
      if (!piece.str.trim()) {
        line += piece.str
        continue
      }
      const gap = isLevel(piece) ? start - lineEnd : 0
      // Two figures would read as one.
      if (Math.abs(gap) > across / 2 && /\w$/.test(line) && /^\w/.test(str)) line += ' '
      if (isLevel(piece) && (line === '' || gap > WIDE_GAP * across))
        line = line.padEnd(Math.min((start - left) / LETTER_WIDTH, MOST_COLUMNS))
      const isSmallAbove = across < lineSize * 0.9 && floor > lineFloor + lineSize * 0.2
      const isRaised = isLevel(piece) && isSmallAbove && /\S$/.test(line)
      if (isRaised && !raised) beforeRaised = line
      raised = isRaised ? raised + str : ''
      line = raised ? beforeRaised + writeRaised(raised) : line + str
      lineEnd = start + width
      if (!isRaised) [lineSize, lineFloor] = [across, floor]
    }
    return line.trimEnd()
  }
  // An empty line, as on the page: else a column of figures that is told after its names would close up where one is missing.
  const isFar = (row: Piece[], before: Piece[] | undefined) =>
    row[0] && before?.[0] && isLevel(row[0]) && isLevel(before[0]) && measureRise(row[0], before[0]) > 2
  return rows.map((row, i) => (isFar(row, rows[i - 1]) ? '\n' : '') + layOutRow(row)).join('\n')
}
