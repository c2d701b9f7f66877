import { isRecord } from '@lumet/core/is-record'
import { time } from 'echarts'
import { isFigureAxis } from './chart-figures'
import type { Part } from './chart-parts'

type Side = 'xAxis' | 'yAxis'

/** Where lines are drawn across the chart, such as at a target or the day on which a treatment began. */
function findLimits(option: Part, side: Side, index: number, type: unknown): number[] {
  const series = [option.series].flat().filter(isRecord)
  const ofAxis = series.filter((each) => Number(each[`${side}Index`] ?? 0) === index)
  const marks = ofAxis.flatMap(({ markLine }) => (isRecord(markLine) ? [markLine.data].flat(2) : []))
  const places = marks.flatMap((mark) => (isRecord(mark) ? (mark[side] ?? []) : []))
  const limits = places.map((place) => Number(type === 'time' ? time.parse(place) : place))
  return limits.filter((limit) => Number.isFinite(limit) && (limit > 0 || type !== 'log'))
}

function reachLimits(option: Part, side: Side): unknown {
  const reach = (axis: unknown, index: number) => {
    if (!isRecord(axis) || (axis.type !== 'time' && !isFigureAxis(axis))) return axis
    const limits = findLimits(option, side, index, axis.type)
    if (limits.length === 0) return axis
    // What stands beside a line at the first day would else cover the numbers of the other axis.
    const room = axis.type === 'time' && { boundaryGap: ['5%', '5%'] }
    return { dataMin: Math.min(...limits), dataMax: Math.max(...limits), ...room, ...axis }
  }
  const axes = option[side]
  return Array.isArray(axes) ? axes.map(reach) : reach(axes, 0)
}

/** An axis ends with its points: a line beyond them would be left out. */
export const showLimits = (option: Part): Part => ({
  ...option,
  xAxis: reachLimits(option, 'xAxis'),
  yAxis: reachLimits(option, 'yAxis'),
})
