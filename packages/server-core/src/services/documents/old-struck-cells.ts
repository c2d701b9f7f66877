import { readOldRecords } from './old-workbook-records'

const [FONT, LOOK, MANY_NUMBERS] = [0x31, 0xe0, 0xbd]
/** Formulas, texts, numbers, and what is true or false: all begin with their place and look. */
const CELLS = new Set([0x06, 0xfd, 0x203, 0x204, 0x205, 0x27e])

/** By their numbers in the workbook. */
interface CellPlace {
  sheet: number
  row: number
  column: number
}

/** The cells of a workbook of Excel 95 to 2003 whose whole text is struck. */
export function findOldStruckCells(bytes: Buffer): CellPlace[] {
  const cells: CellPlace[] = []
  try {
    const fonts: boolean[] = []
    const looks: boolean[] = []
    let isAnyStruck: boolean | undefined
    for (const { kind, record, sheet } of readOldRecords(bytes)) {
      if (kind === FONT) fonts.push((record[2]! & 8) !== 0)
      // There is no font of the number 4.
      const font = kind === LOOK ? record.readUInt16LE(0) : 0
      if (kind === LOOK) looks.push(fonts[font > 4 ? font - 1 : font] === true)
      const isRow = kind === MANY_NUMBERS
      if (!isRow && !CELLS.has(kind)) continue
      // All looks stand before the first cell.
      isAnyStruck ??= looks.includes(true)
      if (!isAnyStruck) break
      const [row, first] = [record.readUInt16LE(0), record.readUInt16LE(2)]
      const count = isRow ? (record.length - 6) / 6 : 1
      for (let i = 0; i < count; i++)
        if (looks[record.readUInt16LE(4 + i * 6)]) cells.push({ sheet, row, column: first + i })
    }
  } catch {
    // Its reader gets along with records that are cut off.
  }
  return cells
}
