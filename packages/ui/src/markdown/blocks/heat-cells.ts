import { isRecord } from '@lumet/core/is-record'
import { valueOf, type Part } from './chart-parts'

const isHeat = (series: unknown) => isRecord(series) && series.type === 'heatmap'

/**
 * Left to itself, the chart tells of a heat map's cell only what stands below it, or the numbers of a whole column, from
 * the lowest up and without a name: whoever reads these downwards takes Monday's for Sunday's.
 */
export function nameCells(option: Part): Part {
  const all = [option.series].flat()
  if (!all.some(isHeat)) return option
  const names = [option.xAxis, option.yAxis].map((axis) => {
    const first: unknown = [axis].flat()[0]
    return isRecord(first) && Array.isArray(first.data) ? (first.data as unknown[]) : undefined
  })
  const nameOf = (place: unknown, i: number) => valueOf(typeof place === 'number' ? names[i]?.[place] : place)
  const nameCell = (cell: unknown) => {
    const value = valueOf(cell)
    if (!Array.isArray(value)) return cell
    const [below, beside] = value.slice(0, 2).map(nameOf)
    return { name: [beside, below].map(String).join(' · '), ...(isRecord(cell) ? cell : { value }) }
  }
  const areNamed = names.every(Boolean)
  const series = all.map((each) =>
    areNamed && isHeat(each) && isRecord(each) && Array.isArray(each.data)
      ? { ...each, data: each.data.map(nameCell) }
      : each,
  )
  const [tooltip] = [option.tooltip].flat()
  return { ...option, series, tooltip: { ...(tooltip as Part | undefined), trigger: 'item' } }
}
