/*
 * Checks that stacked series add up by place rather than by position in their data, and that
 * points put in for gaps go unseen and are told as a dash. For the sums, echarts lays out the
 * aligned series itself, without a page; the other tests look at the returned series directly.
 */
import { init, type EChartsOption } from 'echarts'
import { expect, test } from 'vitest'
import { alignStacks, fillAreas } from './chart-stacks'

/**
 * Dates in this form sort as text in the order of time, which toSorted relies on below.
 */
const [january, february, march] = ['2026-01-01', '2026-02-01', '2026-03-01']

/** How high the upper of two series reaches. */
function readTops(option: Record<string, unknown>): unknown[] {
  const chart = init(null, null, { renderer: 'svg', ssr: true, width: 300, height: 200 })
  chart.setOption({ ...option, series: alignStacks(option, 'en') } as EChartsOption)
  const drawn = chart as unknown as { getModel(): { getSeriesByIndex(i: number): Series } }
  const data = drawn.getModel().getSeriesByIndex(1).getData()
  chart.dispose()
  return data.mapArray((i: number) => data.get(data.getCalculationInfo('stackResultDimension'), i))
}
interface Series {
  getData(): {
    mapArray(read: (i: number) => unknown): unknown[]
    get(dimension: string, i: number): unknown
    getCalculationInfo(name: string): string
  }
}

// In the first case the upper series has 1 in March and in January over 10 everywhere: its
// February is filled with 0, so the top is 10. A bar is filled with null instead, which gives NaN.
test.each([
  ['line', 'time', [january, february, march], [11, 10, 11]],
  ['bar', 'time', [march, january, february], [11, NaN, 11]],
  ['bar', 'value', [2024, 2025, 2026], [11, NaN, 11]],
])('a stack of %ss along a %s axis adds up what stands at one place', (type, axis, places, tops) => {
  const lower = places.map((place) => [place, 10])
  const upper = [places.toSorted()[2], places.toSorted()[0]].map((place) => ({ value: [place, 1] }))
  const series = [lower, upper].map((data) => ({ type, stack: 'all', data }))
  expect(readTops({ xAxis: { type: axis }, yAxis: {}, series })).toEqual(tops)
})

test('a chart with names, or without a stack, stays as it is', () => {
  const series = [{ type: 'bar', stack: 'all', data: [1, 2] }]
  expect(alignStacks({ xAxis: { data: ['a', 'b'] }, yAxis: {}, series }, 'en')).toBe(series)
  expect(alignStacks({ series: { type: 'pie', data: [] } }, 'en')).toEqual({ type: 'pie', data: [] })
})

test('what a stacked line has no value for is told as none', () => {
  const series = [[january, february], [january]].map((places) => {
    return { type: 'line', stack: 'all', data: places.map((place) => [place, 1.5]) }
  })
  const [, upper] = alignStacks({ xAxis: { type: 'time' }, yAxis: {}, series }, 'de') as Told[]
  expect(upper!.data).toEqual([[january, 1.5], { value: [february, 0], symbol: 'none' }])
  // map passes the index as second argument, and the formatter goes by that: index 1 is February,
  // which the upper series lacks, so its 0 becomes a dash.
  expect([1.5, 0].map(upper!.tooltip.valueFormatter)).toEqual(['1,5', '-'])
})
interface Told {
  data: unknown[]
  tooltip: { valueFormatter: (value: unknown, i: number) => string }
}

test('an area goes on through a missing value, which is told as such', () => {
  const data = [3, null, ['Feb', null], { value: '-' }]
  const drawn = fillAreas({ type: 'line', stack: 'all', areaStyle: {}, data }, 'en') as Told
  expect(drawn.data).toEqual([3, ...[0, ['Feb', 0], 0].map((value) => ({ value, symbol: 'none' }))])
  expect([3, 0].map(drawn.tooltip.valueFormatter)).toEqual(['3', '-'])
})
