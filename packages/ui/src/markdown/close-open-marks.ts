import { SIGN_STARS, NEVER_FIRST, NEVER_LAST } from '@lumet/core/written-stars'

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
  const outsideCode = text.replace(/`[^`\n]*`/g, '_')
  const [beforeCode = '', ...openCode] = outsideCode.split('`')
  const whole = ended + text + (openCode.length > 0 ? '`' : '')
  return isOpen(beforeCode, '**') ? whole.replace(LAST, '**$&') : whole
}

const BOLD = new RegExp(String.raw`\*\*(?!${NEVER_FIRST})[^]*?(?<!${NEVER_LAST})\*\*`, 'g')
/** Not that of x**2, which would be shown as x2. */
const BEGUN = new RegExp(String.raw`(?<![A-Za-z)](?=\*\*\d))\*\*(?!${NEVER_FIRST})`)
/** Signs behind which nothing can end. */
const LAST = new RegExp(`${NEVER_LAST}*$`)

function isOpen(text: string, mark: string): boolean {
  if (mark === '**') return BEGUN.test(text.replace(SIGN_STARS, '').replace(BOLD, ''))
  return text.split(mark).length % 2 === 0
}
