/** The start of a text, of at most so many UTF-16 units, without half a character at its end. */
export function cutText(text: string, limit: number): string {
  return text.slice(0, wholeCharacters(text, limit))
}

/** The place itself, or the one before it when it lies inside a character. */
export function wholeCharacters(text: string, end: number): number {
  const isInside =
    end > 0 &&
    end < text.length &&
    /[\uD800-\uDBFF]/.test(text[end - 1]!) &&
    /[\uDC00-\uDFFF]/.test(text[end]!)
  return isInside ? end - 1 : end
}
