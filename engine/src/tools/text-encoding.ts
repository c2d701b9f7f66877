import { hasFewGaps } from '@lumet/core/damaged-text'
import { decodeText, hasUtf8Mark } from '@lumet/core/decode-text'
import iconv from 'iconv-lite'
import { isUtf8 } from 'node:buffer'
import { findGaps, splitAtGaps } from './text-gaps'

const OLDER_ENCODINGS = [
  ...['gb18030', 'windows-1252', 'windows-1250', 'windows-1251', 'koi8-r'],
  ...['windows-1253', 'windows-1254', 'windows-1255', 'windows-1256'],
  ...['shift_jis', 'euc-jp', 'euc-kr', 'big5'],
]
const ENCODINGS = ['utf-8', 'utf-16le', 'utf-16be', ...OLDER_ENCODINGS]
/** A file that is read as Chinese, but gets these, is probably in an encoding that nobody here knows. */
const FOREIGN_LETTERS = /(?![×÷])[\u00c0-\u052f\u3041-\u30ff\uac00-\ud7a3]/
export const BYTE_ORDER_MARK = '\uFEFF'
const NOTHING = Buffer.alloc(0)

/** Japanese mails look like plain text. */
const isPlain = (file: Buffer) => isUtf8(file) && !file.includes('\x1b$')

/** In which older files may write letters of the text, each in other bytes. */
export function findOlderEncodings(text: string): string[] {
  const letters = text.replace(/\p{ASCII}/gu, '')
  const found = new Map<string, string>()
  for (const encoding of letters ? OLDER_ENCODINGS : []) {
    const written = iconv.encode(letters, encoding).toString('latin1')
    if (/[^?]/.test(written) && !found.has(written)) found.set(written, encoding)
  }
  return [...found.values()]
}

/** Reads the file as `decodeText` does, and says how to write a text like it. */
function openLike(file: Buffer) {
  const isMarked = hasUtf8Mark(file)
  const old = (isMarked ? BYTE_ORDER_MARK : '') + decodeText(file)
  if (!isMarked && !hasFewGaps(old)) return undefined
  for (const encoding of ENCODINGS) {
    const mark = encoding.startsWith('utf-16') ? iconv.encode(BYTE_ORDER_MARK, encoding) : NOTHING
    const content = file.subarray(mark.length)
    const encode = (part: string) => iconv.encode(part, encoding)
    const gaps = file.subarray(0, mark.length).equals(mark) && findGaps(content, old, encode)
    if (gaps) return { old, encoding, mark, gaps, encode }
  }
  return undefined
}

/** Nothing where the encoding would lose a part of the text, or nobody can tell where the gaps of the file belong. */
function encodeWith(
  { old, encoding, mark, gaps, encode }: NonNullable<ReturnType<typeof openLike>>,
  text: string,
  keptGaps?: number[],
): Buffer | undefined {
  if (encoding === 'gb18030' && FOREIGN_LETTERS.test(text) && !FOREIGN_LETTERS.test(old)) return undefined
  // Whoever writes the whole text anew may have moved its lines.
  const order = keptGaps ?? (old === text || gaps.length === 1 ? [...gaps.keys()] : [])
  const parts = splitAtGaps(text)
  const between = parts.slice(1).map((_, index) => gaps[order[index] ?? -1])
  const encoded = parts.map(encode)
  const isKept = parts.every(
    (part, index) => iconv.decode(encoded[index]!, encoding, { stripBOM: false }) === part,
  )
  if (!isKept || between.includes(undefined)) return undefined
  return Buffer.concat([mark, ...encoded.flatMap((part, index) => [part, between[index] ?? NOTHING])])
}

/**
 * The text as the file has it that it replaces: the programs that wrote that one may not read another encoding. Where the
 * text has gaps, the file keeps its bytes: those of the given numbers.
 */
export function encodeLike(path: string, before: Buffer, text: string, keptGaps?: number[]): string | Buffer {
  if (isPlain(before)) return text
  const like = openLike(before)
  const encoded = like && encodeWith(like, text, keptGaps)
  if (encoded) return encoded
  throw new Error(
    `${path} is not encoded in UTF-8, and would be damaged. Change it with a program that knows its encoding.`,
  )
}
