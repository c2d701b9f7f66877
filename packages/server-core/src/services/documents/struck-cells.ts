import { SSF } from '@e965/xlsx'
import { strFromU8, strToU8 } from 'fflate'

/** Stands before the look of a number in cells whose whole text is struck: the reader tells that look, and no fonts. */
export const STRUCK_CELL = '[$-struck]'

/** The tag of a font or text that is struck, in what holds its look. */
export const STRUCK = /<strike(?! val="(?:0|false)")/

/** The reader keeps no others in order. */
const HIGHEST_LOOK = 391

const { get_table: getBuiltInLooks } = SSF as { get_table: () => Record<number, string> }

const escapeXml = (text: string) =>
  text.replace(/[&"<>]/g, (sign) => ({ '&': '&amp;', '"': '&quot;', '<': '&lt;', '>': '&gt;' })[sign]!)

/** Marks struck cells in a workbook's styles: a position that was struck from a list counts no more. */
export function markStruckCells(part: Uint8Array): Uint8Array {
  const styles = strFromU8(part)
  const [, fonts = ''] = /<fonts[^>]*>(.*?)<\/fonts>/s.exec(styles) ?? []
  const isStruck = (fonts.match(/<font\s*\/>|<font>.*?<\/font>/gs) ?? []).map((font) => STRUCK.test(font))
  if (!isStruck.includes(true)) return part
  const looks = new Map<number, string>(
    Object.entries(getBuiltInLooks()).map(([id, look]) => [Number(id), escapeXml(look)]),
  )
  for (const [tag] of styles.matchAll(/<numFmt\s[^>]*>/g)) {
    const [, look] = /formatCode="([^"]*)"/.exec(tag) ?? []
    if (look !== undefined) looks.set(numberOf(tag, 'numFmtId'), look)
  }
  const marked = new Map<number, number>()
  let next = HIGHEST_LOOK
  const markLook = (id: number): number => {
    const known = marked.get(id)
    if (known !== undefined) return known
    while (looks.has(next)) next--
    marked.set(id, next)
    return next--
  }
  const changed = styles.replace(/<cellXfs[\s>].*?<\/cellXfs>/s, (cells) =>
    cells.replace(/<xf\s[^>]*>/g, (tag) => {
      const id = numberOf(tag, 'numFmtId')
      if (!isStruck[numberOf(tag, 'fontId')] || !looks.has(id)) return tag
      return tag.replace(/numFmtId="\d+"/, `numFmtId="${markLook(id)}"`)
    }),
  )
  const added = [...marked].map(
    ([id, markedId]) => `<numFmt numFmtId="${markedId}" formatCode="${STRUCK_CELL}${looks.get(id)}"/>`,
  )
  const whole = /<numFmts[\s>]/.test(changed)
    ? changed.replace('</numFmts>', () => `${added.join('')}</numFmts>`)
    : changed.replace(/<fonts[\s>]/, (start) => `<numFmts>${added.join('')}</numFmts>${start}`)
  return strToU8(whole)
}

const numberOf = (tag: string, name: string) => Number(new RegExp(`\\s${name}="(\\d+)"`).exec(tag)?.[1] ?? 0)
