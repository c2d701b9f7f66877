import { readCompoundParts } from './compound-file'

const SHEET = 0x85

/** A piece of a workbook of Excel 95 to 2003: a font, a row of numbers, a text. */
interface OldRecord {
  kind: number
  record: Buffer
  /** The number of the sheet on which it stands. What holds for all sheets stands before the first. */
  sheet: number
}

export function* readOldRecords(bytes: Buffer): Generator<OldRecord> {
  const parts = readCompoundParts(bytes)
  const stream = parts.get('Workbook') ?? parts.get('Book') ?? Buffer.alloc(0)
  const starts: number[] = []
  let sheet = -1
  for (let at = 0; at + 4 <= stream.length;) {
    const end = at + 4 + stream.readUInt16LE(at + 2)
    const [kind, record] = [stream.readUInt16LE(at), stream.subarray(at + 4, end)]
    if (kind === SHEET) starts.push(record.readUInt32LE(0))
    while (starts[sheet + 1]! <= at) sheet++
    yield { kind, record, sheet }
    at = end
  }
}
