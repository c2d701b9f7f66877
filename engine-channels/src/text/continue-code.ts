/** With another such mark in its line, code begins and ends there. */
const FENCE = /^ {0,3}(`{3,}(?!.*`)|~{3,})/
const fenceOf = (line: string) => FENCE.exec(line)?.[1] ?? ''

/** The first line of the block of code in which the text ends; empty when it ends outside. */
function findOpenCode(text: string): string {
  let opening = ''
  for (const line of text.split('\n')) {
    const fence = fenceOf(line)
    if (!fence) continue
    if (!opening) opening = line.trim()
    else if (line.trim() === fence && fence.startsWith(fenceOf(opening))) opening = ''
  }
  return opening
}

/**
 * Makes a message of the next piece of a text that is sent while it is written. Code that goes on behind it is closed in
 * it, and opened again in the next: `openCode` is what this gave with the piece before. Empty when nothing is left to say.
 */
export function continueCode(piece: string, openCode: string): { text: string; openCode: string } {
  if (piece.trim() === '') return { text: '', openCode }
  const [first = '', ...others] = piece.replace(/^\n+/, '').split('\n')
  if (openCode && first.trim() === fenceOf(openCode)) return continueCode(others.join('\n'), '')
  const text = openCode ? [openCode, first, ...others].join('\n').trimEnd() : piece.trim()
  const next = findOpenCode(text)
  return { text: next ? `${text}\n${fenceOf(next)}` : text, openCode: next }
}
