import { createRequire } from 'node:module'
import { dirname, join } from 'node:path'
import { findDirection, readAnnotation, toPieces, turn, type Annotation } from './pdf-entries'
import { layOut } from './pdf-rows'
import type { Piece } from './pdf-runs'

/** Which pages have pictures beside their text is known only once all are decoded, which takes long. */
const WITHOUT_PICTURES =
  '[The text alone, also what is struck out: ask about figures that stand in place of each other. What a page shows as a picture is missing, also where a scan has a line of text such as a fax header]'

/** What comes of the signs of a font that names none, as in many old LaTeX papers: their bare codes. */
const NAMELESS = /\p{Cc}/gu
const WITH_NAMELESS =
  "[A font of this file doesn't say what its signs are: \ufffd stands for one, such as a minus, a dash, a quotation mark or fi, and others are missing or wrong, such as : for a decimal point. Figures and quotations can only be checked in a picture of the page]"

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
    const texts: Piece[] = items
      .filter((item) => 'str' in item)
      .map((item) => ({ ...item, str: item.str.replace(NAMELESS, '\ufffd') }))
    const direction = findDirection(texts)
    const pieces = texts.map((each) => ({ ...each, transform: turn(each.transform, direction) }))
    const added: string[] = []
    for (const annotation of (await page.getAnnotations()) as Annotation[]) {
      const entry = toPieces(annotation, direction)
      pieces.push(...entry)
      if (entry.length === 0) added.push(...readAnnotation(annotation))
    }
    const lines = [layOut(pieces).trimEnd(), ...new Set(added)].filter(Boolean)
    pages.push(
      `[Page ${number}]\n${lines.join('\n') || '(no text: if this is a scan, it can only be seen as a picture)'}`,
    )
  }
  if (pages.some((page) => page.includes('\ufffd'))) pages.splice(1, 0, WITH_NAMELESS)
  return pages.join('\n\n')
}
