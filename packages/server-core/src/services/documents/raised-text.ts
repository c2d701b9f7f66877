import { strFromU8, strToU8 } from 'fflate'

/** A raised figure would read as a part of the one before it: 10⁶ as 106, and the note ¹ at 2023 as 20231. */
export const writeRaised = (text: string): string =>
  /^\s*[-−+]?\d[\d,; ]*\)?\s*$/.test(text) ? `^${text.trim()}` : text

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
