/** Where the file says which of its pages hold the looks of letters, and of paragraphs. */
const PAGES = { letters: 0xfa, paragraphs: 0x102 }
const PAGE_SIZE = 512
/** Of a page's number; above it stand other things. */
const NUMBER_BITS = 0x3fffff
/** In place of looks that are too long for their page, such as the widths of many columns. */
const ELSEWHERE = [0x6645, 0x6646]
const TABLE_COLUMNS = 0xd608
/** How many bytes follow the number of a look, by the highest bits of that. Of 6, the first byte says it. */
const SIZES = [1, 1, 2, 4, 2, 2, 0, 3]

/** By their numbers in the format. */
export type Looks = Map<number, Buffer>

export interface OldWordFile {
  text: Buffer
  tables: Buffer
  data: Buffer
}

interface LookRun {
  /** Places in the file, as is the end. */
  start: number
  end: number
  looks: Looks
}

/** What a Word document before 2007 says of its letters, or of its paragraphs, run by run. */
export function* readLookRuns(file: OldWordFile, kind: keyof typeof PAGES): Generator<LookRun> {
  const { text, tables, data } = file
  const list = text.readUInt32LE(PAGES[kind])
  const pageCount = Math.floor((text.readUInt32LE(PAGES[kind] + 4) - 4) / 8)
  for (let i = 0; i < pageCount; i++) {
    const place = (tables.readUInt32LE(list + (pageCount + 1 + i) * 4) & NUMBER_BITS) * PAGE_SIZE
    const page = text.subarray(place, place + PAGE_SIZE)
    const count = page[PAGE_SIZE - 1] ?? 0
    for (let j = 0; j < count; j++) {
      const [start, end] = [page.readUInt32LE(j * 4), page.readUInt32LE(j * 4 + 4)]
      const at = page[(count + 1) * 4 + j * (kind === 'letters' ? 1 : 13)]! * 2
      const looks = readLooks(kind === 'letters' ? lettersAt(page, at) : paragraphAt(page, at))
      const elsewhere = ELSEWHERE.map((look) => looks.get(look)?.readUInt32LE(0)).find(Number.isInteger)
      yield { start, end, looks: elsewhere === undefined ? looks : readLooks(longAt(data, elsewhere)) }
    }
  }
}

const NONE = Buffer.alloc(0)
const lettersAt = (page: Buffer, at: number) => (at ? page.subarray(at + 1, at + 1 + page[at]!) : NONE)
const longAt = (data: Buffer, at: number) =>
  at + 2 <= data.length ? data.subarray(at + 2, at + 2 + data.readUInt16LE(at)) : NONE

/** They begin with the number of the paragraph's style. */
function paragraphAt(page: Buffer, at: number): Buffer {
  if (!at) return NONE
  const size = page[at]!
  return size ? page.subarray(at + 3, at + size * 2) : page.subarray(at + 4, at + 2 + page[at + 1]! * 2)
}

function readLooks(bytes: Buffer): Looks {
  const looks: Looks = new Map()
  for (let at = 0; at + 2 < bytes.length;) {
    const look = bytes.readUInt16LE(at)
    at += 2
    const said = look === TABLE_COLUMNS ? bytes.readUInt16LE(at) : bytes[at]!
    const end = at + (SIZES[look >> 13] || said + 1)
    looks.set(look, bytes.subarray(at, end))
    at = end
  }
  return looks
}
