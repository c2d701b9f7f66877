import { decodeText } from '@lumet/core/decode-text'
import iconv from 'iconv-lite'
import { isUtf8 } from 'node:buffer'

const OLD_ENCODINGS = [
  ...['utf-16le', 'utf-16be', 'gb18030', 'windows-1252'],
  ...['shift_jis', 'euc-jp', 'euc-kr', 'big5', 'windows-1250', 'windows-1251', 'koi8-r'],
  ...['windows-1253', 'windows-1254', 'windows-1255', 'windows-1256'],
]
/** A file that is read as Chinese, but gets these, is probably in an encoding that nobody here knows. */
const FOREIGN_LETTERS = /(?![×÷])[\u00c0-\u052f\u3041-\u30ff\uac00-\ud7a3]/

const encode = (text: string, encoding: string) =>
  iconv.encode(text, encoding, { addBOM: encoding.startsWith('utf-16') })

/** The text as the file has it that it replaces: the programs that wrote that one may not read another encoding. */
export function encodeLike(path: string, before: Uint8Array, text: string): string | Uint8Array {
  if (isUtf8(before)) return text
  const old = decodeText(before)
  const encoding = OLD_ENCODINGS.find((encoding) => encode(old, encoding).equals(before))
  const bytes = encoding && encode(text, encoding)
  const isKept = bytes && iconv.decode(bytes, encoding) === text
  if (isKept && !(encoding === 'gb18030' && FOREIGN_LETTERS.test(text) && !FOREIGN_LETTERS.test(old)))
    return bytes
  throw new Error(
    `${path} is not encoded in UTF-8, and would be damaged. Change it with a program that knows its encoding.`,
  )
}
