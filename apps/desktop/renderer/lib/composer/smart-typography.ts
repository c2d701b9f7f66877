/** Longer sequences stand before the shorter ones that they end with. */
const REPLACEMENTS = [
  ['<=>', '⇔'],
  ['<->', '↔'],
  ['...', '…'],
  ['->', '→'],
  ['<-', '←'],
  ['=>', '⇒'],
  ['--', '–'],
  ['!=', '≠'],
] as const

export interface SmartTypographyResult {
  text: string
  cursor: number
  replaced: boolean
}

/** Turns a sequence like `->` into its sign once a space was typed after it, but never inside code. */
export function applySmartTypography(text: string, cursor: number): SmartTypographyResult {
  const unchanged = { text, cursor, replaced: false }
  if (cursor === 0 || text[cursor - 1] !== ' ' || isInsideCode(text.slice(0, cursor))) return unchanged
  const head = text.slice(0, cursor - 1)
  const found = REPLACEMENTS.find(([pattern]) => head.endsWith(pattern))
  if (!found) return unchanged
  const [pattern, sign] = found
  const before = `${head.slice(0, -pattern.length)}${sign} `
  return { text: before + text.slice(cursor), cursor: before.length, replaced: true }
}

function isInsideCode(before: string): boolean {
  const outsideFences = before.split('```')
  return outsideFences.length % 2 === 0 || outsideFences.join('').split('`').length % 2 === 0
}
