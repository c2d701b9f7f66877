import { findWideMarkEnd } from '@lumet/core/find-wide-mark-end'

/** Where a piece of at most `room` letters can end: after a paragraph, a line, a sentence or a word. 0 when nowhere. */
export function findBreak(text: string, room: number): number {
  const start = text.slice(0, room)
  for (const separator of ['\n\n', '\n']) {
    const at = start.lastIndexOf(separator)
    if (at > 0) return at + separator.length
  }
  const blank = start.lastIndexOf(' ')
  return Math.max(blank > 0 ? blank + 1 : 0, findWideMarkEnd(start))
}

/** A figure that may go on: "12" with "480", or "-" with "12". */
const BEGUN_FIGURE = /[-−+]$|\d[\d.,'’ \u00A0\u202F]*$/

/** How much of a text that is still being written can be sent: all, but for a line that ends in a figure. */
export function findWritten(text: string): number {
  return BEGUN_FIGURE.test(text.slice(-40)) ? text.lastIndexOf('\n') + 1 : text.length
}
