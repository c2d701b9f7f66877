export interface CodeToken {
  text: string
  color?: string
  italic?: boolean
  bold?: boolean
}

/** A run of whole lines, each with its line break. Its identity lasts as long as its text and colours. */
export interface CodeChunk {
  text: string
  lines: CodeToken[][]
}

export const CHUNK_LINES = 100

export function splitChunks(code: string): string[] {
  const chunks: string[] = []
  let start = 0
  let lines = 0
  for (let end = code.indexOf('\n'); end >= 0; end = code.indexOf('\n', end + 1)) {
    lines++
    if (lines % CHUNK_LINES === 0) {
      chunks.push(code.slice(start, end + 1))
      start = end + 1
    }
  }
  if (start < code.length || chunks.length === 0) chunks.push(code.slice(start))
  return chunks
}

/** The text with the colours that an earlier one had there, so that a growing text doesn't flicker. */
export function keepColors(text: string, earlier: CodeChunk | undefined): CodeChunk {
  if (earlier?.text === text) return earlier
  const lines = text.match(/[^\n]*\n|[^\n]+$/g) ?? ['']
  if (!earlier) return { text, lines: lines.map((line) => [{ text: line }]) }
  return {
    text,
    lines: lines.map((line, index) => {
      const tokens = earlier.lines[index] ?? []
      const known = tokens.map((token) => token.text).join('')
      if (line === known) return tokens
      return known && line.startsWith(known)
        ? [...tokens, { text: line.slice(known.length) }]
        : [{ text: line }]
    }),
  }
}
