import { DOMParser, type Element } from '@xmldom/xmldom'

interface Level {
  start: number
  format: string
  /** With the places of the numbers, such as `%1.%2`. */
  text: string
  /** The style whose paragraphs stand on this level. */
  style: string
  isLegal: boolean
}

/** Paragraphs of several lists may count on from each other. */
interface Outline {
  levels: Level[]
  counts: number[]
  /** The style that names the list which is meant. */
  link: string
}

interface Place {
  list?: string
  level?: string
}

const PARAGRAPH = /(<w:p(?:\s[^>]*)?>)(\s*<w:pPr>.*?<\/w:pPr>)/gs

/** Puts the numbers of clauses, headings and lists into the text: Word only counts them when it shows a document. */
export function writeParagraphNumbers(document: string, numbering: string, styles: string): string {
  const numberNext = followNumbers(numbering, styles)
  return document.replace(PARAGRAPH, (whole, start: string, properties: string) => {
    // Behind it stands how the paragraph was before somebody changed it.
    const [present = ''] = properties.split('<w:pPrChange')
    const number = numberNext(/<w:pStyle w:val="([^"]*)"/.exec(present)?.[1], {
      list: /<w:numId w:val="([^"]*)"/.exec(present)?.[1],
      level: /<w:ilvl w:val="([^"]*)"/.exec(present)?.[1],
    })
    return number ? `${start}<w:r><w:t xml:space="preserve">${number} </w:t></w:r>${properties}` : whole
  })
}

/** Gives each numbered paragraph its number, as escaped text; they have to come in their order. */
function followNumbers(numbering: string, styles: string): (style: string | undefined, own: Place) => string {
  const outlines = new Map(elementsOf(numbering, 'w:abstractNum').map(readOutline))
  const lists = new Map(elementsOf(numbering, 'w:num').map((list) => [list.getAttribute('w:numId'), list]))
  const styleElements = new Map(
    elementsOf(styles, 'w:style').map((style) => [style.getAttribute('w:styleId'), style]),
  )
  const begun = new Set<string>()

  const placeByStyle = (id: string | undefined, depth = 0): Place & { style?: string } => {
    const style = id === undefined || depth > 20 ? undefined : styleElements.get(id)
    if (!style) return {}
    const list = valueOf(style, 'w:numId')
    return list
      ? { list, level: valueOf(style, 'w:ilvl'), style: id }
      : placeByStyle(valueOf(style, 'w:basedOn'), depth + 1)
  }
  const findOutline = (list: string): Outline | undefined => {
    const outline = outlines.get(valueOf(lists.get(list), 'w:abstractNumId') ?? '')
    const linked = outline?.link && placeByStyle(outline.link).list
    return linked && linked !== list
      ? outlines.get(valueOf(lists.get(linked), 'w:abstractNumId') ?? '')
      : outline
  }

  return (styleId, own) => {
    const ofStyle = placeByStyle(styleId)
    const list = own.list ?? ofStyle.list
    const outline = list && findOutline(list)
    if (!outline) return ''
    const { levels, counts } = outline
    const styled = levels.findIndex(({ style }) => style !== '' && style === ofStyle.style)
    const at = Number(own.level ?? (styled < 0 ? (ofStyle.level ?? 0) : styled))
    const level = levels[at]
    if (!level) return ''

    const restart = begun.has(`${list} ${at}`) ? undefined : restartOf(lists.get(list), at)
    begun.add(`${list} ${at}`)
    counts[at] = restart ?? (counts[at] === undefined ? level.start : counts[at] + 1)
    counts.length = at + 1
    if (level.format === 'bullet') return ''
    return level.text.replace(/%([1-9])/g, (_, place: string) => {
      const { start = 1, format = '' } = levels[Number(place) - 1] ?? {}
      return formatNumber(counts[Number(place) - 1] ?? start, level.isLegal ? 'decimal' : format)
    })
  }
}

const restartOf = (list: Element | undefined, level: number): number | undefined => {
  const change = elementsIn(list, 'w:lvlOverride').find(
    (each) => each.getAttribute('w:ilvl') === String(level),
  )
  const start = change && valueOf(change, 'w:startOverride')
  return start === undefined ? undefined : Number(start)
}

function readOutline(element: Element): [id: string | null, outline: Outline] {
  const levels = elementsIn(element, 'w:lvl').map((level) => ({
    start: Number(valueOf(level, 'w:start') ?? 0),
    format: valueOf(level, 'w:numFmt') ?? 'decimal',
    text: (valueOf(level, 'w:lvlText') ?? '').replaceAll('&', '&amp;').replaceAll('<', '&lt;'),
    style: valueOf(level, 'w:pStyle') ?? '',
    isLegal: elementsIn(level, 'w:isLgl').length > 0,
  }))
  return [
    element.getAttribute('w:abstractNumId'),
    { levels, counts: [], link: valueOf(element, 'w:numStyleLink') ?? '' },
  ]
}

const ROMAN = Object.entries({
  m: 1000,
  cm: 900,
  d: 500,
  cd: 400,
  c: 100,
  xc: 90,
  l: 50,
  xl: 40,
  x: 10,
  ix: 9,
  v: 5,
  iv: 4,
  i: 1,
})

function toRoman(number: number): string {
  const [sign, value] = ROMAN.find(([, size]) => size <= number) ?? []
  return sign && value ? sign + toRoman(number - value) : ''
}

/** After z comes aa, then bb. */
const toLetters = (number: number) =>
  String.fromCharCode(97 + ((number - 1) % 26)).repeat(Math.ceil(number / 26))

/** Up to 99. */
function toChinese(number: number): string {
  const digit = (value: number) => '零一二三四五六七八九'[value]!
  if (number < 10) return digit(number)
  const [tens, ones] = [Math.floor(number / 10), number % 10]
  return `${tens > 1 ? digit(tens) : ''}十${ones > 0 ? digit(ones) : ''}`
}

function formatNumber(number: number, format: string): string {
  if (format === 'none') return ''
  if (format === 'decimalZero') return String(number).padStart(2, '0')
  if (number > 0 && /Roman$/.test(format)) return inCase(toRoman(number), format)
  if (number > 0 && /Letter$/.test(format)) return inCase(toLetters(number), format)
  return number < 100 && /^(chineseCounting|japaneseCounting|taiwaneseCounting)/.test(format)
    ? toChinese(number)
    : String(number)
}

const inCase = (text: string, format: string) => (format.startsWith('upper') ? text.toUpperCase() : text)

const elementsIn = (parent: Element | undefined, name: string): Element[] =>
  parent ? Array.from(parent.getElementsByTagName(name)) : []

const elementsOf = (xml: string, name: string): Element[] =>
  xml ? Array.from(new DOMParser().parseFromString(xml, 'text/xml').getElementsByTagName(name)) : []

const valueOf = (parent: Element | undefined, name: string): string | undefined =>
  elementsIn(parent, name)[0]?.getAttribute('w:val') ?? undefined
