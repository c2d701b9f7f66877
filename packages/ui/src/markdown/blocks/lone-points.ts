import { isRecord } from '@lumet/core/is-record'
import { valueOf } from './chart-parts'

function hasValue(point: unknown): boolean {
  const value = valueOf(point)
  const size: unknown = Array.isArray(value) ? value[1] : value
  return typeof size === 'number' || (typeof size === 'string' && size !== '' && size !== '-')
}

/** A line needs two points beside each other: where no two are, nothing would be seen of one drawn without its points. */
export function showLonePoints(series: unknown): unknown {
  if (Array.isArray(series)) return series.map(showLonePoints)
  if (!isRecord(series) || series.type !== 'line' || !Array.isArray(series.data)) return series
  const isDrawn = series.data.some(
    (point, i, all: unknown[]) => i > 0 && hasValue(point) && hasValue(all[i - 1]),
  )
  if (isDrawn || series.connectNulls === true) return series
  return { ...series, showSymbol: true, symbol: series.symbol === 'none' ? 'emptyCircle' : series.symbol }
}
