import { decodeText } from './decode-text'
import { countPairs, detectCharset, guessOldCharset } from './detect-charset'

/** Longer lines are read piece by piece. */
const MAX_OPEN_LINE = 64 * 1024

/** To look closely at more would take as long as to read it. */
const MOST_SAMPLED = 64 * 1024

/** Reads what a program prints line by line, since it may repeat files of several encodings. */
export function createOutputDecoder(): { read: (bytes: Uint8Array) => string; end: () => string } {
  let open: Uint8Array = new Uint8Array()
  const findCharset = createCharsetFinder()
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

/** Searches write a file's name, in UTF-8, before a line of that file. */
function decodeNamedLine(bytes: Uint8Array, charset?: string): string {
  const end = bytes.findIndex((byte) => byte === 0 || byte === 0x3a) + 1
  const name = decodeLossy(bytes.subarray(0, end))
  return /^[^\uFFFD]*[\u0800-\uFFFC][^\uFFFD]*$/.test(name)
    ? name + decodeText(bytes.subarray(end), { charset, isLine: true })
    : decodeText(bytes, { charset, isLine: true })
}

/** A line says too little of its encoding, but those around it mostly have the same. */
function createCharsetFinder(): (lines: Uint8Array[]) => (line: Uint8Array) => string | undefined {
  const sample: Uint8Array[] = []
  let size = 0
  let nextLook = 0
  let isWestern = false
  let western: string | undefined
  let far: string | undefined
  const isFar = (line: Uint8Array) => {
    const { pairs, alone } = countPairs(line)
    return isWestern ? pairs > alone + 1 : pairs >= alone
  }
  const look = () => {
    nextLook = size * 2
    const all = joinBytes(sample)
    isWestern = guessOldCharset(all) !== 'gb18030'
    far = detectCharset(all)
    const ofLetters = sample.filter((line) => !isFar(line))
    western = ofLetters.length > 0 ? guessOldCharset(joinBytes(ofLetters)) : undefined
  }
  return (lines) => {
    for (const line of size < MOST_SAMPLED ? lines : []) {
      // A part would keep all that came with it.
      sample.push(line.slice())
      size += line.length
    }
    if (size >= nextLook) look()
    // A search may have found lines of both kinds.
    return (line) => (isFar(line) ? far : western)
  }
}

function decodeLines(bytes: Uint8Array, findCharset: ReturnType<typeof createCharsetFinder>): string {
  const whole = decodeLossy(bytes)
  if (!whole.includes('\uFFFD')) return whole
  const lines: { bytes: Uint8Array; text?: string }[] = []
  for (let start = 0; start < bytes.length;) {
    const end = bytes.indexOf(10, start) + 1 || bytes.length
    const line = decodeLossy(bytes.subarray(start, end))
    const isRead = !line.includes('\uFFFD') || isCutAtEnds(line)
    lines.push({ bytes: bytes.subarray(start, end), ...(isRead && { text: line }) })
    start = end
  }
  const charsetOf = findCharset(lines.flatMap(({ bytes, text }) => (text === undefined ? [bytes] : [])))
  return lines.map(({ bytes, text }) => text ?? decodeNamedLine(bytes, charsetOf(bytes))).join('')
}

function joinBytes(parts: Uint8Array[]): Uint8Array {
  const all = new Uint8Array(parts.reduce((length, part) => length + part.length, 0))
  let end = 0
  for (const part of parts) {
    all.set(part, end)
    end += part.length
  }
  return all
}
