import { CUT_NOTICE } from '../shorten-text'

// ripgrep shows the beginning of a long line: a paragraph, or a whole file of JSON. What was found may stand far behind.

const isCutLine = (line: string) => /\[\.\.\. (omitted end of long line|\d+ more match(es)?)\]$/.test(line)

const PLACE = /^[^\0]+\0\d+:/

/** Finds the same, with what stands around it. */
const withSurroundings = (pattern: string) => `.{0,200}(?:${pattern}).{0,300}`

/** Puts in place of each line that was cut the parts around what was found there. */
export async function showFoundParts(
  lines: string[],
  pattern: string,
  searchFiles: (files: string[], pattern: string) => Promise<string>,
): Promise<string[]> {
  const files = new Set(lines.filter(isCutLine).map((line) => line.split('\0')[0]!))
  if (files.size === 0) return lines
  const parts = new Map<string, string[]>()
  let place = ''
  for (const line of (await searchFiles([...files], withSurroundings(pattern))).split(/\r?\n/)) {
    place = PLACE.exec(line)?.[0] ?? place
    if (PLACE.test(line) || CUT_NOTICE.test(line))
      parts.set(place, [...(parts.get(place) ?? []), line.replace(PLACE, '')])
  }
  return lines.map((line) => {
    const ownPlace = PLACE.exec(line)?.[0] ?? ''
    const found = isCutLine(line) && parts.get(ownPlace)
    return found ? `${ownPlace}[...] ${found.join(' [...] ')} [...]` : line
  })
}
