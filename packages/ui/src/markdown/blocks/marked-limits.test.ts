/*
 * Checks that marked lines widen the axis they belong to. The average names no place of its own,
 * the mark at May lies on an axis of names, and the second y axis has no marks, so none of these
 * changes an axis.
 */
import { expect, test } from 'vitest'
import { showLimits } from './marked-limits'

test('an axis reaches the lines that are drawn across it, and only those', () => {
  const markLine = {
    data: [{ yAxis: 6.5 }, [{ yAxis: 9 }, { yAxis: 9 }], { type: 'average' }, { xAxis: 'May' }],
  }
  const xAxis = { type: 'category', data: ['May', 'June'] }
  const series = [
    { type: 'line', data: [7, 8], markLine },
    { type: 'line', data: [1, 2], yAxisIndex: 1 },
  ]
  const option = { xAxis, yAxis: [{ scale: true }, {}], series }
  expect(showLimits(option)).toEqual({
    ...option,
    yAxis: [{ scale: true, dataMin: 6.5, dataMax: 9 }, {}],
  })
  // Months count from zero, so 8 is September; the day is expected to start at local midnight.
  const start = new Date(2026, 8, 15).getTime()
  const began = { type: 'line', data: [['2026-10-01', 7]], markLine: { data: [{ xAxis: '2026-09-15' }] } }
  expect(showLimits({ xAxis: { type: 'time' }, yAxis: {}, series: began })).toMatchObject({
    xAxis: { dataMin: start, dataMax: start },
    yAxis: {},
  })
})
