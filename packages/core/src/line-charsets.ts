import { countPairs, detectCharset, guessOldCharset } from './detect-charset'
import { joinBytes } from './join-bytes'

/** To look closely at more would take as long as to read it. */
const MOST_SAMPLED = 64 * 1024

/** A line says too little of its encoding, but those around it mostly have the same. */
export function createCharsetFinder(): (lines: Uint8Array[]) => (line: Uint8Array) => string | undefined {
  const sample: Uint8Array[] = []
  let size = 0
  let nextLook = 0
  let isWestern = false
  let western: string | undefined
  let farEastern: string | undefined
  const isFarEastern = (line: Uint8Array) => {
    const { pairs, alone } = countPairs(line)
    return isWestern ? pairs > alone + 1 : pairs >= alone
  }
  const look = () => {
    nextLook = size * 2
    const all = joinBytes(sample)
    isWestern = guessOldCharset(all) !== 'gb18030'
    farEastern = detectCharset(all)
    const ofLetters = sample.filter((line) => !isFarEastern(line))
    western = ofLetters.length > 0 ? guessOldCharset(joinBytes(ofLetters)) : undefined
  }
  return (lines) => {
    for (const line of size < MOST_SAMPLED ? lines : []) {
      // A part would keep all that came with it.
      sample.push(line.slice())
      size += line.length
    }
    if (size >= nextLook) look()
    // A search may have found lines of both kinds.
    return (line) => (isFarEastern(line) ? farEastern : western)
  }
}
