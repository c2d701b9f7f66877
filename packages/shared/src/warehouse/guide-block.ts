export const GUIDE_BEGIN = '<!-- BEGIN TAVREL TOOL GUIDE -->'
export const GUIDE_END = '<!-- END TAVREL TOOL GUIDE -->'

/** The text with the warehouse guide's block in it, or without one; the same text when nothing changes. */
export function placeGuideBlock(text: string, content: string | null): string {
  const start = text.indexOf(GUIDE_BEGIN)
  const end = start < 0 ? -1 : text.indexOf(GUIDE_END, start)
  const rest = end < 0 ? undefined : text.slice(end + GUIDE_END.length)
  if (content === null) {
    if (rest === undefined) return text
    return `${(text.slice(0, start) + rest).replace(/\n{3,}/g, '\n\n').trimEnd()}\n`
  }
  const block = `${GUIDE_BEGIN}\n${content}\n${GUIDE_END}`
  if (rest !== undefined) return text.slice(0, start) + block + rest
  const gap = text === '' ? '' : text.endsWith('\n') ? '\n' : '\n\n'
  return `${text}${gap}${block}\n`
}
