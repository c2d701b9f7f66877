import { readOldRecords } from './old-workbook-records'

const [FORMULA, WRITER] = [0x06, 0x5c]
const COUNT_ON_OPENING = 2

/**
 * Whether a workbook of Excel 97 to 2003 has 0 where its formulas give something else: programs that can't calculate
 * write it and ask for the values once the file is opened, and LibreOffice Calc often writes it for texts.
 */
export function hasOldZeroFormulas(bytes: Buffer): boolean {
  try {
    for (const { kind, record } of readOldRecords(bytes)) {
      if (kind === WRITER && /^.{0,3}Calc /.test(record.toString('latin1'))) return true
      if (kind === FORMULA && record.readUInt16LE(14) & COUNT_ON_OPENING) return true
    }
  } catch {
    // Its reader gets along with records that are cut off.
  }
  return false
}
