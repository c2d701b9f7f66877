import { isRecord } from '@lumet/core/is-record'

/** The option of a chart, or a record in it. */
export type Part = Record<string, unknown>

/** What one or several series draw, unless it stands in the chart's table. */
export const pointsOf = (series: unknown): unknown[] =>
  [series]
    .flat()
    .flatMap((each) => (isRecord(each) && Array.isArray(each.data) ? (each.data as unknown[]) : []))

/** A point may be a record, which also says how it looks. */
export const valueOf = (point: unknown): unknown => (isRecord(point) ? point.value : point)

/** What the option says holds over the look below it, at every depth; an option may have several of a part. */
export function under(part: Part, look: Part): Part
export function under(part: unknown, look: Part): unknown
export function under(part: unknown, look: Part): unknown {
  if (Array.isArray(part)) return part.map((each) => under(each, look))
  if (!isRecord(part)) return part
  const own = Object.entries(part).map(([name, value]) => {
    const below = look[name]
    return [name, isRecord(below) ? under(value, below) : value] as const
  })
  return { ...look, ...Object.fromEntries(own) }
}
