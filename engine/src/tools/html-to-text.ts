import { followMergedCells } from '@lumet/core/merged-cells'
import { writeRaised } from '@lumet/core/raised-text'

const ENTITIES: Record<string, string> = { amp: '&', lt: '<', gt: '>', quot: '"', apos: "'", nbsp: ' ' }

const UNSEEN = /<!--|<(script|style|noscript|svg)\b/gi
/** Notes are often links within. */
const RAISED = /(<sup\b[^<>]*>\s*(?:<[a-z][^<>]*>\s*){0,3})([^<>]*)/gi
const ENDS_LINE = /^(\/(p|div|li|dt|dd|h[1-6]|section|article|pre)|br)$/
/** More only stands in pages that are made to take long. */
const MOST_MERGED = 100
/** Signs that no text has, in place of tags and of blanks that must stay, until all other blanks are joined. */
const [CELL_START, CELL_END, ROW, BLANK, TAB] = ['\uE000', '\uE001', '\uE002', '\uE003', '\uE004']
const ENDS_CELL = /^\/?(td|th|tr|table)$/
/** Wikis and office programs put paragraphs into the cells. Longer ones are chapters of a page that a table lays out. */
const CELL = /\uE000([^\uE000\uE001]{0,500})(?=\uE001)/g
/** No longer true. Read on, an old price would join the new one. */
const STRUCK = /^\/?(del|s|strike)$/

/** Good enough for a model to read; layout and scripts are dropped. Takes no longer for a page that is made to. */
export function htmlToText(html: string): string {
  let href: string | undefined
  const beginCell = followColumns()
  let isInCell = false
  return keepBlanks(dropUnseen(html))
    .replace(RAISED, (_, tags: string, text: string) => tags + writeRaised(text))
    .replace(/<(\/?[a-z][a-z0-9]*)(?![a-z0-9])([^<>]*)>/gi, (_tag, written: string, attributes: string) => {
      const name = written.toLowerCase()
      if (name === 'a') href = /\bhref="(https?:[^"]*)"/i.exec(attributes)?.[1]
      const end = isInCell && ENDS_CELL.test(name) ? CELL_END : ''
      const cell = beginCell(name, attributes)
      isInCell = cell !== '' || (isInCell && !end)
      if (cell) return end + cell + CELL_START
      if (/^(tr|\/table)$/.test(name)) return end + ROW
      if (STRUCK.test(name)) return '~~'
      if (name !== '/a') return ENDS_LINE.test(name) ? `${end}\n` : end
      const address = href ? ` (${href})` : ''
      href = undefined
      return address
    })
    .replace(CELL, (_, text: string) => text.trim().replace(/\s+/g, ' '))
    .replace(/\uE001\s*/g, ' ')
    .replaceAll(CELL_START, '')
    .replaceAll(ROW, '\n')
    .replace(/<[!?][^<>]*>/g, '')
    .replace(/&#(\d{1,9});/g, (_, code: string) => String.fromCodePoint(Math.min(Number(code), 0x10ffff)))
    .replace(/&(\w{1,9});/g, (whole, name: string) => ENTITIES[name] ?? whole)
    .split('\n')
    .map((line) => line.replace(/[ \t\r]+/g, ' ').trim())
    .join('\n')
    .replace(/\n{3,}/g, '\n\n')
    .trim()
    .replaceAll(BLANK, ' ')
    .replaceAll(TAB, '\t')
}

/** Of a text that is shown as it is written: by them, code has its blocks and a table its columns. */
function keepBlanks(html: string): string {
  const parts = html.split(/(<\/?pre(?!\w)[^<>]*>)/i)
  const keep = (piece: string) => (piece === ' ' ? BLANK : piece === '\t' ? TAB : piece)
  // Every second part is one of those tags.
  const isAsWritten = (i: number) => i > 0 && i % 2 === 0 && !parts[i - 1]!.startsWith('</')
  return parts.map((part, i) => (isAsWritten(i) ? part.replace(/<[^<>]*>|[ \t]/g, keep) : part)).join('')
}

/** Gives the marks before a cell: also those of the merged cells that reach over the places before it. */
function followColumns(): (tag: string, attributes: string) => string {
  const places = followMergedCells()
  return (tag, attributes) => {
    if (tag === 'table') places.beginTable()
    if (tag === 'tr') places.beginRow()
    if (tag !== 'td' && tag !== 'th') return ''
    const readSpan = (name: string) => {
      const size = new RegExp(`\\b${name}=["']?(\\d+)`, 'i').exec(attributes)?.[1]
      return Math.min(Number(size) || 1, MOST_MERGED)
    }
    const taken = places.beginCell(readSpan('colspan'), readSpan('rowspan'))
    return [...taken, ''].map((text) => ` | ${text}`).join('')
  }
}

/** What is never closed reaches to the end, as in a browser. */
function dropUnseen(html: string): string {
  const seen: string[] = []
  let at = 0
  UNSEEN.lastIndex = 0
  for (let start = UNSEEN.exec(html); start; start = UNSEEN.exec(html)) {
    seen.push(html.slice(at, start.index))
    const end = start[1] ? new RegExp(`</${start[1]}\\s*>`, 'gi') : /-->/g
    end.lastIndex = UNSEEN.lastIndex
    if (!end.exec(html)) return seen.join('')
    at = UNSEEN.lastIndex = end.lastIndex
  }
  seen.push(html.slice(at))
  return seen.join('')
}
