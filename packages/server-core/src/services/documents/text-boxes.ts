import { elementsOf, paragraphsOf } from './drawn-text'
import { followParts, type OfficeParts } from './office-parts'

/** By the names of a workbook's sheets, the texts in boxes over the cells: notes such as "No sports from Monday on". */
export function readTextBoxes(parts: OfficeParts): Map<string, string[]> {
  const names = Object.keys(parts)
  const book = names.find((name) => /^xl\/workbook\d*\.xml$/.test(name))
  if (!book || !names.some((name) => name.startsWith('xl/drawings/'))) return new Map()
  const { load, relations } = followParts(parts)
  const targets = new Map(relations(book).map(({ id, target }) => [id, target]))
  const readBoxes = (drawing: string) =>
    elementsOf(load(drawing), 'xdr:sp')
      // There stands what old programs say of things that they can't draw.
      .filter(({ parentNode }) => parentNode?.nodeName !== 'mc:Fallback')
      .map((box) => paragraphsOf(box).filter(Boolean).join('\n'))
      .filter(Boolean)
  return new Map(
    elementsOf(load(book), 'sheet').map((sheet) => {
      const related = relations(targets.get(sheet.getAttribute('r:id') ?? '') ?? '')
      const drawings = related.filter(({ type }) => type.endsWith('/drawing'))
      return [sheet.getAttribute('name') ?? '', drawings.flatMap(({ target }) => readBoxes(target))]
    }),
  )
}
