import { analyse } from 'chardet'

/** Those whose texts would else be read as Chinese, with what the detector must be sure of. */
const LEAST_CONFIDENCE = new Map([
  ['EUC-JP', 90],
  ['EUC-KR', 90],
  ['Big5', 90],
  ['windows-1251', 0],
  ['KOI8-R', 0],
  ['windows-1256', 70],
])

/** What it says of texts in small letters that aren't Latin, and which Windows encoding that is. */
const LETTERS = new Map([
  ['ISO-8859-7', 'windows-1253'],
  ['windows-1253', 'windows-1253'],
  ['ISO-8859-8', 'windows-1255'],
  ['windows-1255', 'windows-1255'],
])

/** Of fewer, it takes some Chinese files for Korean ones. */
const LEAST_PAIRS = 20
const SAMPLE_BYTES = 64 * 1024

/** The encoding of an older text that is neither Western nor simplified Chinese, and long enough to tell. */
export function detectCharset(bytes: Uint8Array): string | undefined {
  const sample = bytes.subarray(0, SAMPLE_BYTES)
  if (isShiftJis(sample)) return 'shift_jis'
  const isInLetters = hasWordsOfLetters(sample)
  if (!isInLetters && !hasManyPairs(sample)) return findFarCharset(sample)
  const [best] = analyse(sample)
  const letters = LETTERS.get(best?.name ?? '')
  if (isInLetters && letters) return letters
  if (best && best.confidence >= (LEAST_CONFIDENCE.get(best.name) ?? Infinity)) return best.name
  return isTraditionalChinese(sample) ? 'big5' : undefined
}

/** Not by a decoder: some read the bytes from 0x80 to 0x9f as signs of Windows, others as control characters. */
const toPlainSigns = (bytes: Uint8Array) => Array.from(bytes, (byte) => String.fromCharCode(byte)).join('')

/**
 * Most of its characters begin with bytes that other far ones hardly use. In Western texts these are signs such as that of
 * "it’s", which stand alone.
 */
function isShiftJis(bytes: Uint8Array): boolean {
  const groups = toPlainSigns(bytes).match(/(?:[\x81-\x9f\xe0-\xfc][\x40-\x7e\x80-\xfc])+/g) ?? []
  const pairs = groups.join('').match(/[^][^]/g) ?? []
  const early = pairs.filter((pair) => pair < '\xa0').length
  return pairs.length > 2 && pairs.length >= groups.length * 2 && early * 2 > pairs.length
}

const UNKNOWN_SIGNS = /[\uE000-\uF8FF]/g

/** As simplified Chinese it would hold signs that no font knows. */
function isTraditionalChinese(bytes: Uint8Array): boolean {
  const signs = new TextDecoder('gb18030').decode(bytes).match(UNKNOWN_SIGNS)
  return new Set(signs).size >= 4
}

/** Of a few words, as in the comments of a program, which nothing but simplified Chinese would else be taken for. */
function findFarCharset(bytes: Uint8Array): string | undefined {
  if (guessOldCharset(bytes) !== 'gb18030') return undefined
  const text = new TextDecoder('gb18030').decode(bytes)
  if (text.search(UNKNOWN_SIGNS) >= 0) return 'big5'
  // Both write kana with the same bytes, but not the other signs.
  const [kana, signs] = [/[\u3041-\u30FE]/g, /[^\0-\x7F]/g].map((kind) => text.match(kind)?.length ?? 0)
  return kana! * 4 > signs! ? 'euc-jp' : undefined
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

/** Whether the words are of any length, and of the last bytes: in Chinese ones, those come in pairs and are mixed. */
function hasWordsOfLetters(bytes: Uint8Array): boolean {
  let [words, odd, length, small, all] = [0, 0, 0, 0, 0]
  for (let place = 0; place <= bytes.length; place++) {
    const byte = bytes[place] ?? 0
    if (byte >= 0x80) {
      length++
      if (byte >= 0xdc) small++
    } else if (length > 0) {
      words++
      all += length
      odd += length % 2
      length = 0
    }
  }
  return odd > words * 0.25 && small > all * 0.7 && all > words * 2
}

export const isLetter = (byte = 0) => (byte | 0x20) >= 0x61 && (byte | 0x20) <= 0x7a

/**
 * How programs write that know no UTF-8. Chinese characters are pairs of high bytes there; Western letters, as in a table
 * that Excel saved, mostly stand alone between plain ones, or in two within a word such as "Größe".
 */
export function guessOldCharset(bytes: Uint8Array): string {
  const { pairs, alone } = countPairs(bytes)
  return alone > pairs ? guessLatinCharset(bytes) : 'gb18030'
}

export function countPairs(bytes: Uint8Array): { pairs: number; alone: number } {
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
  return { pairs, alone }
}

/** Read as Western, Polish has signs in its words and prices, others have letters that no Western language has together. */
function guessLatinCharset(bytes: Uint8Array): string {
  const text = toPlainSigns(bytes.subarray(0, SAMPLE_BYTES))
  const isPolish = /\d\sz³|[a-zó][³¿][a-zó][^]*[a-zó][³¿][a-zó]/.test(text)
  const isHungarian = /õ/.test(text) && /[öü]/.test(text) && !/[äãç]/.test(text)
  const isCzech = /ø/.test(text) && /[ìèù]/.test(text) && !/[æå]/.test(text)
  const isCroatian = /[\x8a\x8e\x9a\x9e]/.test(text) && /[ÈÆÐèæð]/.test(text) && !/[àâêëçäåø]/.test(text)
  if (isPolish || isHungarian || isCzech || isCroatian) return 'windows-1250'
  // Icelandic has more of the others, Turkish only in names such as "Café".
  const count = (letters: RegExp) => text.match(letters)?.length ?? 0
  const isTurkish = /[þð]/.test(text) && /[çöü]/.test(text) && count(/ý/g) > count(/[áéíóúæ]/g)
  return isTurkish ? 'windows-1254' : 'windows-1252'
}
