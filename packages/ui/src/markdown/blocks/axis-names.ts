import { isRecord } from '@lumet/core/is-record'

type Part = Record<string, unknown>

/** An axis without names of its own takes them from the first column of the chart's table. */
export function namesAlong({ type, data }: Part, { dataset }: Part): unknown[] {
  if (Array.isArray(data)) return data
  const table = [dataset].flat()[0]
  if (type !== 'category' || !isRecord(table) || !Array.isArray(table.source)) return []
  const rows = table.source.map((row) => Object.values((row ?? {}) as Part))
  const hasHeader = Array.isArray(table.source[0]) && rows[0]?.every((cell) => typeof cell === 'string')
  return rows.slice(hasHeader ? 1 : 0).map(([name]) => name)
}
