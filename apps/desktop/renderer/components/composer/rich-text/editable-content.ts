import { escapeHtml } from '@lumet/core/escape-html'
import type { ContentBadge } from '@lumet/core/text-elements'

// The content of the text field: texts, line breaks, and badges that hold the raw text that they stand for.

interface Piece {
  node: Node
  text: string
}

function listPieces(root: Node): Piece[] {
  const pieces: Piece[] = []
  const visit = (node: Node) => {
    if (node instanceof Text) pieces.push({ node, text: node.data })
    else if (node instanceof HTMLBRElement) pieces.push({ node, text: '\n' })
    else if (isBadge(node)) pieces.push({ node, text: node.dataset.text! })
    else {
      // A line of its own, as dictation for instance inserts it.
      const before = pieces.at(-1)
      if (before && !before.text.endsWith('\n')) pieces.push({ node, text: '\n' })
      node.childNodes.forEach(visit)
    }
  }
  root.childNodes.forEach(visit)
  return pieces.filter(({ text }) => text)
}

const isBadge = (node: Node): node is HTMLElement =>
  node instanceof HTMLElement && node.dataset.text !== undefined

const joinPieces = (pieces: Piece[]) => pieces.map(({ text }) => text).join('')

/** The last line break of a block doesn't show: an empty last line takes one more than the text has. */
const withoutHiddenBreak = (raw: string) => (raw.endsWith('\n') ? raw.slice(0, -1) : raw)
const withHiddenBreak = (text: string) => (text === '' || text.endsWith('\n') ? `${text}\n` : text)

export function getTextFromElement(root: HTMLElement): string {
  return withoutHiddenBreak(joinPieces(listPieces(root)))
}

/** The selected text with the raw texts of its badges, or nothing when plain copying gives the same. */
export function getSelectedBadgeText(): string | undefined {
  const selection = getSelection()
  if (!selection?.rangeCount) return undefined
  const pieces = listPieces(selection.getRangeAt(0).cloneContents())
  return pieces.some(({ node }) => isBadge(node)) ? joinPieces(pieces) : undefined
}

/** The end of the selection, counted in the text; the fallback when it lies elsewhere in the page. */
export function getCursorPosition(root: HTMLElement, fallback: number): number {
  const selection = getSelection()
  if (!selection?.focusNode || !root.contains(selection.focusNode)) return fallback
  const range = document.createRange()
  range.setStart(root, 0)
  range.setEnd(selection.focusNode, selection.focusOffset)
  return joinPieces(listPieces(range.cloneContents())).length
}

export function setCursorPosition(root: HTMLElement, offset: number): void {
  getSelection()?.collapse(...findPoint(root, Math.min(offset, getTextFromElement(root).length)))
}

/** To be called before each key: Home and End lead into a badge at that end of the line, where no key does anything. */
export function leaveBadges(): void {
  const selection = getSelection()
  const { anchorNode, anchorOffset = 0, focusNode, focusOffset = 0, isCollapsed } = selection ?? {}
  if (!anchorNode || !focusNode) return
  const anchor = findPointBeside(anchorNode, anchorOffset, isCollapsed ? undefined : focusNode)
  const focus = findPointBeside(focusNode, focusOffset, isCollapsed ? undefined : anchorNode)
  if (!anchor && !focus) return
  selection!.setBaseAndExtent(
    ...(anchor ?? [anchorNode, anchorOffset]),
    ...(focus ?? [focusNode, focusOffset]),
  )
}

/** For an end of the selection that lies in a badge: beyond it, seen from the other end. */
function findPointBeside(
  node: Node,
  offset: number,
  otherEnd?: Node,
): [node: Node, offset: number] | undefined {
  const badge = (node instanceof Element ? node : node.parentElement)?.closest('.mention-badge')
  if (!badge) return undefined
  const range = document.createRange()
  range.selectNode(badge)
  const isBefore = otherEnd
    ? badge.compareDocumentPosition(otherEnd) & Node.DOCUMENT_POSITION_FOLLOWING
    : offset === 0
  return [range.startContainer, isBefore ? range.startOffset : range.endOffset]
}

/** The place of an offset; one inside a badge's text is behind the badge. */
function findPoint(root: HTMLElement, offset: number): [node: Node, offset: number] {
  let rest = offset
  for (const { node, text } of listPieces(root)) {
    if (rest <= text.length) {
      if (node instanceof Text) return [node, rest]
      const parent = node.parentNode!
      return [parent, Array.prototype.indexOf.call(parent.childNodes, node) + (rest === 0 ? 0 : 1)]
    }
    rest -= text.length
  }
  return [root, root.childNodes.length]
}

/** A caret on an empty line has no rectangle of its own: there, that of the line break. */
export function getCaretRect(): DOMRect | null {
  const selection = getSelection()
  if (!selection?.rangeCount) return null
  const range = selection.getRangeAt(0)
  const rect = range.getBoundingClientRect()
  if (rect.width || rect.height || rect.x || rect.y) return rect
  const { startContainer, startOffset } = range
  const beside = startContainer.childNodes[startOffset] ?? startContainer.childNodes[startOffset - 1]
  return beside instanceof Element ? beside.getBoundingClientRect() : rect
}

/** Draws a text from nothing. What was undoable before is no more. */
export function renderContent(root: HTMLElement, text: string, badges: ContentBadge[]): void {
  root.innerHTML = textToHTML(withHiddenBreak(text), badges)
}

export interface ContentChange {
  start: number
  removed: number
  inserted: number
}

/**
 * Changes the content of the focused field to another text, or to other badges, by one command of the browser's own
 * editing: the user can undo it. Touches only what differs.
 */
export function changeContent(
  root: HTMLElement,
  text: string,
  badges: ContentBadge[],
): ContentChange | undefined {
  const shown = readContent(root)
  const change = findDifference(shown, { text, badges })
  if (!change) return undefined
  const { start, removed, inserted } = change
  const isAtEnd = start + inserted === text.length
  const piece = text.slice(start, start + inserted)
  select(root, start, isAtEnd ? undefined : start + removed)
  const html = textToHTML(isAtEnd && text.endsWith('\n') ? `${piece}\n` : piece, badges, start)
  if (!html) document.execCommand('delete')
  else {
    // The command needs more than a field for plain text.
    root.contentEditable = 'true'
    document.execCommand('insertHTML', false, html)
    root.contentEditable = 'plaintext-only'
  }
  return change
}

function select(root: HTMLElement, start: number, end?: number): void {
  const [startNode, startOffset] = findPoint(root, start)
  const [endNode, endOffset] = end === undefined ? [root, root.childNodes.length] : findPoint(root, end)
  getSelection()?.setBaseAndExtent(startNode, startOffset, endNode, endOffset)
}

interface Content {
  text: string
  badges: Pick<ContentBadge, 'start' | 'end' | 'type' | 'label'>[]
}

function readContent(root: HTMLElement): Content {
  let end = 0
  const pieces = listPieces(root)
  const badges = pieces.flatMap(({ node, text }) => {
    const start = end
    end += text.length
    if (!isBadge(node)) return []
    return { start, end, type: node.dataset.type as ContentBadge['type'], label: node.textContent ?? '' }
  })
  return { text: withoutHiddenBreak(joinPieces(pieces)), badges }
}

/** The one stretch outside of which two contents are the same. It never cuts a badge or a character. */
function findDifference(from: Content, to: Content): ContentChange | undefined {
  const limit = Math.min(from.text.length, to.text.length)
  // Typing mostly leaves nothing to do here, however long the text.
  const same = from.text === to.text ? limit : 0
  let start = same
  while (start < limit && from.text[start] === to.text[start]) start++
  let tail = same
  while (tail < limit && from.text.at(-1 - tail) === to.text.at(-1 - tail)) tail++

  const contents = [from, to]
  const keysFrom = contents.map(({ badges }) => new Set(badges.map((badge) => keyOf(badge, badge.start))))
  const keysTo = contents.map(({ text, badges }) => new Set(badges.map((b) => keyOf(b, text.length - b.end))))
  contents.forEach(({ text, badges }, index) => {
    for (const badge of badges) {
      const distance = text.length - badge.end
      if (!keysFrom[1 - index]!.has(keyOf(badge, badge.start))) start = Math.min(start, badge.start)
      if (!keysTo[1 - index]!.has(keyOf(badge, distance))) tail = Math.min(tail, distance)
    }
  })
  if (start === from.text.length && start === to.text.length) return undefined

  if (isSecondHalf(to.text, start) || isSecondHalf(from.text, start)) start--
  tail = Math.min(tail, limit - start)
  if (isSecondHalf(to.text, to.text.length - tail) || isSecondHalf(from.text, from.text.length - tail)) tail--
  return { start, removed: from.text.length - tail - start, inserted: to.text.length - tail - start }
}

const keyOf = ({ type, label, start, end }: Content['badges'][number], distance: number) =>
  [type, label, end - start, distance].join(':')

const isSecondHalf = (text: string, index: number) => /[\uDC00-\uDFFF]/.test(text[index] ?? '')

/** Badges are placed by their offsets in the whole text, of which `text` may be a part that begins at `offset`. */
function textToHTML(text: string, badges: ContentBadge[], offset = 0): string {
  let html = ''
  let end = 0
  for (const badge of badges) {
    const start = badge.start - offset
    if (start < end || badge.end - offset > text.length) continue
    html += escapeHtml(text.slice(end, start)) + badgeToHtml(badge)
    end = badge.end - offset
  }
  return html + escapeHtml(text.slice(end))
}

function badgeToHtml({ type, label, rawText }: ContentBadge): string {
  const attributes = `data-type="${type}" data-text="${escapeHtml(rawText)}"`
  return `<span class="mention-badge" contenteditable="false" ${attributes}>${escapeHtml(label)}</span>`
}
