/*
 * Checks the text that stands for a chart, comparing it in full for options that give their names
 * and numbers in different shapes.
 */
import { expect, test } from 'vitest'
import { describeChart } from './describe-chart'

// A null leaves the name alone, as in the first case, where June has no number. In the heatmap, 1
// and 0 are positions in the months, so the point reads June May 7, while a name in a point is
// taken as it is.
test('a chart is told by its names and numbers, however they are written', () => {
  const months = { type: 'category', data: ['May', { value: 'June' }] }
  const bars = [{ name: 'Sold', data: [5, null] }, { data: [{ value: 7 }, 8] }]
  for (const [option, text] of [
    [{ xAxis: months, yAxis: {}, series: bars }, 'Sold: May 5, June; May 7, June 8'],
    [{ yAxis: [months], series: { data: [1, 2] } }, 'May 1, June 2'],
    [{ series: [{ type: 'pie', data: [{ name: 'Oslo', value: 3 }] }] }, 'Oslo 3'],
    [
      {
        xAxis: {},
        series: [
          {
            type: 'scatter',
            data: [
              [1, 2],
              [3, 4],
            ],
          },
        ],
      },
      '1 2, 3 4',
    ],
    [{ xAxis: months, yAxis: months, series: { type: 'heatmap', data: [[1, 0, 7]] } }, 'June May 7'],
    [{ xAxis: months, yAxis: {}, series: { type: 'bar', data: [['June', 5]] } }, 'June 5'],
    [{ dataset: { source: [] }, series: [{ type: 'bar' }] }, ''],
    [{ dataset: { source: [{ month: 'May', sold: 5 }] }, series: [{ type: 'bar' }] }, 'month sold, May 5'],
  ] as const) {
    expect(describeChart(option)).toBe(text)
  }
})
