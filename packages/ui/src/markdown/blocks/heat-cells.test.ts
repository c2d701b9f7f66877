/*
 * Checks both ways to write a cell, by position as in [1, 0, 5] and by name under a value key, and
 * that the tooltip turns from the whole axis to the single cell.
 */
import { expect, it } from 'vitest'
import { nameCells } from './heat-cells'

it('tells each cell of a heat map by its row and column, and no others beside it', () => {
  const axes = { xAxis: { data: ['10:00', { value: '11:00' }] }, yAxis: { data: ['Mon', 'Tue'] } }
  const data = [[1, 0, 5], { value: ['10:00', 'Tue', 6] }]
  const told = nameCells({ ...axes, tooltip: { trigger: 'axis' }, series: [{ type: 'heatmap', data }] })
  expect(told).toMatchObject({
    tooltip: { trigger: 'item' },
    series: [
      {
        data: [
          { name: 'Mon · 11:00', value: [1, 0, 5] },
          { name: 'Tue · 10:00', value: ['10:00', 'Tue', 6] },
        ],
      },
    ],
  })
})
