import { isLetter } from './detect-charset'

/** In which count each sign was met last. A new list for each would take longer than a line. */
const lastMet = new Uint32Array(0x10000)
let countNumber = 0

/** The signs of a text beyond the plain ones: those that bytes of other encodings hardly ever make in UTF-8 are sure. */
export function countSigns(text: string) {
  const found = { gaps: 0, signs: 0, different: 0, sure: 0 }
  countNumber++
  for (let place = 0; place < text.length; place++) {
    const code = text.charCodeAt(place)
    if (code < 0x80) continue
    if (code === 0xfffd) {
      found.gaps++
      continue
    }
    found.signs++
    if (lastMet[code] !== countNumber) found.different++
    lastMet[code] = countNumber
    const isWestern = code >= 0xc0 && code < 0x180
    const isInWord = isLetter(text.charCodeAt(place - 1)) || isLetter(text.charCodeAt(place + 1))
    if (code >= 0x800 || (isWestern && isInWord)) found.sure++
  }
  return found
}

/**
 * Whether the text is right but for what was cut off, or for a line of another encoding. Of a text in others, only single
 * signs can be read by chance, though a column may hold one a thousand times.
 */
export function hasFewGaps(text: string): boolean {
  const { gaps, signs, different, sure } = countSigns(text)
  return (signs > 4 * gaps && different > gaps) || sure >= gaps
}
