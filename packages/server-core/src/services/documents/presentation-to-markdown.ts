/*
 * Unpacks the parts of a presentation that can hold text and turns its slides into Markdown,
 * joined by blank lines. The slide list gives relationship ids, which are resolved to part names
 * before each slide is loaded. A slide's own texts and tables come first, then its diagrams,
 * charts and notes, which are found through the slide's relations. Notes pages go through the same
 * reader as slides, but only their blocks are used.
 */
import { FROM_ABOVE } from '@lumet/core/merged-cells'
import type { Document, Element } from '@xmldom/xmldom'
import { unzipSync } from 'fflate'
import { chartToMarkdown } from './chart-to-markdown'
import { toMarkdownTable } from './markdown-table'
import { elementsOf, paragraphsOf } from './drawn-text'
import { followParts } from './office-parts'
import { findPlace } from './shape-places'

const PRESENTATION = 'ppt/presentation.xml'
const TEXT_PARTS =
  /^ppt\/(presentation\.xml|(slides|notesSlides|charts|diagrams)\/[^/]+\.xml|(_rels|slides\/_rels)\/[^/]+\.rels)$/
/** What every slide repeats. */
const FURNITURE = ['dt', 'ftr', 'hdr', 'sldNum', 'sldImg']

/** The slides in their order, each with its title, texts, tables, diagrams, charts and notes. */
export function presentationToMarkdown(bytes: Uint8Array): string {
  // Parts that fail the pattern, such as pictures, are never unpacked. A new kind of part has to
  // be added there before it can be loaded.
  const parts = unzipSync(bytes, { filter: ({ name }) => TEXT_PARTS.test(name) })
  const { load, relations } = followParts(parts)
  const targets = new Map(relations(PRESENTATION).map(({ id, target }) => [id, target]))
  // An id without a target drops out before the slides are counted, so `Slide 3` is the third one
  // found.
  return elementsOf(load(PRESENTATION), 'p:sldId')
    .flatMap((slide) => targets.get(slide.getAttribute('r:id') ?? '') ?? [])
    .map((name, i) => {
      const related = relations(name)
      const notes = related.find(({ type }) => type.endsWith('/notesSlide'))
      const charts = related.filter(({ type }) => type.endsWith('/chart'))
      const diagrams = related.filter(({ type }) => type.endsWith('/diagramData'))
      const slide = load(name)
      const { title, blocks } = readSlide(slide)
      const isHidden = slide?.documentElement?.getAttribute('show') === '0'
      const spoken = notes ? readSlide(load(notes.target)).blocks : []
      return [
        `## ${title || `Slide ${i + 1}`}${isHidden ? ' (hidden slide)' : ''}`,
        ...blocks,
        ...diagrams.flatMap(({ target }) => paragraphsOf(load(target)).filter(Boolean)),
        ...charts.map(({ target }) => chartToMarkdown(load(target))).filter(Boolean),
        ...(spoken.length > 0 ? ['### Notes', ...spoken] : []),
      ].join('\n\n')
    })
    .join('\n\n')
}

/** So many boxes may stand in any order in the file, as where each figure has its name beside or above it. */
const MANY_BOXES = 3
const WITH_PLACES = '[Text boxes with their places on the slide: cm from the left, cm from the top]'

function readSlide(slide: Document | undefined): { title: string; blocks: string[] } {
  let title = ''
  const blocks: string[] = []
  const isBox = (shape: Element) => elementsOf(shape, 'p:ph').length === 0
  // Only filled shapes that are no placeholders count: a title and two boxes give no places, a
  // title and three boxes do.
  const hasPlaces =
    elementsOf(slide, 'p:sp').filter((shape) => isBox(shape) && paragraphsOf(shape).some(Boolean)).length >=
    MANY_BOXES
  if (hasPlaces) blocks.push(WITH_PLACES)
  for (const frame of elementsOf(slide, '*')) {
    if (frame.tagName === 'a:tbl') blocks.push(readTable(frame))
    if (frame.tagName !== 'p:sp') continue
    const kind = elementsOf(frame, 'p:ph')[0]?.getAttribute('type') ?? ''
    if (FURNITURE.includes(kind)) continue
    const lines = paragraphsOf(frame).filter(Boolean)
    // An empty title leaves the next one its chance. Once a title is found, further ones become
    // ordinary blocks.
    if (!title && /^(ctrTitle|title)$/.test(kind)) title = lines.join(' ')
    else if (lines.length > 0) {
      // Placeholders never get a place, even when the boxes around them do. A box reads like
      // `North [2.0, 3.0]`.
      const place = hasPlaces && isBox(frame) ? findPlace(frame) : undefined
      blocks.push(lines.join('\n\n') + (place ? ` [${place}]` : ''))
    }
  }
  return { title, blocks: blocks.filter(Boolean) }
}

function readTable(table: Element): string {
  const rows = elementsOf(table, 'a:tr').map((row) => elementsOf(row, 'a:tc').map(readCell))
  return toMarkdownTable(rows)
}

/** Under merged cells, some programs leave texts, which nobody sees. */
function readCell(cell: Element): string {
  // The flag may be written either way. A cell covered from both sides stays empty, as `hMerge` is
  // asked first.
  const isCovered = (name: string) => /^(1|true)$/.test(cell.getAttribute(name) ?? '')
  if (isCovered('hMerge')) return ''
  return isCovered('vMerge') ? FROM_ABOVE : paragraphsOf(cell).join('\n')
}
