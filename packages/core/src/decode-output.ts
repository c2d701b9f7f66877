import { decodeText } from './decode-text'
import { joinBytes } from './join-bytes'
import { createCharsetFinder } from './line-charsets'

/** Longer lines are read piece by piece. */
const MAX_OPEN_LINE = 64 * 1024

/** Reads what a program prints line by line, since it may repeat files of several encodings. */
export function createOutputDecoder(): { read: (bytes: Uint8Array) => string; end: () => string } {
  let open: Uint8Array = new Uint8Array()
  const findCharset = createCharsetFinder()
  return {
    read(bytes) {
      const all = joinBytes([open, bytes])
      const lastLine = all.lastIndexOf(10) + 1
      const rest = all.subarray(lastLine)
      const isReadable = rest.length > MAX_OPEN_LINE || rest.every((byte) => byte < 0x80)
      const end = isReadable ? all.length : lastLine
      open = all.subarray(end)
      return decodeLines(all.subarray(0, end), findCharset)
    },
    end: () => decodeLines(open, findCharset),
  }
}

/** Programs such as `cut` count bytes, and leave a part of a character at either end of a line. */
function isCutAtEnds(line: string): boolean {
  const [, whole = ''] = /^\uFFFD{0,3}([^\uFFFD]*)\uFFFD?$/.exec(line.trimEnd()) ?? []
  return /[\u0800-\uFFFC]/.test(whole)
}

const decodeLossy = (bytes: Uint8Array) => new TextDecoder('utf-8', { ignoreBOM: true }).decode(bytes)

/** Searches write a file's name, in UTF-8, before a line of that file. On Windows it may begin with "C:". */
function findNameEnd(line: Uint8Array): number {
  const end = 1 + (line.includes(0) ? line.indexOf(0) : line.indexOf(0x3a, 2))
  const name = decodeLossy(line.subarray(0, end))
  return /^[^\uFFFD]*([\u0800-\uFFFC./][^\uFFFD]*:|\0)$/.test(name) ? end : 0
}

function decodeLines(bytes: Uint8Array, findCharset: ReturnType<typeof createCharsetFinder>): string {
  const whole = decodeLossy(bytes)
  if (!whole.includes('\uFFFD')) return whole
  const lines: { name: string; rest: Uint8Array; text?: string }[] = []
  for (let start = 0; start < bytes.length;) {
    const end = bytes.indexOf(10, start) + 1 || bytes.length
    const line = bytes.subarray(start, end)
    const text = decodeLossy(line)
    const isRead = !text.includes('\uFFFD') || isCutAtEnds(text)
    const nameEnd = isRead ? 0 : findNameEnd(line)
    const name = decodeLossy(line.subarray(0, nameEnd))
    lines.push({ name, rest: line.subarray(nameEnd), ...(isRead && { text }) })
    start = end
  }
  const charsetOf = findCharset(lines.flatMap(({ rest, text }) => (text === undefined ? [rest] : [])))
  return lines
    .map(
      ({ name, rest, text }) => text ?? name + decodeText(rest, { charset: charsetOf(rest), isLine: true }),
    )
    .join('')
}
