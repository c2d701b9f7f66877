import { readOldRecords } from './old-workbook-records'
import { writeRun, type RunLook } from './write-run'

const [FONT, SHARED_TEXTS, CONTINUE, TEXT_CELL, PASSWORD] = [0x31, 0xfc, 0x3c, 0xfd, 0x2f]

interface OldCellText {
  /** Place in the workbook, as are row and column. */
  sheet: number
  row: number
  column: number
  text: string
}

/** The cells of a workbook of Excel 97 to 2003 in whose text figures would run together, as its reader gives them. */
export function readOldCellRuns(bytes: Buffer): OldCellText[] {
  try {
    return findCells(bytes)
  } catch {
    // Its reader gets along with records that are cut off.
    return []
  }
}

function findCells(bytes: Buffer): OldCellText[] {
  const looks: RunLook[] = []
  const texts: Buffer[] = []
  const cells: OldCellText[] = []
  let written: Map<number, string> | undefined
  let last = 0
  for (const { kind, record, sheet } of readOldRecords(bytes)) {
    if (kind === PASSWORD) return []
    if (kind === FONT)
      looks.push({ isRaised: record.readUInt16LE(8) === 1, isStruck: (record[2]! & 8) !== 0 })
    if (kind === SHARED_TEXTS || (kind === CONTINUE && last === SHARED_TEXTS)) texts.push(record)
    if (kind !== CONTINUE) last = kind
    if (kind !== TEXT_CELL) continue
    // All else stands before the first cell.
    written ??= writeTexts(texts, looks)
    if (written.size === 0) return []
    const text = written.get(record.readUInt32LE(6))
    if (text === undefined) continue
    cells.push({ sheet, row: record.readUInt16LE(0), column: record.readUInt16LE(2), text })
  }
  return cells
}

/** By their numbers, those alone that look different in parts. */
function writeTexts(records: Buffer[], looks: RunLook[]): Map<number, string> {
  const written = new Map<number, string>()
  if (!looks.some(({ isRaised, isStruck }) => isRaised || isStruck)) return written
  const all = Buffer.concat(records)
  const ends: number[] = [0]
  for (const { length } of records) ends.push(ends.at(-1)! + length)
  let record = 0
  let at = 8
  const read = (size: number) => all.readUIntLE((at += size) - size, size)
  const count = all.readUInt32LE(4)
  for (let number = 0; number < count && at < all.length; number++) {
    let left = read(2)
    const flags = read(1)
    const runCount = flags & 8 ? read(2) : 0
    const extraSize = flags & 4 ? read(4) : 0
    let width = flags & 1 ? 2 : 1
    let text = ''
    while (left > 0) {
      // A text that goes on in the next record says anew how wide its letters are.
      while (ends[record + 1]! <= at) record++
      if (at === ends[record]) width = read(1) & 1 ? 2 : 1
      const taken = Math.min(left, Math.floor((ends[record + 1]! - at) / width))
      if (!taken) return written
      text += all.toString(width === 2 ? 'utf16le' : 'latin1', at, (at += taken * width))
      left -= taken
    }
    const runs = Array.from({ length: runCount }, () => ({ start: read(2), font: read(2) }))
    at += extraSize
    // There is no font of the number 4.
    const lookOf = (font: number) => looks[font > 4 ? font - 1 : font] ?? { isRaised: false, isStruck: false }
    if (!runs.some(({ font }) => lookOf(font).isRaised || lookOf(font).isStruck)) continue
    const parts = runs.map(({ start, font }, i) =>
      writeRun(text.slice(start, runs[i + 1]?.start), lookOf(font)),
    )
    written.set(number, text.slice(0, runs[0]!.start) + parts.join(''))
  }
  return written
}
