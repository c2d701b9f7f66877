/** What stands in a text for bytes of its file that are none. */
const GAPS = /\uFFFD+/

export const splitAtGaps = (text: string): string[] => text.split(GAPS)
const countGaps = (text: string) => splitAtGaps(text).length - 1

/** The bytes that stand where the text has gaps, if the rest of the file is that text in this encoding. */
export function findGaps(file: Buffer, text: string, encode: (part: string) => Buffer): Buffer[] | undefined {
  const [first, ...others] = splitAtGaps(text).map(encode)
  if (!file.subarray(0, first!.length).equals(first!)) return undefined
  const gaps: Buffer[] = []
  let end = first!.length
  for (const part of others) {
    const start = part.length ? file.indexOf(part, end + 1) : file.length
    if (start <= end) return undefined
    gaps.push(file.subarray(end, start))
    end = start + part.length
  }
  return end === file.length ? gaps : undefined
}

/** The numbers of the gaps that remain when the text between the pieces is replaced. Nothing where that isn't clear. */
export function followGaps(pieces: string[], old: string, replacement: string): number[] | undefined {
  const all = countGaps(pieces.join(old))
  const [replaced, kept] = [countGaps(old), countGaps(replacement)]
  const remaining: number[] = []
  let next = 0
  for (const [index, piece] of pieces.entries()) {
    const isLast = index === pieces.length - 1
    const count = countGaps(piece) + (isLast ? 0 : kept)
    for (let at = 0; at < count; at++) remaining.push(next + at)
    next += countGaps(piece) + (isLast ? 0 : replaced)
  }
  // One may also be parted, or be new.
  return next === all && (kept === 0 || kept === replaced) ? remaining : undefined
}
