/**
 * Finds the "#" headings of a Markdown text in one pass over its lines, keeping track of an open
 * fence, and gives each with its level, its line and its text freed from inline marks.
 */
export interface TocHeading {
  text: string
  level: number
  /** Counted from 1, as editors do. */
  line: number
}

/**
 * The order matters: images go before links, whose pattern would leave the "!", and doubled marks
 * before single ones.
 */
const INLINE_MARKS: [RegExp, string][] = [
  [/!\[([^\]]*)\]\([^)]*\)/g, '$1'],
  [/\[([^\]]+)\]\([^)]*\)/g, '$1'],
  [/\*\*([^*]+)\*\*/g, '$1'],
  [/__([^_]+)__/g, '$1'],
  [/\*([^*]+)\*/g, '$1'],
  [/_([^_]+)_/g, '$1'],
  [/`([^`]+)`/g, '$1'],
  [/~~([^~]+)~~/g, '$1'],
]

const stripMarkdown = (text: string) =>
  INLINE_MARKS.reduce((rest, [mark, inner]) => rest.replace(mark, inner), text).trim()

/** The headings of a document. In fenced code, lines with "#" are comments. */
export function readOutline(markdown: string): TocHeading[] {
  const headings: TocHeading[] = []
  let fence: string | undefined
  for (const [index, line] of markdown.split('\n').entries()) {
    const mark = /^ {0,3}(`{3,}|~{3,})/.exec(line)?.[1]
    if (fence) {
      // Only a bare run of the same character, at least as long, closes a fence: four backticks
      // close three, tildes don't.
      if (mark?.startsWith(fence) && line.trim() === mark) fence = undefined
      continue
    }
    fence = mark
    const [, marks, text] = /^(#{1,6})\s+(.+)$/.exec(line) ?? []
    if (marks && text) headings.push({ text: stripMarkdown(text), level: marks.length, line: index + 1 })
  }
  return headings
}
