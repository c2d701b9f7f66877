import { cutText } from '@lumet/core/cut-text'
import { decodeText, hasUtf8Mark } from '@lumet/core/decode-text'
import { resolve } from 'node:path'
import { CUT_NOTICE } from '../shorten-text'
import { readBytes } from './read-bytes'

// ripgrep shows the beginning of a long line: a paragraph, or a whole file of JSON. What was found may stand far behind.
// Asked for what stands before it, too, ripgrep would take seconds for each megabyte of such a line.

const BYTES_BEFORE = 200
const BYTES_AFTER = 300

const isCutLine = (line: string) => /\[\.\.\. (omitted end of long line|\d+ more match(es)?)\]$/.test(line)

const FOUND = /^(?<place>(?<file>[^\0]+)\0\d+:)(?<offset>\d+):(?<words>.*)/

async function readPart(path: string, found: number, words: string): Promise<string | undefined> {
  // ripgrep counts from behind the mark of UTF-8.
  const offset = found + (hasUtf8Mark(await readBytes(path, 0, 3)) ? 3 : 0)
  const before = await readBytes(path, Math.max(offset - BYTES_BEFORE, 0), Math.min(offset, BYTES_BEFORE))
  const after = decodeText(await readBytes(path, offset, BYTES_AFTER), { isCut: true }).replace(
    /\r?\n.*/s,
    '',
  )
  // Of UTF-16, it counts the bytes as they would be in UTF-8.
  if (!after.startsWith(cutText(words, 50))) return undefined
  const whole = before.subarray(before.findIndex((byte) => byte >> 6 !== 0b10))
  return decodeText(whole).replace(/^.*\n/s, '') + after
}

/**
 * Puts in place of each line that was cut the parts around what was found there. `searchFiles` gives the place, the
 * offset in the file and the words of all that is found in some files.
 */
export async function showFoundParts(
  lines: string[],
  cwd: string,
  searchFiles: (files: string[]) => Promise<string>,
): Promise<string[]> {
  const files = new Set(lines.filter(isCutLine).map((line) => line.split('\0')[0]!))
  if (files.size === 0) return lines
  const parts = new Map<string, string[]>()
  let last = { place: '', end: 0 }
  for (const line of (await searchFiles([...files])).split(/\r?\n/)) {
    const { place, file, offset, words } = FOUND.exec(line)?.groups ?? {}
    if (CUT_NOTICE.test(line)) parts.get(last.place)?.push(line)
    if (!place || (place === last.place && Number(offset) < last.end)) continue
    const part = await readPart(resolve(cwd, file!), Number(offset), words!).catch(() => undefined)
    if (part === undefined) continue
    parts.set(place, [...(parts.get(place) ?? []), part])
    last = { place, end: Number(offset) + BYTES_AFTER }
  }
  return lines.map((line) => {
    const place = /^[^\0]*\0\d+:/.exec(line)?.[0] ?? ''
    const found = isCutLine(line) && parts.get(place)
    return found ? `${place}[...] ${found.join(' [...] ')} [...]` : line
  })
}
