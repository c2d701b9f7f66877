import { countSigns, hasFewGaps } from './damaged-text'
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
  // What the first of them that fits makes of the bytes.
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
