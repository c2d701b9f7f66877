import { set_cptable as setCodePages } from '@e965/xlsx'
import { decodeText } from '@lumet/core/decode-text'
import { looksLikeBinary } from '@lumet/shared/tool-results/binary-content'
import { strFromU8, strToU8, unzipSync, zipSync } from 'fflate'
import { writeLooksInCells } from './cell-runs'
import { chartToMarkdown } from './chart-to-markdown'
import { readCompoundParts } from './compound-file'
import { writeEquations } from './equations'
import { writeFormChoices } from './form-choices'
import { numberNotes } from './note-numbers'
import { followParts } from './office-parts'
import { presentationToMarkdown } from './presentation-to-markdown'
import { unwrapText } from './unknown-wrappers'
import { writePageEdges } from './page-edges'
import { writeParagraphNumbers } from './paragraph-numbers'
import { markRaisedRuns } from './raised-runs'
import { writeTrackedChanges } from './tracked-changes'
import { oldWordToText } from './old-word-to-text'
import { wordToMarkdown } from './word-to-markdown'
import { markStruckCells } from './struck-cells'
import { readTextBoxes } from './text-boxes'
import { withoutLayout } from './without-layout'
import { workbookToMarkdown } from './workbook-to-markdown'

/** A small file can hold gigabytes of the same byte. Only workbooks are large by nature. */
const MAX_UNPACKED_BYTES = { workbook: 256 * 1024 * 1024, other: 64 * 1024 * 1024 }

/** Some programs number it, as they do its headers. */
const WORD_TEXT = /^word\/document\d*\.xml$/
const NOTES = /^word\/(foot|end)notes\d*\.xml$/
/** Some programs write the texts into the sheets. */
const CELL_TEXTS = /^xl\/(sharedStrings|worksheets\/[^/]+)\.xml$/
const CELL_LOOKS = 'xl/styles.xml'
const ZIP = Buffer.from('PK\x03\x04', 'latin1')
const RICH_TEXT = Buffer.from('{\\rtf')
const COMPOUND_FILE = Buffer.from('d0cf11e0a1b11ae1', 'hex')

/** Goes by the content, since files often carry the ending of another Office format. */
export async function officeToMarkdown(bytes: Buffer): Promise<string> {
  if (startsWith(bytes, ZIP)) {
    const { parts, hasPictures } = unpack(bytes)
    const text = await readPackage(parts)
    return text && hasPictures ? `[Without the pictures of this document]\n\n${text}` : text
  }
  if (startsWith(bytes, COMPOUND_FILE)) return readCompoundFile(bytes)
  if (startsWith(bytes, RICH_TEXT))
    throw new Error('This is a document in Rich Text Format. Please save it as .docx')
  // Many programs export a web page or lines with tabs under the name of a workbook, and Office opens them.
  if (!looksLikeBinary(bytes)) return decodeText(bytes)
  throw new Error('This is no Office document')
}

async function readPackage(parts: Record<string, Uint8Array>): Promise<string> {
  const names = Object.keys(parts)
  const text = names.find((name) => WORD_TEXT.test(name))
  const settings = parts['word/settings.xml']
  const notes = numberNotes(text ? strFromU8(parts[text]!) : '', settings ? strFromU8(settings) : '')
  if (text) parts[text] = strToU8(completeText(parts))
  for (const name of names.filter((name) => NOTES.test(name)))
    parts[name] = strToU8(writeTrackedChanges(strFromU8(parts[name]!)))
  for (const name of names.filter((name) => CELL_TEXTS.test(name)))
    parts[name] = writeLooksInCells(parts[name]!)
  if (parts[CELL_LOOKS]) parts[CELL_LOOKS] = markStruckCells(parts[CELL_LOOKS])
  // The readers unpack by themselves, and believe any size.
  const packed = Buffer.from(zipSync(parts, { level: 0 }))
  if (names.includes('ppt/presentation.xml')) return presentationToMarkdown(packed)
  if (names.some((name) => name.startsWith('xl/'))) return workbookToMarkdown(packed, readTextBoxes(parts))
  if (names.some((name) => name.startsWith('word/')))
    return [await wordToMarkdown(packed, notes), ...readCharts(parts)].filter(Boolean).join('\n\n')
  throw new Error('This is no Office document')
}

/** The reader of text documents leaves them out. */
function readCharts(parts: Record<string, Uint8Array>): string[] {
  const { load } = followParts(parts)
  const charts = Object.keys(parts).filter((name) => /^word\/charts\/chart[^/]*\.xml$/.test(name))
  const tables = charts.map((name) => chartToMarkdown(load(name)))
  return tables.flatMap((table) => (table ? [`[Chart of this document]\n\n${table}`] : []))
}

/** Puts into the text what Word shows and its reader leaves out. */
function completeText(parts: Record<string, Uint8Array>): string {
  const read = (pattern: RegExp) =>
    Object.entries(parts).flatMap(([name, part]) => (pattern.test(name) ? strFromU8(part) : []))
  const [text = ''] = read(WORD_TEXT)
  const [numbering = ''] = read(/^word\/numbering\d*\.xml$/)
  const [styles = ''] = read(/^word\/styles\d*\.xml$/)
  const numbered = writeParagraphNumbers(
    markRaisedRuns(unwrapText(withoutLayout(text)), styles),
    numbering,
    styles,
  )
  return writePageEdges(
    writeTrackedChanges(writeFormChoices(writeEquations(numbered))),
    read(/^word\/(header|footer)\d*\.xml$/),
  )
}

/** All but the pictures. Gives no part more room than the document says that it takes. */
function unpack(bytes: Buffer): { parts: Record<string, Uint8Array>; hasPictures: boolean } {
  const unpackedBytes = { workbook: 0, other: 0 }
  let hasPictures = false
  const parts = unzipSync(bytes, {
    filter({ name, originalSize }) {
      if (/(^|\/)media\/./.test(name)) {
        hasPictures = true
        return false
      }
      const kind = name.startsWith('xl/') ? 'workbook' : 'other'
      unpackedBytes[kind] += originalSize
      if (unpackedBytes[kind] > MAX_UNPACKED_BYTES[kind]) throw new Error('The document is too large')
      return true
    },
  })
  return { parts, hasPictures }
}

/** The formats before 2007, and all that are protected by a password. */
async function readCompoundFile(bytes: Buffer): Promise<string> {
  const parts = readCompoundParts(bytes)
  if (parts.has('EncryptedPackage')) throw new Error('The document is protected by a password')
  if (parts.has('WordDocument')) return oldWordToText(bytes, parts)
  if (parts.has('Workbook')) return workbookToMarkdown(bytes)
  if (parts.has('Book')) {
    // Before Excel 97, letters were written as the user's system does, of which the reader alone knows the Western ones.
    setCodePages(await import('@e965/xlsx/dist/cpexcel'))
    return workbookToMarkdown(bytes)
  }
  if (parts.has('PowerPoint Document')) {
    throw new Error('Presentations of this old format cannot be read. Please save it as .pptx')
  }
  throw new Error('This is no Office document')
}

function startsWith(bytes: Buffer, start: Buffer): boolean {
  return bytes.subarray(0, start.length).equals(start)
}
