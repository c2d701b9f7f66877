/** Makes text of whatever was stored or handed over as the text of a composer, a whole draft record for instance. */
export function coerceInputText(value: unknown): string {
  if (typeof value === 'string') return value
  if (typeof value === 'number' || typeof value === 'boolean' || typeof value === 'bigint') {
    return String(value)
  }
  if (value instanceof String) return value.valueOf()
  const text = (value as { text?: unknown } | null | undefined)?.text
  return typeof text === 'string' ? text : ''
}

/** What was dictated begins a word of its own. Chinese and Japanese put no space between words. */
export const spaceAfter = (text: string): string =>
  /[^\s\p{Ps}\p{Pi}\p{Script=Han}\p{Script=Hiragana}\p{Script=Katakana}\u3000-\u303f\uff00-\uffef]$/u.test(
    text,
  )
    ? ' '
    : ''
