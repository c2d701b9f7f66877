import { strFromU8, strToU8 } from 'fflate'
import { STRUCK } from './struck-cells'
import { writeRun } from './write-run'

const RAISED = '"superscript"'
const RUN = /<r>.*?<\/r>/gs
const RUN_TEXT = /(<t(?:\s[^>]*)?>)([^<]*)/

/**
 * Writes out how parts of a cell's text look where figures would else run together: the reader only takes the letters.
 * `part` holds such texts, as the one that cells share, or a sheet of some programs.
 */
export function writeLooksInCells(part: Uint8Array): Uint8Array {
  // They may be large.
  const bytes = Buffer.from(part.buffer, part.byteOffset, part.length)
  if (!bytes.includes(RAISED) && !bytes.includes('<strike')) return part
  return strToU8(strFromU8(part).replace(RUN, (run) => run.replace(RUN_TEXT, writeLook(run))))
}

const writeLook = (run: string) => (_: string, tag: string, text: string) =>
  tag + writeRun(text, { isRaised: run.includes(RAISED), isStruck: STRUCK.test(run) })
