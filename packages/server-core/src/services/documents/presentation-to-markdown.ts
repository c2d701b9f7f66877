import { posix } from 'node:path'
import { DOMParser, type Document, type Element } from '@xmldom/xmldom'
import { strFromU8, unzipSync } from 'fflate'
import { toMarkdownTable } from './markdown-table'
import { numberText } from './number-cells'
import { writeRun } from './write-run'

const PRESENTATION = 'ppt/presentation.xml'
const TEXT_PARTS =
  /^ppt\/(presentation\.xml|(slides|notesSlides|charts|diagrams)\/[^/]+\.xml|(_rels|slides\/_rels)\/[^/]+\.rels)$/
/** What every slide repeats. */
const FURNITURE = ['dt', 'ftr', 'hdr', 'sldNum', 'sldImg']

/** The slides in their order, each with its title, texts, tables, diagrams, charts and notes. */
export function presentationToMarkdown(bytes: Uint8Array): string {
  const parts = unzipSync(bytes, { filter: ({ name }) => TEXT_PARTS.test(name) })
  const load = (name: string): Document | undefined => {
    const part = parts[name]
    return part && new DOMParser().parseFromString(strFromU8(part), 'text/xml')
  }
  const relations = (name: string): { id: string; type: string; target: string }[] => {
    const { dir, base } = posix.parse(name)
    return elementsOf(load(`${dir}/_rels/${base}.rels`), 'Relationship').map((relation) => ({
      id: relation.getAttribute('Id') ?? '',
      type: relation.getAttribute('Type') ?? '',
      target: posix.resolve('/', dir, relation.getAttribute('Target') ?? '').slice(1),
    }))
  }

  const targets = new Map(relations(PRESENTATION).map(({ id, target }) => [id, target]))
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
        ...charts.map(({ target }) => readChart(load(target))).filter(Boolean),
        ...(spoken.length > 0 ? ['### Notes', ...spoken] : []),
      ].join('\n\n')
    })
    .join('\n\n')
}

function readSlide(slide: Document | undefined): { title: string; blocks: string[] } {
  let title = ''
  const blocks: string[] = []
  for (const frame of elementsOf(slide, '*')) {
    if (frame.tagName === 'a:tbl') blocks.push(readTable(frame))
    if (frame.tagName !== 'p:sp') continue
    const kind = elementsOf(frame, 'p:ph')[0]?.getAttribute('type') ?? ''
    if (FURNITURE.includes(kind)) continue
    const lines = paragraphsOf(frame).filter(Boolean)
    if (!title && /^(ctrTitle|title)$/.test(kind)) title = lines.join(' ')
    else if (lines.length > 0) blocks.push(lines.join('\n\n'))
  }
  return { title, blocks: blocks.filter(Boolean) }
}

function readTable(table: Element): string {
  return toMarkdownTable(
    elementsOf(table, 'a:tr').map((row) =>
      elementsOf(row, 'a:tc').map((cell) => paragraphsOf(cell).join('\n')),
    ),
  )
}

/** Its figures: a row for each category, a column for each series. */
function readChart(chart: Document | undefined): string {
  const all = elementsOf(chart, 'c:ser')
  const [epoch] = elementsOf(chart, 'c:date1904')
  const date1904 = epoch && !/^(0|false)$/.test(epoch.getAttribute('val') ?? '')
  const series = all.map((one) => pointsOf(one, ['c:val', 'c:yVal'], date1904))
  const categories = all
    .map((one) => pointsOf(one, ['c:cat', 'c:xVal'], date1904))
    .find(({ size }) => size > 0)
  const places = new Set([...(categories?.keys() ?? []), ...series.flatMap((points) => [...points.keys()])])
  if (places.size === 0) return ''
  return toMarkdownTable([
    ['', ...all.map((one) => pointsOf(one, ['c:tx']).get('0') ?? '')],
    ...[...places].map((place) => [
      categories?.get(place) ?? '',
      ...series.map((points) => points.get(place) ?? ''),
    ]),
  ])
}

/** By their places, some of which may be empty. Of categories in several levels, the finest come first. */
function pointsOf(series: Element, names: string[], date1904?: boolean): Map<string, string> {
  const list = names.flatMap((name) => elementsOf(series, name))[0]
  const look = elementsOf(list, 'c:formatCode')[0]?.textContent
  const points = elementsOf(elementsOf(list, 'c:lvl')[0] ?? list, 'c:pt')
  return new Map(
    points.map((point) => {
      const value = elementsOf(point, 'c:v')[0]?.textContent ?? ''
      // A day is the count of those before it.
      const z = point.getAttribute('formatCode') || look
      const isNumber = z && value.trim() !== '' && Number.isFinite(Number(value))
      const shown = isNumber ? numberText({ t: 'n', v: Number(value), z }, date1904) : value
      return [point.getAttribute('idx') ?? '', shown || value]
    }),
  )
}

function paragraphsOf(element: Document | Element | undefined): string[] {
  return elementsOf(element, 'a:p').map((paragraph) =>
    elementsOf(paragraph, '*')
      .map((part) => (part.tagName === 'a:br' ? ' ' : part.tagName === 'a:t' ? readRun(part) : ''))
      .join('')
      .trim(),
  )
}

function readRun(text: Element): string {
  const [look] = elementsOf(text.parentNode as Element, 'a:rPr')
  return writeRun(text.textContent ?? '', {
    isRaised: Number(look?.getAttribute('baseline')) > 0,
    isStruck: /^(sng|dbl)Strike$/.test(look?.getAttribute('strike') ?? ''),
  })
}

function elementsOf(parent: Document | Element | undefined, name: string): Element[] {
  return parent ? Array.from(parent.getElementsByTagName(name)) : []
}
