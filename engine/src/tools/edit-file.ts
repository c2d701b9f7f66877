/*
 * Replaces a text in one file and counts the places. Up to the check for a trial it only reads, so
 * a trial meets the same refusals as the real change, except those of the writing itself. Only
 * then are the pieces joined anew and handed to writeText.
 */
import { decodeText } from '@lumet/core/decode-text'
import { fitLineEnds } from '@lumet/core/fit-line-ends'
import { readRegularFileSync } from '@lumet/shared/utils/regular-files'
import { expandPath } from '@lumet/shared/utils/paths'
import { findAlike } from './find-alike'
import { stampOf } from './seen-files'
import { followGaps } from './text-gaps'
import { writeText } from './write-text'

export interface Edit {
  path: string
  old_text: string
  new_text: string
  replace_all?: boolean
}

export interface EditRequest {
  edit: Edit
  cwd: string
  /** Only says whether it could be done. */
  isTrial?: boolean
  /** Shared with who asked, and no longer 0 once the change isn't wanted any more. */
  stop?: Int32Array
}

/** Gives the number of places that it changed. */
export function editFile({ edit, cwd, isTrial, stop }: EditRequest): number {
  const { path, old_text, new_text, replace_all } = edit
  const fullPath = expandPath(path, cwd)
  // Has to come before the reading: taken afterwards, the stamp could belong to a newer state than
  // the text in hand.
  const stamp = stampOf(fullPath)
  const before = decodeText(readRegularFileSync(fullPath))
  const old = fitLineEnds(old_text, before, old_text)
  const replacement = fitLineEnds(new_text, before, old_text)
  if (old === replacement) throw new Error('Both texts are the same, so nothing was changed.')
  const pieces = before.split(old)
  // Places that overlap count once: "aa" in "aaa" gives 1 here, yet isAgain is true and the
  // message says 2.
  const count = pieces.length - 1
  if (count === 0) {
    const alike = findAlike(old, before)
    throw new Error(
      alike
        ? `${path} has other signs there, which look the same or can't be seen: ${alike}. Give old_text exactly so, and keep such signs in new_text.`
        : `${path} does not contain the text to replace. Read the file again.`,
    )
  }
  // Of three equal rows, two stand there twice.
  const isAgain = before.includes(old, before.indexOf(old) + 1)
  if (isAgain && !replace_all)
    throw new Error(
      `${path} contains the text ${Math.max(count, 2)} times. Give more of its surroundings, or set replace_all.`,
    )
  if (isTrial) return count
  const after = pieces.join(replacement)
  // The code here runs through without a pause, so a stop can reach it only through shared memory.
  const isWanted = () => !stop || Atomics.load(stop, 0) === 0
  const keptGaps = followGaps(pieces, old, replacement)
  writeText(fullPath, after, cwd, { stamp, isWanted, keptGaps })
  return count
}
