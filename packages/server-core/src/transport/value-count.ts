const QUOTE = 0x22
const BACKSLASH = 0x5c
const COMMA = 0x2c
const OPEN_LIST = 0x5b
const OPEN_RECORD = 0x7b

/**
 * Many times what a real message or session holds. Small values cost a reader far more than their bytes: 20 MB of
 * empty records would stop the server for seconds.
 */
const MAX_VALUES = 2_000_000

/** Looks at a JSON text without reading it. */
export function holdsTooManyValues(json: Buffer): boolean {
  if (json.length < MAX_VALUES) return false
  let count = 0
  for (let i = 0; i < json.length; i++) {
    const byte = json[i]
    if (byte === QUOTE) i = endOfText(json, i)
    else if (byte === COMMA || byte === OPEN_LIST || byte === OPEN_RECORD) count++
    if (count > MAX_VALUES) return true
  }
  return false
}

function endOfText(json: Buffer, start: number): number {
  for (let quote = start; ;) {
    quote = json.indexOf(QUOTE, quote + 1)
    if (quote === -1) return json.length
    let escapes = 0
    while (json[quote - 1 - escapes] === BACKSLASH) escapes++
    if (escapes % 2 === 0) return quote
  }
}
