/** What a reader doesn't see but a model does: a text could hide orders in it, or turn a line around. */
export const PROMPT_UNSAFE_INVISIBLES = /[\u0080-\u009F\p{Cf}\u2028\u2029\p{Variation_Selector}]/gu

const CONTROLS = /[\u0000-\u001F\u007F]/g

const LEADING_TAG = /^([ \t]*)\[([^\]\r\n]{1,64})\](:?)/gmu

/** Counts characters, so that none is cut in half. */
export function truncateCodePoints(text: string, limit: number): string {
  return text.length <= limit ? text : [...text.slice(0, limit * 2)].slice(0, limit).join('')
}

export function sanitizeSenderName(name: string): string {
  const plain = withoutInvisibles(name).replace(CONTROLS, ' ').replace(/[[\]]/g, ' ')
  return truncateCodePoints(plain, 64).trim() || 'unknown'
}

/** For text that stands between double quotes. */
export function sanitizeQuotedText(text: string, limit: number): string {
  const plain = withoutInvisibles(text)
    .replace(CONTROLS, ' ')
    .replace(/["[\]]/g, ' ')
  const isLonger = truncateCodePoints(plain, limit).length < plain.length
  return isLonger ? `${truncateCodePoints(plain, limit - 1)}…` : plain
}

/** One line that can't pass for a line of another sender, who is named in brackets at its start. */
export function sanitizePromptText(text: string): string {
  return withoutInvisibles(text).replace(LEADING_TAG, '$1$2$3').replace(CONTROLS, ' ')
}

/** The same for what people write, line by line: without its lines, a table or a query would say something else. */
export function sanitizeMessage(text: string): string {
  return text.replace(/[^\n\t]+/g, (piece) => sanitizePromptText(piece))
}

export function sanitizePromptPath(path: string): string {
  return truncateCodePoints(withoutInvisibles(path).replace(CONTROLS, ' '), 1024)
}

/** One line for the log. */
export function sanitizeLogText(text: string, limit: number): string {
  return withoutInvisibles(truncateCodePoints(text, limit).replaceAll('\n', '\\n')).replace(CONTROLS, ' ')
}

function withoutInvisibles(text: string): string {
  return text.replace(PROMPT_UNSAFE_INVISIBLES, ' ')
}
