import { DOMParser, type Element } from '@xmldom/xmldom'
import { writeNumber } from './written-numbers'

interface Level {
  start: number
  format: string
  /** With the places of the numbers, such as `%1.%2`. */
  text: string
  /** The style whose paragraphs stand on this level. */
  style: string
  isLegal: boolean
  /** Only as many of the levels above begin it anew: the articles of a law count on over its chapters. */
  restartsBelow: number
}

/** Paragraphs of several lists may count on from each other. */
interface Outline {
  levels: Level[]
  counts: (number | undefined)[]
  /** The style that names the list which is meant. */
  link: string
}

interface List {
  outline: Outline
  /** Those of the outline, but for what the list has changed. */
  levels: Level[]
  /** By level, what its first paragraph begins anew with. */
  restarts: (number | undefined)[]
}

interface Place {
  list?: string
  level?: string
}

/** Of what stands there for new and for old programs, the reader takes the latter. */
const PARAGRAPH = /<\/w:tc>|<mc:Choice\b|<\/mc:Choice>|(<w:p(?:\s[^>]*)?(?<!\/)>)(\s*<w:pPr>.*?<\/w:pPr>)?/gs

/** Puts the numbers of clauses, headings and lists into the text: Word only counts them when it shows a document. */
export function writeParagraphNumbers(document: string, numbering: string, styles: string): string {
  const numberNext = followNumbers(numbering, styles)
  let written = ''
  let writtenTo = 0
  let start: number | undefined
  let choices = 0
  for (const { 0: whole, 1: tag, 2: properties = '', index } of document.matchAll(PARAGRAPH)) {
    if (whole === '</w:tc>') start = undefined
    else if (!tag) choices += whole.startsWith('</') ? -1 : 1
    if (!tag || choices > 0) continue
    // Behind it stands how the paragraph was before somebody changed it.
    const [present = ''] = properties.split('<w:pPrChange')
    if (/<w:moveFrom\s/.test(present)) continue
    start ??= index + tag.length
    // Somebody has deleted its end: what is left of it begins the next paragraph.
    if (/<w:del\s/.test(present)) continue
    const number = numberNext(/<w:pStyle w:val="([^"]*)"/.exec(present)?.[1], {
      list: /<w:numId w:val="([^"]*)"/.exec(present)?.[1],
      level: /<w:ilvl w:val="([^"]*)"/.exec(present)?.[1],
    })
    if (number) {
      written += `${document.slice(writtenTo, start)}<w:r><w:t xml:space="preserve">${number} </w:t></w:r>`
      writtenTo = start
    }
    start = undefined
  }
  return written + document.slice(writtenTo)
}

/** Gives each numbered paragraph its number, as escaped text; they have to come in their order. */
function followNumbers(numbering: string, styles: string): (style: string | undefined, own: Place) => string {
  const definitions = rootOf(numbering)
  const outlines = new Map(elementsIn(definitions, 'w:abstractNum').map(readOutline))
  const listElements = new Map(
    elementsIn(definitions, 'w:num').map((list) => [list.getAttribute('w:numId'), list]),
  )
  const styleElements = new Map(
    elementsIn(rootOf(styles), 'w:style').map((style) => [style.getAttribute('w:styleId'), style]),
  )

  const placeByStyle = (id: string | undefined, depth = 0): Place & { style?: string } => {
    const style = id === undefined || depth > 20 ? undefined : styleElements.get(id)
    if (!style) return {}
    const above = placeByStyle(valueOf(style, 'w:basedOn'), depth + 1)
    const [list, level] = [valueOf(style, 'w:numId'), valueOf(style, 'w:ilvl')]
    return list || level ? { list: list ?? above.list, level, style: id } : above
  }
  const findOutline = (list: string): Outline | undefined => {
    const outline = outlines.get(valueOf(listElements.get(list), 'w:abstractNumId') ?? '')
    const linked = outline?.link && placeByStyle(outline.link).list
    return linked && linked !== list
      ? outlines.get(valueOf(listElements.get(linked), 'w:abstractNumId') ?? '')
      : outline
  }
  const places = new Map(Array.from(styleElements.keys(), (id) => [id, placeByStyle(id ?? undefined)]))
  const lists = new Map(
    Array.from(listElements, ([id, element]) => [id, readList(element, findOutline(id ?? ''))]),
  )

  return (styleId, own) => {
    const ofStyle = places.get(styleId ?? '') ?? {}
    const list = lists.get(own.list ?? ofStyle.list ?? '')
    if (!list) return ''
    const { levels, restarts, outline } = list
    const { counts } = outline
    const styled = levels.findIndex(({ style }) => style !== '' && style === ofStyle.style)
    const at = Number(own.level ?? (styled < 0 ? (ofStyle.level ?? 0) : styled))
    const level = levels[at]
    if (!level) return ''

    counts[at] = restarts[at] ?? (counts[at] === undefined ? level.start : counts[at] + 1)
    restarts[at] = undefined
    levels.forEach(({ restartsBelow }, below) => {
      if (below > at && at < restartsBelow) counts[below] = undefined
    })
    if (level.format === 'bullet') return ''
    return level.text.replace(/%([1-9])/g, (_, place: string) => {
      const { start = 1, format = '' } = levels[Number(place) - 1] ?? {}
      return writeNumber(counts[Number(place) - 1] ?? start, level.isLegal ? 'decimal' : format)
    })
  }
}

function readList(element: Element, outline: Outline | undefined): List | undefined {
  if (!outline) return undefined
  const list: List = { outline, levels: [...outline.levels], restarts: [] }
  for (const change of elementsIn(element, 'w:lvlOverride')) {
    const at = Number(change.getAttribute('w:ilvl'))
    const [level] = elementsIn(change, 'w:lvl')
    if (level) list.levels[at] = readLevel(level)
    const start = valueOf(change, 'w:startOverride')
    if (start !== undefined) list.restarts[at] = Number(start)
  }
  return list
}

const readLevel = (level: Element): Level => ({
  start: Number(valueOf(level, 'w:start') ?? 0),
  format: valueOf(level, 'w:numFmt') ?? 'decimal',
  text: (valueOf(level, 'w:lvlText') ?? '').replaceAll('&', '&amp;').replaceAll('<', '&lt;'),
  style: valueOf(level, 'w:pStyle') ?? '',
  isLegal: elementsIn(level, 'w:isLgl').length > 0,
  restartsBelow: Number(valueOf(level, 'w:lvlRestart') ?? Infinity),
})

function readOutline(element: Element): [id: string | null, outline: Outline] {
  const levels = elementsIn(element, 'w:lvl').map(readLevel)
  return [
    element.getAttribute('w:abstractNumId'),
    { levels, counts: [], link: valueOf(element, 'w:numStyleLink') ?? '' },
  ]
}

const elementsIn = (parent: Element | undefined, name: string): Element[] =>
  parent ? Array.from(parent.getElementsByTagName(name)) : []

const rootOf = (xml: string): Element | undefined =>
  (xml && new DOMParser().parseFromString(xml, 'text/xml').documentElement) || undefined

const valueOf = (parent: Element | undefined, name: string): string | undefined =>
  elementsIn(parent, name)[0]?.getAttribute('w:val') ?? undefined
