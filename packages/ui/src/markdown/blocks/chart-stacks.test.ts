import { init, type EChartsOption } from 'echarts'
import { expect, test } from 'vitest'
import { alignStacks } from './chart-stacks'

const [january, february, march] = ['2026-01-01', '2026-02-01', '2026-03-01']

/** How high the upper of two series reaches. */
function readTops(option: Record<string, unknown>): unknown[] {
  const chart = init(null, null, { renderer: 'svg', ssr: true, width: 300, height: 200 })
  chart.setOption({ ...option, series: alignStacks(option) } as EChartsOption)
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
  expect(alignStacks({ xAxis: { data: ['a', 'b'] }, yAxis: {}, series })).toBe(series)
  expect(alignStacks({ series: { type: 'pie', data: [] } })).toEqual({ type: 'pie', data: [] })
})
