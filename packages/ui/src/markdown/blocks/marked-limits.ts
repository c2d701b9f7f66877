import { isRecord } from '@lumet/core/is-record'
import { isFigureAxis } from './chart-figures'
import type { Part } from './chart-parts'

type Side = 'xAxis' | 'yAxis'

/** The figures at which lines are drawn across the chart, such as targets. */
function findLimits(option: Part, side: Side, index: number): number[] {
  const series = [option.series].flat().filter(isRecord)
  const ofAxis = series.filter((each) => Number(each[`${side}Index`] ?? 0) === index)
  const marks = ofAxis.flatMap(({ markLine }) => (isRecord(markLine) ? [markLine.data].flat(2) : []))
  const limits = marks.flatMap((mark) => (isRecord(mark) && mark[side] != null ? Number(mark[side]) : []))
  return limits.filter(Number.isFinite)
}

function reachLimits(option: Part, side: Side): unknown {
  const reach = (axis: unknown, index: number) => {
    if (!isFigureAxis(axis)) return axis
    const { type } = axis as Part
    const limits = findLimits(option, side, index).filter((limit) => limit > 0 || type !== 'log')
    return limits.length > 0
      ? { dataMin: Math.min(...limits), dataMax: Math.max(...limits), ...(axis as Part) }
      : axis
  }
  const axes = option[side]
  return Array.isArray(axes) ? axes.map(reach) : reach(axes, 0)
}

/** An axis ends with its points: a limit that none of them reaches would be left out. */
export const showLimits = (option: Part): Part => ({
  ...option,
  xAxis: reachLimits(option, 'xAxis'),
  yAxis: reachLimits(option, 'yAxis'),
})
