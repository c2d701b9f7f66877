import { analyse } from 'chardet'

/** Those whose texts would else be read as Chinese, with what the detector must be sure of. */
const LEAST_CONFIDENCE = new Map([
  ['Shift_JIS', 90],
  ['EUC-JP', 90],
  ['EUC-KR', 90],
  ['Big5', 90],
  ['windows-1251', 0],
  ['KOI8-R', 0],
])

/** Of fewer, it takes some Chinese files for Korean ones. */
const LEAST_PAIRS = 20
const SAMPLE_BYTES = 64 * 1024

/** The encoding of an older Japanese, Korean, Cyrillic or traditional Chinese text that is long enough to tell. */
export function detectCharset(bytes: Uint8Array): string | undefined {
  const sample = bytes.subarray(0, SAMPLE_BYTES)
  if (!hasManyPairs(sample)) return undefined
  const [best] = analyse(sample)
  return best && best.confidence >= (LEAST_CONFIDENCE.get(best.name) ?? Infinity) ? best.name : undefined
}

/** Different ones: a column may hold the same word a thousand times. */
function hasManyPairs(bytes: Uint8Array): boolean {
  const pairs = new Set<number>()
  for (let place = 0; place < bytes.length && pairs.size < LEAST_PAIRS; place++) {
    if (bytes[place]! < 0x80) continue
    pairs.add(bytes[place]! * 256 + (bytes[++place] ?? 0))
  }
  return pairs.size >= LEAST_PAIRS
}
