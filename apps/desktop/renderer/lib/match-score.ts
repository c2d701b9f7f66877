import { asSearched } from '@lumet/core/plain-signs'

/** How well a text fits what is searched for: 3 at its start, 2 at the start of a word, 1 elsewhere, 0 not at all. */
export function getMatchScore(text: string, wanted: string): number {
  const [inText, inWanted] = [asSearched(text), asSearched(wanted)]
  if (inText.startsWith(inWanted)) return 3
  let found = inText.indexOf(inWanted)
  if (found < 0) return 0
  for (; found > 0; found = inText.indexOf(inWanted, found + 1)) {
    if (/[\s_-]/.test(inText[found - 1]!)) return 2
  }
  return 1
}
