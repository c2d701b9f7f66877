import { isRecord } from '@lumet/core/is-record'
import { under, type Part } from './chart-parts'

/** In less, the names on both sides of a list would be broken within their words. */
export const ROOMY_WIDTH = 480

const ALONG_AXES = new Set<unknown>(['line', 'bar', 'scatter'])

/** Some only lift others, or stand below a band. */
const isUnseen = (series: Part) =>
  [series.itemStyle, series.lineStyle].some(
    (style) => isRecord(style) && (style.color === 'transparent' || style.opacity === 0),
  )

/** That of the option, or the names of its series, which nobody could tell apart without one. */
export function findLegend({ legend, series }: Part): unknown {
  if (legend !== undefined) return legend
  const all = [series].flat().filter(isRecord)
  // A line may have its name at its end.
  if (!all.every(({ type, endLabel }) => ALONG_AXES.has(type) && !endLabel)) return undefined
  const names = new Set(all.flatMap((each) => (isUnseen(each) ? [] : (each.name ?? []))))
  return names.size > 1 ? { data: [...names] } : undefined
}

/** What the list takes of the room around the drawing. */
export interface Beside {
  left?: number
  right?: number
  top?: number
}

/** The list takes a part of the room beside or above the drawing, so that neither lies over the other. */
export function placeLegend(legend: unknown, width: number): { legend: unknown; beside: Beside } {
  if (!isRecord(legend)) return { legend, beside: {} }
  // Where the option puts it, it would have left room for a title, which stands in the frame.
  if (legend.orient !== 'vertical' || width < ROOMY_WIDTH)
    return { legend: { ...legend, orient: 'horizontal', top: 4, bottom: 'auto' }, beside: { top: 32 } }
  const room = Math.round(width * 0.3)
  const isLeft = legend.left !== undefined && legend.left !== 'right'
  const placed = under(legend, {
    ...(!isLeft && { right: 4 }),
    textStyle: { width: room - 48, overflow: 'break' },
  })
  return { legend: placed, beside: isLeft ? { left: room } : { right: room } }
}
