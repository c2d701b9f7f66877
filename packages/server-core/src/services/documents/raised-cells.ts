import { writeRaised } from '@lumet/core/raised-text'
import { strFromU8, strToU8 } from 'fflate'

const RAISED = '"superscript"'
const RUN = /<r>.*?<\/r>/gs
const RUN_TEXT = /(<t(?:\s[^>]*)?>)([^<]*)/

/** In the texts of a workbook, whose reader only takes the letters. */
export function writeRaisedInCells(sharedTexts: Uint8Array): Uint8Array {
  // They may be large.
  if (!Buffer.from(sharedTexts.buffer, sharedTexts.byteOffset, sharedTexts.length).includes(RAISED))
    return sharedTexts
  return strToU8(
    strFromU8(sharedTexts).replace(RUN, (run) =>
      run.includes(RAISED)
        ? run.replace(RUN_TEXT, (_, tag: string, text: string) => tag + writeRaised(text))
        : run,
    ),
  )
}
