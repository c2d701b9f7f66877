import { cutText, wholeCharacters } from '@lumet/core/cut-text'
import { findBreak } from '../text/find-break'

/** UTF-16 units in one message. */
export const CHUNK_LIMIT = 4000
export const FENCE = '```'
const CLOSING = `\n${FENCE}`
/** Longer first lines of a block of code are not repeated. */
const LONGEST_OPENING = 100

/** Whether the line opens or closes a block of code. */
const isFenceLine = (line: string) => line.split(FENCE).length % 2 === 0

const isTableLine = (line: string) => line.trim().startsWith('|') && line.trim().endsWith('|')

function countFences(text: string): number {
  return text.split('\n').filter(isFenceLine).length
}

export const endsInCode = (text: string) => countFences(text) % 2 === 1

export function extractTitle(text: string): string {
  const firstLine = text.split('\n', 1)[0]!
  return cutText(firstLine.replace(/^[#*\->\s]+/, ''), 20) || 'Orvan Code'
}

/** A block of code that goes on in the next piece is closed in this one and opened again there. */
export function splitChunks(text: string): string[] {
  if (text.length <= CHUNK_LIMIT) return [text]
  const chunks: string[] = []
  let buffer = ''
  /** The first line of the block of code that is open. */
  let opening = ''
  const close = (piece: string) => chunks.push(opening ? piece + CLOSING : piece)
  for (const line of text.split('\n')) {
    const reserve = opening ? opening.length + 1 : 0
    if (buffer !== '' && buffer.length + 1 + line.length + reserve > CHUNK_LIMIT) {
      close(buffer)
      buffer = opening
    }
    buffer = buffer === '' ? line : `${buffer}\n${line}`
    while (buffer.length > CHUNK_LIMIT) {
      const start = buffer.lastIndexOf('\n') + 1
      const room = (opening ? CHUNK_LIMIT - CLOSING.length - 1 : CHUNK_LIMIT) - start
      const rest = buffer.slice(start)
      // Cut in two, a figure would say something else.
      const cut = start + (findBreak(rest, room) || wholeCharacters(rest, room))
      close(buffer.slice(0, cut))
      buffer = (opening && `${opening}\n`) + buffer.slice(cut)
    }
    if (!isFenceLine(line)) continue
    const start = line.trim()
    opening = opening ? '' : start.startsWith(FENCE) && start.length <= LONGEST_OPENING ? start : FENCE
  }
  if (buffer !== '') chunks.push(buffer)
  return chunks
}

/** The lines of a text in runs: those of a table, and the others. */
function runsOf(text: string): { isTable: boolean; lines: string[] }[] {
  const runs: { isTable: boolean; lines: string[] }[] = []
  let isInCode = false
  for (const line of text.split('\n')) {
    const isFence = isFenceLine(line)
    const isTable = !isInCode && !isFence && isTableLine(line)
    if (isFence) isInCode = !isInCode
    const last = runs.at(-1)
    if (last?.isTable === isTable) last.lines.push(line)
    else runs.push({ isTable, lines: [line] })
  }
  return runs
}

/** Cards show a table only in an element of its own. */
export function splitByTables(text: string): string[] {
  return runsOf(text)
    .map(({ lines }) => lines.join('\n'))
    .filter((segment) => segment.trim() !== '')
}

function replaceTables(text: string, replace: (table: string) => string): string {
  return runsOf(text)
    .map(({ isTable, lines }) => (isTable ? replace(lines.join('\n')) : lines.join('\n')))
    .join('\n')
}

export const stripTables = (text: string, replacement: string) => replaceTables(text, () => replacement)

/** A card with more than a few tables is refused. As code, their figures stay readable. */
export const tablesAsCode = (text: string) => replaceTables(text, (table) => `${FENCE}\n${table}\n${FENCE}`)
