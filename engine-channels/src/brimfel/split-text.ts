import { cutText, wholeCharacters } from '@lumet/core/cut-text'
import { findBreak } from '../text/find-break'

/** What the platform takes in one message. */
export const CHUNK_LIMIT = 3800
const FENCE = '```'
const CLOSING = `\n${FENCE}`
/** What fits into one piece also within code. */
const LONGEST_LINE = CHUNK_LIMIT - FENCE.length - 1 - CLOSING.length

/** What the platform shows in its list of chats. */
export function extractTitle(text: string): string {
  const firstLine = text.split('\n', 1)[0]!
  return cutText(firstLine.replace(/^[#*\->\s]+/, ''), 20) || 'Reply'
}

/** Cuts a plain text; the first piece may have to be shorter. */
export function splitTextChunks(text: string, firstLimit = CHUNK_LIMIT): string[] {
  const chunks: string[] = []
  let start = 0
  do {
    const room = start === 0 ? firstLimit : CHUNK_LIMIT
    const rest = text.slice(start)
    const end = start + (rest.length > room ? findBreak(rest, room) || wholeCharacters(rest, room) : room)
    chunks.push(text.slice(start, end))
    start = end
  } while (start < text.length)
  return chunks
}

/** Cuts Markdown. A code block that goes on in the next piece is closed in this one and opened again there. */
export function splitChunks(text: string): string[] {
  if (text.length <= CHUNK_LIMIT) return [text]
  const chunks: string[] = []
  let buffer = ''
  let isInCode = false
  const flush = (keepsCodeOpen: boolean) => {
    chunks.push(keepsCodeOpen ? buffer + CLOSING : buffer)
    buffer = keepsCodeOpen ? FENCE : ''
  }
  for (const [index, line] of text.split('\n').entries()) {
    const isToggling: boolean = line.split(FENCE).length % 2 === 0
    const endsInCode: boolean = isInCode !== isToggling
    let rest = line
    let needsBreak = index > 0
    let wasOpenedHere = false
    while (rest !== '' || needsBreak) {
      const prefix = needsBreak ? '\n' : ''
      const room = CHUNK_LIMIT - buffer.length - prefix.length
      const closesHere = isInCode && isToggling && rest.length <= room
      const space = room - ((isInCode || endsInCode) && !closesHere ? CLOSING.length : 0)
      // Cut in two, "Berlin: 12480" would say something else.
      const isNext = rest === line && line.length > space && line.length <= LONGEST_LINE
      if (isNext && buffer !== '' && buffer !== FENCE) {
        flush(isInCode)
        continue
      }
      const length = findCut(rest, space)
      if (space <= 0 || (length === 0 && rest !== '')) {
        flush(isInCode || wasOpenedHere)
        continue
      }
      const piece = rest.slice(0, length)
      buffer += prefix + piece
      rest = rest.slice(length)
      needsBreak = false
      wasOpenedHere ||= !isInCode && endsInCode && piece.includes(FENCE)
      if (rest === '') continue
      needsBreak = isInCode || wasOpenedHere
      flush(needsBreak)
    }
    isInCode = endsInCode
  }
  if (buffer !== '') chunks.push(buffer)
  return chunks
}

/** Where the line can be cut without parting a fence or a character. */
function findCut(line: string, space: number): number {
  if (line.length <= space) return line.length
  const wordEnd = space > 0 ? findBreak(line, space) : 0
  if (wordEnd > 0) return wordEnd
  for (const before of [2, 1])
    if (space >= before && line.startsWith(FENCE, space - before)) return space - before
  return space > 0 ? wholeCharacters(line, space) : 0
}
