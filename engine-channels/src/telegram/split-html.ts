import { wholeCharacters } from '@lumet/core/cut-text'
import { findBreak } from '../text/find-break'

const MAX_MESSAGE_LENGTH = 4096

/** Cuts a text with tags into pieces that each stand for themselves: a tag that is cut is closed and opened again. */
export function splitHtml(html: string, limit = MAX_MESSAGE_LENGTH): string[] {
  const pieces: string[] = []
  const openTags: string[] = []
  let piece = ''
  let hasText = false

  const opening = () => openTags.join('')
  const closing = () =>
    openTags
      .toReversed()
      .map((tag) => `</${/^<([a-z]+)/.exec(tag)![1]}>`)
      .join('')
  const roomFor = (more: string) => limit - piece.length - closing().length - more.length

  function endPiece() {
    if (hasText) pieces.push(piece + closing())
    piece = opening()
    hasText = false
  }

  function addText(text: string) {
    let rest = text
    while (rest.length > roomFor('')) {
      const cut = findCut(rest, roomFor(''))
      // Rather a short piece than a word cut in two.
      if (cut.isForced && hasText) {
        endPiece()
        continue
      }
      piece += rest.slice(0, cut.end).trimEnd()
      hasText ||= rest.slice(0, cut.end).trim() !== ''
      rest = rest.slice(cut.end).replace(/^\n+/, '')
      endPiece()
    }
    piece += rest
    hasText ||= rest.trim() !== ''
  }

  for (const part of html.match(/<[^>]+>|[^<]+/g) ?? []) {
    if (part.startsWith('</')) {
      openTags.pop()
      piece += part
    } else if (part.startsWith('<')) {
      // With room for its end and at least some text between.
      if (hasText && roomFor(part) < part.length + 20) endPiece()
      openTags.push(part)
      piece += part
    } else {
      addText(part)
    }
  }
  endPiece()
  return pieces
}

/** Without a better place, between two characters, of which a reference such as `&amp;` is one. */
function findCut(text: string, room: number): { end: number; isForced: boolean } {
  const found = findBreak(text, room)
  if (found > 0) return { end: found, isForced: false }
  const reference = /&[#a-z0-9]{0,8}$/i.exec(text.slice(0, room))
  const end = reference && reference.index > 0 ? reference.index : wholeCharacters(text, room)
  return { end: Math.max(end, 1), isForced: true }
}

/** The text alone, for when Telegram refuses the tags. */
export const htmlToPlainText = (html: string) => readReferences(html.replace(/<[^>]*>/g, ''))

const CHARACTERS: Record<string, string> = {
  lt: '<',
  gt: '>',
  quot: '"',
  '#39': "'",
  '#x27': "'",
  amp: '&',
  nbsp: '\u00A0',
}

export const readReferences = (text: string) =>
  text.replace(/&(lt|gt|quot|#39|#x27|amp|nbsp);/g, (_, name: string) => CHARACTERS[name]!)
