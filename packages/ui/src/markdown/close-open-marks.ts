/** All up to the last empty line or end of code. */
const ENDED = /^[^]*\n(?:[ \t]*|[ \t>]*(?:`{3,}|~{3,}).*)\n/

/**
 * Ends what a paragraph that is still being written has begun, so that bold text is bold from its first
 * letter and no marks flash up.
 */
export function closeOpenMarks(block: string): string {
  const [ended = ''] = ENDED.exec(block) ?? []
  const text = block
    .slice(ended.length)
    .replace(/!?\[([^\]\n]*)(\]\([^)\n]*)?$/, '$1')
    .replace(/(?<![*_~`])(\*{1,3}|_{1,3}|~{1,2}|`)$/, (marks, _, at: number, whole: string) =>
      isOpen(whole.slice(0, at), marks) ? marks : '',
    )
  const outsideCode = text.replace(/`[^`\n]*`/g, '')
  const [beforeCode = '', ...openCode] = outsideCode.split('`')
  const isInCode = openCode.length > 0
  return ended + text + (isInCode ? '`' : '') + (isOpen(beforeCode, '**') ? '**' : '')
}

function isOpen(text: string, mark: string): boolean {
  return text.split(mark).length % 2 === 0
}
