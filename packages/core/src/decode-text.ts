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

/** What a web page says of itself in its head. */
function findMetaCharset(bytes: Uint8Array): string | undefined {
  const head = new TextDecoder('latin1').decode(bytes.subarray(0, 2048))
  return /<meta[^>]*\bcharset\s*=\s*["']?([\w-]+)/i.exec(head)?.[1]
}

/** The bytes from 0x80 to 0x9f. Node reads them as control characters, the euro sign among them. */
const WINDOWS_SIGNS = '€\x81‚ƒ„…†‡ˆ‰Š‹Œ\x8dŽ\x8f\x90‘’“”•–—˜™š›œ\x9džŸ'

/**
 * The text of a file or page in whatever encoding it has: as its sender says, else in UTF-8, else as the page says of
 * itself or as older programs write. A text in UTF-8 may well speak of a page in another encoding. What fits none of them
 * is read as UTF-8 with gaps.
 */
export function decodeText(
  bytes: Uint8Array,
  { charset, isCut = false, isLine = false }: TextSource = {},
): string {
  const detect = isLine ? () => undefined : detectCharset
  for (const find of [findMark, () => charset, () => 'utf-8', findMetaCharset, detect, guessOldCharset]) {
    const encoding = find(bytes)
    if (!encoding) continue
    try {
      const decoder = new TextDecoder(encoding, { fatal: true })
      const text = decoder.decode(bytes, { stream: isCut })
      if (decoder.encoding !== 'windows-1252') return text
      return text.replace(/[\x80-\x9f]/g, (sign) => WINDOWS_SIGNS[sign.charCodeAt(0) - 0x80]!)
    } catch {
      // Unknown here, or not what it is.
    }
  }
  return new TextDecoder().decode(bytes, { stream: isCut })
}
