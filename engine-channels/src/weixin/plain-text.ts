const WORD = String.raw`[\p{L}\p{N}_]`

/** Emphasis by underscores, which inside a word are a part of it. */
const underscored = (marks: string) => new RegExp(`(?<!${WORD})${marks}(.+?)${marks}(?!${WORD})`, 'gu')

/** Takes Markdown's marks off a text, for a chat that shows them as they are. Code stays as it was written. */
export function markdownToPlainText(markdown: string): string {
  const codes: string[] = []
  const keepCode = (_match: string, code: string) => `\0${codes.push(code) - 1}\0`
  return markdown
    .replaceAll('\0', '')
    .replace(/```[^\n]*\n([\s\S]*?)```/g, keepCode)
    .replace(/`([^`]+)`/g, keepCode)
    .replace(/^[-*_]{3,}$/gm, '---')
    .replace(/\*\*\*(.+?)\*\*\*/g, '$1')
    .replace(/\*\*(.+?)\*\*/g, '$1')
    .replace(/\*(.+?)\*/g, '$1')
    .replace(underscored('___'), '$1')
    .replace(underscored('__'), '$1')
    .replace(underscored('_'), '$1')
    .replace(/~~(.+?)~~/g, '$1')
    .replace(/^#{1,6}\s+/gm, '')
    .replace(/!\[([^\]]*)\]\([^)]+\)/g, '[$1]')
    .replace(/\[([^\]]+)\]\(([^)]+)\)/g, '$1 ($2)')
    .replace(/^>\s+/gm, '')
    .replace(/^\s*[-*+]\s+/gm, '- ')
    .replace(/^\s*(\d+)\.\s+/gm, '$1. ')
    .replace(/\n{3,}/g, '\n\n')
    .trim()
    .replace(/\0(\d+)\0/g, (_match, index: string) => codes[Number(index)]!)
    .trimEnd()
}
