import { isRecord } from '@lumet/core/is-record'
import type { Beside } from './chart-legend'
import { writeNumber } from './chart-numbers'
import { pointsOf, valueOf, type Part } from './chart-parts'

// How much room names and numbers take around the drawing. What has too little is cut off.

export const PLAIN_RIGHT = 20

/** What the numbers at the side take of the width. */
export const SIDE_WIDTH = 80
/** Together with the commas between them; the space beside the numbers takes that of three. */
const DIGIT_WIDTH = 10
export const textWidth = (text: unknown) =>
  typeof text === 'string' ? text.length * 7 + (text.match(/[^\x00-\x7F]/g)?.length ?? 0) * 5 : 0

/** What names, long numbers and further axes take at the sides, about. */
export function widthOfSides({ xAxis, yAxis, series }: Part, { left = 0, right = 0 }: Beside): number {
  const nameWidths = (axis: unknown) =>
    [axis].flat().map((each) => (isRecord(each) ? textWidth(each.name) : 0))
  const [columns, rows] = [nameWidths(xAxis), nameWidths(yAxis)]
  const heights = pointsOf(series).map(heightOf)
  const digits = Math.log10(heights.reduce((most, height) => Math.max(most, height), 1))
  const beyond = Math.max(0, (digits + 3) * DIGIT_WIDTH - SIDE_WIDTH)
  return left + right + beyond + Math.max(...columns) + Math.max(...rows) / 2 + (rows.length - 1) * SIDE_WIDTH
}

function heightOf(point: unknown): number {
  return Math.abs(Number([valueOf(point)].flat().at(-1))) || 0
}

/** What stands beside the last point or the longest bar would else be cut off, and 1,000,000 read as 1,0. */
export function widthOfLabels({ series, dataset }: Part, language: string): number {
  const tables = [dataset].flat().map((table) => (isRecord(table) ? table.source : undefined))
  const cells = tables
    .flat()
    .flatMap((row) => (row instanceof Object ? (Object.values(row) as unknown[]) : []))
  const widths = [series].flat().flatMap((each) => {
    if (!isRecord(each) || !isRecord(each.label) || !each.label.show) return []
    const points: unknown[] = Array.isArray(each.data) ? each.data : cells
    const { position, formatter } = each.label
    const form = typeof formatter === 'string' ? formatter : '{c}'
    const texts = points.flatMap((point) => {
      const { name, value } = isRecord(point) ? point : { value: point }
      const numbers = [value].flat().filter((part) => Number.isFinite(Number(part)))
      return numbers.map((number) =>
        form.replace('{b}', String(name)).replace('{c}', writeNumber(number, language)),
      )
    })
    // All others stand in the middle above their points.
    return texts.map((text) => (position === 'right' ? textWidth(text) : textWidth(text) / 2 - PLAIN_RIGHT))
  })
  return widths.reduce((most, width) => Math.max(most, width), 0)
}

/** What stands above the highest point would else be cut off: a pin, or its number. */
export function heightAbove({ series }: Part): number {
  const all = [series].flat().filter(isRecord)
  if (all.some(({ markPoint }) => markPoint !== undefined)) return 40
  return all.some(({ type, label }) => type === 'line' && isRecord(label) && label.show) ? 12 : 0
}
