import { writeRaised } from '@lumet/core/raised-text'
import type { Document } from 'word-extractor'
import BufferReader from 'word-extractor/lib/buffer-reader.js'
import WordOleExtractor, { type TextPiece } from 'word-extractor/lib/word-ole-extractor.js'
import { findMergedColumns, type OldRow } from './old-word-columns'
import { readLookRuns, type Looks, type OldWordFile } from './old-word-looks'
import { writeRun } from './write-run'

const [FLAGS, ENCRYPTED] = [11, 1]
const [DELETED, STRUCK, STRUCK_TWICE, RAISED] = [0x0800, 0x0837, 0x2a53, 0x2a48]
const [IN_TABLE, ROW_END, TABLE_COLUMNS] = [0x2416, 0x2417, 0xd608]
const CELL_END = '\x07'

/** While a text is read none of its letters may move: what needs more room is marked by signs that no text has. */
const RAISED_SIGNS = '0123456789-+'
const [FIRST_RAISED, FIRST_WIDE] = [0xfdd0, 0xfde8]
const [FIRST_STRUCK, MOST_STRUCK] = [0xe000, 0x1000]
const STRUCK_MARKS = /[\ue000-\uefff]+/g
/** The sign that stands for each letter of the document's struck texts. */
type StruckLetters = Map<string, string>
const MOST_MERGED = 8

const isOn = (looks: Looks, look: number) => ((looks.get(look)?.[0] ?? 0) & 1) === 1

/** The binary format of Word 97 to 2003, of which only the plain text is read. */
export async function oldWordToText(bytes: Buffer, parts: ReadonlyMap<string, Buffer>): Promise<string> {
  if (((parts.get('WordDocument')?.[FLAGS] ?? 0) & ENCRYPTED) > 0)
    throw new Error('The document is protected by a password')
  const struck: StruckLetters = new Map()
  const data = parts.get('Data') ?? Buffer.alloc(0)
  const document = await extract(bytes, data, struck).catch((cause: unknown) => {
    throw new Error('This old Word document cannot be read. Please save it as .docx', { cause })
  })
  const text = [
    document.getHeaders(),
    document.getBody(),
    document.getTextboxes(),
    document.getFootnotes(),
    document.getEndnotes(),
    document.getAnnotations(),
  ]
    // The first row of a table may begin with empty cells.
    .map((part) =>
      writeMarked(part, struck)
        .trimEnd()
        .replace(/^\s*\n/, ''),
    )
    .filter(Boolean)
    .join('\n\n')
  return text && `[Without the pictures, and the numbers of clauses, headings and lists]\n\n${text}`
}

/** In a long string, each change would take as long as the string. */
interface OpenPiece extends TextPiece {
  letters: Buffer
}

async function extract(bytes: Buffer, data: Buffer, struck: StruckLetters): Promise<Document> {
  const extractor = new WordOleExtractor()
  // Of looks, it would take widely set letters for deleted ones, and know nothing of what is raised, struck or merged.
  extractor.writeCharacterProperties = (text, tables) => {
    const pieces = extractor._pieces.map((piece) => ({
      ...piece,
      // Letters that only the writer's own fonts know would pass for struck ones.
      letters: Buffer.from(
        piece.text.replace(STRUCK_MARKS, (own) => '\uFFFD'.repeat(own.length)),
        'utf16le',
      ),
    }))
    markLetters(pieces, { text, tables, data }, struck)
    markTables(pieces, { text, tables, data })
    pieces.forEach(({ letters }, i) => (extractor._pieces[i]!.text = letters.toString('utf16le')))
  }
  extractor.writeParagraphProperties = () => undefined
  const reader = new BufferReader(bytes)
  await reader.open()
  return extractor.extract(reader)
}

function markLetters(pieces: OpenPiece[], file: OldWordFile, struck: StruckLetters): void {
  for (const { start, end, looks } of readLookRuns(file, 'letters')) {
    const change = (rewrite: (text: string) => string) => changeText(pieces, start, end, rewrite)
    if (isOn(looks, DELETED)) change((text) => '\0'.repeat(text.length))
    else if (isOn(looks, STRUCK) || isOn(looks, STRUCK_TWICE)) change((text) => markStruck(text, struck))
    else if (looks.get(RAISED)?.[0] === 1) change(markRaised)
  }
}

function markTables(pieces: OpenPiece[], file: OldWordFile): void {
  let rows: OldRow[] = []
  let cellEnds: number[] = []
  const endTable = () => {
    for (const { cellEnd, more } of findMergedColumns(rows)) {
      const wide = String.fromCharCode(FIRST_WIDE + Math.min(more, MOST_MERGED) - 1)
      changeText(pieces, cellEnd - 1, cellEnd, (sign) => (sign === CELL_END ? wide : sign))
    }
    rows = []
    cellEnds = []
  }
  for (const { start, end, looks } of readLookRuns(file, 'paragraphs')) {
    if (isOn(looks, ROW_END)) {
      changeText(pieces, start, end, (text) => text.replaceAll(CELL_END, '\n'))
      const edges = readEdges(looks.get(TABLE_COLUMNS) ?? Buffer.alloc(0))
      rows.push({ cellEnds, edges })
      cellEnds = []
    } else if (isOn(looks, IN_TABLE)) {
      changeText(pieces, end - 1, end, (sign) => {
        if (sign === CELL_END) cellEnds.push(end)
        return sign
      })
    } else endTable()
  }
  endTable()
}

/** After their size and how many cells they enclose. */
function readEdges(columns: Buffer): number[] {
  const count = Math.min((columns[2] ?? -1) + 1, Math.floor((columns.length - 3) / 2))
  return Array.from({ length: Math.max(count, 0) }, (_, i) => columns.readInt16LE(3 + i * 2))
}

/** Between two places of the file. */
function changeText(
  pieces: OpenPiece[],
  start: number,
  end: number,
  rewrite: (text: string) => string,
): void {
  for (const { startFilePos, size, bpc, letters } of pieces) {
    const from = Math.floor((Math.max(start, startFilePos) - startFilePos) / bpc) * 2
    const to = Math.floor((Math.min(end, startFilePos + size) - startFilePos) / bpc) * 2
    if (from < to) letters.write(rewrite(letters.toString('utf16le', from, to)), from, 'utf16le')
  }
}

const markRaised = (text: string) =>
  text
    .replaceAll('−', '-')
    .replace(/[\d+-]/g, (sign) => String.fromCharCode(FIRST_RAISED + RAISED_SIGNS.indexOf(sign)))

const markStruck = (text: string, struck: StruckLetters) =>
  text.replace(/[^\0-\x1f\ue000-\uefff]/g, (letter) => {
    if (!struck.has(letter) && struck.size < MOST_STRUCK)
      struck.set(letter, String.fromCharCode(FIRST_STRUCK + struck.size))
    return struck.get(letter) ?? letter
  })

function writeMarked(text: string, struck: StruckLetters): string {
  const letters = [...struck.keys()]
  const readStruck = (marks: string) =>
    Array.from(marks, (sign) => letters[sign.charCodeAt(0) - FIRST_STRUCK]).join('')
  const readRaised = (marks: string) =>
    Array.from(marks, (sign) => RAISED_SIGNS[sign.charCodeAt(0) - FIRST_RAISED]).join('')
  return text
    .replace(/[\ufdd0-\ufddb]+/g, (marks) => writeRaised(readRaised(marks)))
    .replace(STRUCK_MARKS, (marks) => writeRun(readStruck(marks), { isRaised: false, isStruck: true }))
    .replace(/[\ufde8-\ufdef]/g, (wide) => '\t'.repeat(wide.charCodeAt(0) - FIRST_WIDE + 2))
}
