import { detectCharset } from './detect-charset'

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

const isLetter = (byte = 0) => (byte | 0x20) >= 0x61 && (byte | 0x20) <= 0x7a

/**
 * How programs write that know no UTF-8. Chinese characters are pairs of high bytes there; Western letters, as in a table
 * that Excel saved, mostly stand alone between plain ones, or in two within a word such as "Größe".
 */
function guessOldCharset(bytes: Uint8Array): string {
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

/** Longer lines are read piece by piece. */
const MAX_OPEN_LINE = 64 * 1024

/** Reads what a program prints line by line, since it may repeat files of several encodings. */
export function createOutputDecoder(): { read: (bytes: Uint8Array) => string; end: () => string } {
  let open: Uint8Array = new Uint8Array()
  return {
    read(bytes) {
      const all = new Uint8Array(open.length + bytes.length)
      all.set(open)
      all.set(bytes, open.length)
      const lastLine = all.lastIndexOf(10) + 1
      const rest = all.subarray(lastLine)
      const isReadable = rest.length > MAX_OPEN_LINE || rest.every((byte) => byte < 0x80)
      const end = isReadable ? all.length : lastLine
      open = all.subarray(end)
      return decodeLines(all.subarray(0, end))
    },
    end: () => decodeLines(open),
  }
}

/** Programs such as `cut` count bytes, and leave a part of a character at either end of a line. */
function isCutAtEnds(line: string): boolean {
  const [, whole = ''] = /^\uFFFD{0,3}([^\uFFFD]*)\uFFFD?$/.exec(line.trimEnd()) ?? []
  return /[\u0800-\uFFFC]/.test(whole)
}

const decodeLossy = (bytes: Uint8Array) => new TextDecoder('utf-8', { ignoreBOM: true }).decode(bytes)

/** Searches write a file's name, in UTF-8, before a line of that file. */
function decodeNamedLine(bytes: Uint8Array): string {
  const end = bytes.findIndex((byte) => byte === 0 || byte === 0x3a) + 1
  const name = decodeLossy(bytes.subarray(0, end))
  return /^[^\uFFFD]*[\u0800-\uFFFC][^\uFFFD]*$/.test(name)
    ? name + decodeText(bytes.subarray(end), { isLine: true })
    : decodeText(bytes, { isLine: true })
}

function decodeLines(bytes: Uint8Array): string {
  const whole = decodeLossy(bytes)
  if (!whole.includes('\uFFFD')) return whole
  let text = ''
  for (let start = 0; start < bytes.length;) {
    const end = bytes.indexOf(10, start) + 1 || bytes.length
    const bytesOfLine = bytes.subarray(start, end)
    const line = decodeLossy(bytesOfLine)
    text += !line.includes('\uFFFD') || isCutAtEnds(line) ? line : decodeNamedLine(bytesOfLine)
    start = end
  }
  return text
}
