import { detectCharset, guessOldCharset } from './detect-charset'

export interface TextSource {
  /** As the sender of the bytes names it. */
  charset?: string
  /** The bytes go on, so that the last character may be cut in two; it is left out then. */
  isCut?: boolean
  /** Too little to look closely at, and one of many. */
  isLine?: boolean
}

export const findCharset = (contentType: string | null): string | undefined =>
  /charset=["']?([\w-]+)/i.exec(contentType ?? '')?.[1]

function findMark(bytes: Uint8Array): string | undefined {
  const [first, second] = bytes
  if (first === 0xff && second === 0xfe) return 'utf-16le'
  return first === 0xfe && second === 0xff ? 'utf-16be' : undefined
}

export const hasUtf8Mark = ([first, second, third]: Uint8Array): boolean =>
  first === 0xef && second === 0xbb && third === 0xbf

/** Japanese mails are written in plain bytes, which UTF-8 would take for letters. */
function findMailCharset(bytes: Uint8Array): string | undefined {
  const [, shift, set] = bytes.subarray(bytes.indexOf(0x1b))
  return shift === 0x24 && (set === 0x40 || set === 0x42) ? 'iso-2022-jp' : undefined
}

/** What a web page says of itself in its head. */
function findMetaCharset(bytes: Uint8Array): string | undefined {
  const head = new TextDecoder('latin1').decode(bytes.subarray(0, 2048))
  return /<meta[^>]*\bcharset\s*=\s*["']?([\w-]+)/i.exec(head)?.[1]
}

/** The bytes from 0x80 to 0x9f. Node reads them as control characters, the euro sign among them. */
const WINDOWS_SIGNS = '€\x81‚ƒ„…†‡ˆ‰Š‹Œ\x8dŽ\x8f\x90‘’“”•–—˜™š›œ\x9džŸ'

const isLetter = (code: number) => (code | 0x20) >= 0x61 && (code | 0x20) <= 0x7a

/** In which count each sign was met last. A new list for each would take longer than a line. */
const lastMet = new Uint32Array(0x10000)
let count = 0

/** The signs of a text beyond the plain ones: those that bytes of other encodings hardly ever make in UTF-8 are sure. */
function countSigns(text: string) {
  const found = { gaps: 0, signs: 0, different: 0, sure: 0 }
  count++
  for (let place = 0; place < text.length; place++) {
    const code = text.charCodeAt(place)
    if (code < 0x80) continue
    if (code === 0xfffd) {
      found.gaps++
      continue
    }
    found.signs++
    if (lastMet[code] !== count) found.different++
    lastMet[code] = count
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

function tryCharset(bytes: Uint8Array, encoding: string, options: { isCut: boolean; fatal: boolean }) {
  try {
    const decoder = new TextDecoder(encoding, options)
    const text = decoder.decode(bytes, { stream: options.isCut })
    if (decoder.encoding !== 'windows-1252') return text
    return text.replace(/[\x80-\x9f]/g, (sign) => WINDOWS_SIGNS[sign.charCodeAt(0) - 0x80]!)
  } catch {
    // Unknown here, or not what it is.
    return undefined
  }
}

/**
 * The text of a file or page in whatever encoding it has: as its sender says, else in UTF-8, else as the page says of
 * itself or as older programs write. A text in UTF-8 may well speak of a page in another encoding. What fits none of them
 * is read as UTF-8 with gaps.
 */
export function decodeText(
  bytes: Uint8Array,
  { charset, isCut = false, isLine = false }: TextSource = {},
): string {
  const read = (charsets: (string | undefined)[], mostGaps = 0) => {
    for (const encoding of charsets) {
      const text = encoding ? tryCharset(bytes, encoding, { isCut, fatal: mostGaps === 0 }) : undefined
      if (text !== undefined && (mostGaps === 0 || countSigns(text).gaps <= mostGaps)) return text
    }
    return undefined
  }
  const text = read([findMark(bytes), charset, findMailCharset(bytes), 'utf-8'])
  if (text !== undefined) return text
  const named = findMetaCharset(bytes)
  const ofPage = read([named])
  if (ofPage !== undefined) return ofPage
  const withGaps = new TextDecoder().decode(bytes, { stream: isCut })
  if (hasUtf8Mark(bytes) || hasFewGaps(withGaps)) return withGaps
  // Those of other encodings may be damaged as well.
  const fewer = countSigns(withGaps).gaps / 4
  const guesses = [isLine ? undefined : detectCharset(bytes), guessOldCharset(bytes)]
  return read([charset, named], fewer) ?? read(guesses) ?? read(guesses, fewer) ?? withGaps
}
