import { isRecord } from '@lumet/core/is-record'
import { MAX_NAMES, namesAlong } from './axis-names'
import { breakName, hasWideSigns } from './break-name'
import { under, type Part } from './chart-parts'
import { SIDE_WIDTH, textWidth } from './chart-room'

const LEAST_NAME_WIDTH = 36
const LETTER_WIDTH = 7
export const WRAPPED = { overflow: 'break', lineHeight: 15 }
const SLANTED = { width: 130, overflow: 'truncate' }
const LINE_WIDTH = 17

/** In degrees: the closer they stand, the steeper, so that none is left out. */
const slantFor = (room: number) =>
  Math.max(35, Math.ceil((Math.asin(Math.min(1, LINE_WIDTH / room)) * 180) / Math.PI))

/**
 * Left to itself, the chart leaves out every second name long before they meet. Where they stand side by side, long ones
 * take several lines, or lie aslant. Of numbers and dates, one knows those between.
 */
export function withAllNames(axis: unknown, option: Part, width?: number): unknown {
  if (Array.isArray(axis)) return axis.map((each) => withAllNames(each, option, width))
  const names = isRecord(axis) ? namesAlong(axis, option) : []
  if (!isRecord(axis) || names.length === 0 || names.length > MAX_NAMES) return axis
  const room = width === undefined ? 0 : (width - SIDE_WIDTH) / names.length - 8
  const fits = room >= Math.max(LEAST_NAME_WIDTH, longestWord(names) * LETTER_WIDTH)
  const isLong = names.some((name) => textWidth(name) > room)
  const areWords = names.some((name) => /\p{L}/u.test(String(name)))
  const isOwnForm = isRecord(axis.axisLabel) && axis.axisLabel.formatter !== undefined
  const wrapped =
    names.some(hasWideSigns) && !isOwnForm
      ? { formatter: (name: string) => breakName(name, room), lineHeight: WRAPPED.lineHeight }
      : { width: room, ...WRAPPED }
  const long = fits
    ? wrapped
    : width !== undefined && areWords
      ? { rotate: slantFor(room + 8), ...SLANTED }
      : {}
  return {
    ...axis,
    axisLabel: under(axis.axisLabel ?? {}, { interval: 0, hideOverlap: true, ...(isLong && long) }),
  }
}

/** In letters. A month such as 2026-01 is one word, and Chinese can break anywhere. */
function longestWord(names: readonly unknown[]): number {
  const words = names.flatMap((name) => (typeof name === 'string' ? (name.match(/[\x21-\x7e]+/g) ?? []) : []))
  return Math.max(0, ...words.map(({ length }) => length))
}
