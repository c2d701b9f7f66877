export interface TextSource {
  /** As the sender of the bytes names it. */
  charset?: string
  /** The bytes go on, so that the last character may be cut in two; it is left out then. */
  isCut?: boolean
}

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

/**
 * The text of a file or page in whatever encoding it has: as it is declared, else in UTF-8, else as older Chinese
 * programs write. What fits none of them is read as UTF-8 with gaps.
 */
export function decodeText(bytes: Uint8Array, { charset, isCut = false }: TextSource = {}): string {
  for (const encoding of [findMark(bytes), charset, findMetaCharset(bytes), 'utf-8', 'gb18030']) {
    if (!encoding) continue
    try {
      return new TextDecoder(encoding, { fatal: true }).decode(bytes, { stream: isCut })
    } catch {
      // Unknown here, or not what it is.
    }
  }
  return new TextDecoder().decode(bytes, { stream: isCut })
}
