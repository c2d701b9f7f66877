import { writeRaised } from '@lumet/core/raised-text'
import { createRequire } from 'node:module'
import { dirname, join } from 'node:path'

interface Annotation {
  subtype: string
  /** Its left, lower, right and upper edge. */
  rect: [number, number, number, number]
  hidden?: boolean
  password?: boolean
  fieldName?: string
  /** What people read there. */
  alternativeText?: string
  fieldValue?: string | string[] | null
  /** What the field has as its value when this box is ticked, or this one of its buttons pressed. */
  exportValue?: string
  buttonValue?: string | null
  /** Of a list, whose value is often a code that nobody sees. */
  options?: { exportValue: string; displayValue: string }[]
  contentsObj?: { str: string }
}

/** What was filled into a form, or typed onto the page, is no part of its text. */
function readAnnotation(annotation: Annotation): string[] {
  const { subtype, hidden, password, fieldName, alternativeText, fieldValue, contentsObj, options } =
    annotation
  if (hidden || password) return []
  if (subtype === 'FreeText') return [contentsObj?.str ?? '']
  const boxValue = annotation.buttonValue ?? annotation.exportValue
  if (boxValue)
    return [`${fieldName}: ${fieldValue === boxValue ? '[x]' : '[ ]'} ${alternativeText || boxValue}`]
  const values = [fieldValue ?? []].flat().filter(Boolean)
  const shown = values.map(
    (value) => options?.find(({ exportValue }) => exportValue === value)?.displayValue ?? value,
  )
  return shown.length ? [`${alternativeText || fieldName}: ${shown.join(', ')}`] : []
}

interface Piece {
  str: string
  /** How it is turned, and where on the page it begins, in points. */
  transform: number[]
  width: number
  hasEOL: boolean
}

/** To how it is seen: reports in landscape often run along an upright page, which is shown turned to the right. */
function turn(transform: number[], degrees: number): number[] {
  if (degrees === 0) return transform
  const [a = 0, b = 0, c = 0, d = 0, x = 0, y = 0] = transform
  return turn([b, -a, d, -c, y, -x], degrees - 90)
}

const isLevel = ({ transform: [across = 0, up = 0] }: Piece) => Math.abs(up) < Math.abs(across)

/** How far one stands above or below the other, in letters. */
function measureRise({ transform: one }: Piece, { transform: other }: Piece): number {
  return Math.abs(one[5]! - other[5]!) / Math.max(Math.abs(one[0]!), Math.abs(other[0]!))
}

/** What is drawn by itself, such as an entry of a form, has no line's end before it. */
function splitLines(pieces: Piece[]): Piece[][] {
  const lines: Piece[][] = [[]]
  let last: Piece | undefined
  for (const piece of pieces) {
    const isText = piece.str.trim() !== ''
    if (isText && last && isLevel(last) && isLevel(piece) && measureRise(last, piece) > 1) lines.push([])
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

/** False where nothing else stands in that row. Columns have rows of their own, of which the nearest is meant. */
function addToRow(rows: Piece[][], pieces: Piece[]): boolean {
  const [first] = pieces
  if (!first || !isLevel(first)) return false
  const row = rows
    .filter(([other]) => other && isLevel(other) && measureRise(other, first) < 0.5)
    .map((pieces) => ({ pieces, gap: Math.min(...pieces.map((each) => measureGap(each, first))) }))
    .toSorted((one, other) => one.gap - other.gap)[0]?.pieces
  if (!row) return false
  const next = row.findIndex(({ str, transform }) => str.trim() && transform[4]! > first.transform[4]!)
  row.splice(next < 0 ? row.length : next, 0, ...pieces)
  return true
}

/**
 * Forms that were made final have their entries behind all other text. They belong in the rows where they stand: listed
 * alone, they would count for other questions.
 */
function toRows(pieces: Piece[]): Piece[][] {
  const rows: Piece[][] = []
  const lines = splitLines(pieces)
  for (const [i, line] of lines.entries()) {
    const isEntry = [lines[i - 1], line].every((each) => each?.length && !each.at(-1)!.hasEOL)
    if (!isEntry || !addToRow(rows, line)) rows.push(line)
  }
  return rows
}

const BOX_LETTERS = 10

/** Without a description, a box is known only by what stands beside it: its value is often a mere number. */
function addBox(
  rows: Piece[][],
  { hidden, rect, fieldValue, alternativeText, ...box }: Annotation,
  degrees: number,
): boolean {
  const value = box.buttonValue ?? box.exportValue
  if (!value || hidden || alternativeText) return false
  const [left, lower, right, upper] = rect
  const [middle = 0, height = 0] = turn([0, 0, 0, 0, (left + right) / 2, (lower + upper) / 2], degrees).slice(
    4,
  )
  const str = fieldValue === value ? '[x] ' : '[ ] '
  // Letters stand on their line, and a box in the middle of them.
  const transform = [BOX_LETTERS, 0, 0, BOX_LETTERS, middle - BOX_LETTERS / 2, height - BOX_LETTERS / 3]
  return addToRow(rows, [{ str, transform, width: BOX_LETTERS, hasEOL: false }])
}

/** Wider than the blanks between words, also in justified lines, measured by the height of their letters. */
const WIDE_GAP = 1.5
/** The width of a letter in the small print of tables. */
const LETTER_WIDTH = 4
const MOST_COLUMNS = 500

/** The text with its columns one below another: beside an empty cell, a figure would else count for the wrong one. */
function layOut(rows: Piece[][]): string {
  const left = rows
    .flat()
    .reduce((least, { str, transform }) => (str ? Math.min(least, transform[4]!) : least), Infinity)
  const layOutRow = (row: Piece[]) => {
    let line = ''
    let [lineSize, lineFloor, lineEnd] = [0, 0, left]
    // A minus sign is often a piece of its own.
    let [beforeRaised, raised] = ['', '']
    for (const piece of row) {
      const { str, transform, width } = piece
      const [across = 0, , , , start = 0, floor = 0] = transform
      if (!str.trim()) {
        line += str
        continue
      }
      const gap = isLevel(piece) ? start - lineEnd : 0
      // Two figures would read as one.
      if (Math.abs(gap) > across / 2 && /\w$/.test(line) && /^[\w[]/.test(str)) line += ' '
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
  return rows.map(layOutRow).join('\n')
}

/** Which pages have pictures beside their text is known only once all are decoded, which takes long. */
const WITHOUT_PICTURES =
  '[The text alone. What a page shows as a picture is missing, also where a scan has a line of text such as a fax header]'

/** The text of its pages, and what was filled into its forms. */
export async function readPdf(bytes: Uint8Array): Promise<string> {
  const { getDocument } = await import('pdfjs-dist/legacy/build/pdf.mjs')
  // Many Chinese texts can't be read without.
  const cMapUrl = join(dirname(createRequire(process.argv[1]!).resolve('pdfjs-dist/package.json')), 'cmaps/')
  const data = new Uint8Array(bytes)
  const pdf = await getDocument({ data, cMapUrl, verbosity: 0 }).promise
  const pages = [WITHOUT_PICTURES]
  for (let number = 1; number <= pdf.numPages; number++) {
    const page = await pdf.getPage(number)
    const { items } = await page.getTextContent()
    const { rotate } = page
    const pieces: Piece[] = items.filter((item) => 'str' in item)
    const rows = toRows(pieces.map((each) => ({ ...each, transform: turn(each.transform, rotate) })))
    const annotations = (await page.getAnnotations()) as Annotation[]
    const added = annotations.filter((each) => !addBox(rows, each, rotate)).flatMap(readAnnotation)
    const lines = [layOut(rows).trimEnd(), ...new Set(added)].filter(Boolean)
    pages.push(
      `[Page ${number}]\n${lines.join('\n') || '(no text: if this is a scan, it can only be seen as a picture)'}`,
    )
  }
  return pages.join('\n\n')
}
