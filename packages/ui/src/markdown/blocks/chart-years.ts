/*
 * Gives a lower axis of numbers the labels and steps of years if the first cell of every point
 * lies between 1900 and 2099, and otherwise returns the axis as it came.
 */
import { isRecord } from '@lumet/core/is-record'
import { valueOf, type Part } from './chart-parts'

function isYear(point: unknown): boolean {
  const value = valueOf(point)
  return Array.isArray(value) && /^(19|20)\d\d$/.test(String(value[0]))
}

/** The lower axis. As numbers, years would be written 2,024, and stand close together far from zero. */
export function nameYears({ xAxis = {}, yAxis, series }: Part): unknown {
  if (!isRecord(xAxis) || (xAxis.type ?? 'value') !== 'value' || xAxis.data) return xAxis
  const points = [series].flat().flatMap((each) => (isRecord(each) ? each.data : []))
  const hasNamesBeside = isRecord(yAxis) && yAxis.type === 'category'
  // Without points, every would hold for nothing at all, so the empty case is ruled out first.
  if (hasNamesBeside || points.length === 0 || !points.every(isYear)) return xAxis
  const label = isRecord(xAxis.axisLabel) ? xAxis.axisLabel : {}
  const form = label.formatter ?? '{value}'
  const formatter =
    typeof form === 'string' ? (year: number) => form.replaceAll('{value}', String(year)) : form
  const axisPointer = { label: { formatter: ({ value }: { value: number }) => String(Math.round(value)) } }
  // What the axis says itself wins over the defaults before it; axisLabel comes last, or the old
  // one would replace the new formatter.
  return { scale: true, minInterval: 1, axisPointer, ...xAxis, axisLabel: { ...label, formatter } }
}
