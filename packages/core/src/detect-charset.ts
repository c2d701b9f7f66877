import { analyse } from 'chardet'

/** Those whose texts would else be read as Chinese or Western, with what the detector must be sure of. */
const LEAST_CONFIDENCE = new Map([
  ['Shift_JIS', 90],
  ['EUC-JP', 90],
  ['EUC-KR', 90],
  ['Big5', 90],
  ['windows-1251', 0],
  ['KOI8-R', 0],
  ['windows-1250', 30],
  ['ISO-8859-2', 30],
])

/** Of fewer, it takes some Chinese files for Korean ones. */
const LEAST_PAIRS = 20
/** Polish and Hungarian ones it takes for no others. */
const LEAST_PAIRS_CENTRAL_EUROPEAN = 8
const SAMPLE_BYTES = 64 * 1024

/** That of an older text in another script or with letters of Central Europe, if it is long enough to tell. */
export function detectCharset(bytes: Uint8Array): string | undefined {
  const sample = bytes.subarray(0, SAMPLE_BYTES)
  const pairs = countPairs(sample)
  if (pairs < LEAST_PAIRS_CENTRAL_EUROPEAN) return undefined
  const [best] = analyse(sample)
  if (!best || best.confidence < (LEAST_CONFIDENCE.get(best.name) ?? Infinity)) return undefined
  // Without the few signs in which they differ, a table that Excel saved passes for the other.
  if (best.name === 'windows-1250' || best.name === 'ISO-8859-2') return 'windows-1250'
  return pairs < LEAST_PAIRS ? undefined : best.name
}

/** Different ones, as far as it matters: a column may hold the same word a thousand times. */
function countPairs(bytes: Uint8Array): number {
  const pairs = new Set<number>()
  for (let place = 0; place < bytes.length && pairs.size < LEAST_PAIRS; place++) {
    if (bytes[place]! < 0x80) continue
    pairs.add(bytes[place]! * 256 + (bytes[++place] ?? 0))
  }
  return pairs.size
}

const isLetter = (byte = 0) => (byte | 0x20) >= 0x61 && (byte | 0x20) <= 0x7a

/**
 * How programs write that know no UTF-8. Chinese characters are pairs of high bytes there; Western letters, as in a table
 * that Excel saved, mostly stand alone between plain ones, or in two within a word such as "Größe".
 */
export function guessOldCharset(bytes: Uint8Array): string {
  let pairs = 0
  let alone = 0
  for (let place = 0; place < bytes.length; place++) {
    if (bytes[place]! < 0x80) continue
    const isPair = bytes[place + 1]! >= 0x80
    const isInWord = isLetter(bytes[place - 1]) && isLetter(bytes[place + 2])
    if (isPair && !isInWord) pairs++
    else alone++
    if (isPair) place++
  }
  return alone > pairs && !bytes.includes(0xff) ? 'windows-1252' : 'gb18030'
}
