import { writeRaised } from '@lumet/core/raised-text'
import { createRequire } from 'node:module'
import { dirname, join } from 'node:path'

interface Annotation {
  subtype: string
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

/** Wider than the blanks between words, also in justified lines, measured by the height of their letters. */
const WIDE_GAP = 1.5
/** The width of a letter in the small print of tables. */
const LETTER_WIDTH = 4
const MOST_COLUMNS = 500

/** The text with its columns one below another: beside an empty cell, a figure would else count for the wrong one. */
function layOut(pieces: Piece[]): string {
  const left = pieces.reduce(
    (least, { str, transform }) => (str ? Math.min(least, transform[4]!) : least),
    Infinity,
  )
  const fillUpTo = (place: number, line: string) =>
    line.padEnd(Math.min((place - left) / LETTER_WIDTH, MOST_COLUMNS))
  let text = ''
  let line = ''
  let [lineSize, lineFloor, lineEnd] = [0, 0, 0]
  // A minus sign is often a piece of its own.
  let [beforeRaised, raised] = ['', '']
  for (const { str, transform, width, hasEOL } of pieces) {
    const [across = 0, up = 0, , , start = 0, floor = 0] = transform
    const isLevel = Math.abs(up) < Math.abs(across)
    // Where the next piece stands before the end of the last, two figures would read as one.
    if (isLevel && start < lineEnd - across / 2 && /\w$/.test(line) && /^\w/.test(str)) line += ' '
    if (isLevel && line === '') line = fillUpTo(start, line)
    const isSmallAbove = across < lineSize * 0.9 && floor > lineFloor + lineSize * 0.2
    const isRaised = isLevel && isSmallAbove && /\S$/.test(line)
    if (isRaised && !raised) beforeRaised = line
    raised = isRaised ? raised + str : ''
    line = raised ? beforeRaised + writeRaised(raised) : line + str
    if (str) lineEnd = start + width
    if (str.trim() && !isRaised) [lineSize, lineFloor] = [across, floor]
    if (isLevel && str === ' ' && width > WIDE_GAP * Math.abs(across)) line = fillUpTo(start + width, line)
    if (!hasEOL) continue
    text += `${line.trimEnd()}\n`
    line = ''
  }
  return text + line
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
    const text = layOut(items.filter((item) => 'str' in item))
    const added = ((await page.getAnnotations()) as Annotation[]).flatMap(readAnnotation)
    const lines = [text.trimEnd(), ...new Set(added)].filter(Boolean)
    pages.push(
      `[Page ${number}]\n${lines.join('\n') || '(no text: if this is a scan, it can only be seen as a picture)'}`,
    )
  }
  return pages.join('\n\n')
}
