/*
 * Checks that the scale runs from -5 to 12.5: the bar's 99, null and '-' do not count, but a
 * number written as a string does.
 */
import { expect, test } from 'vitest'
import { scaleHeat } from './heat-scale'

test('the colours of a heat map reach from its least to its greatest value', () => {
  const data = [[0, 0, -5], { value: [1, 0, '12.5'] }, [2, 0, null], [3, 0, '-']]
  const series = [
    { type: 'bar', data: [99] },
    { type: 'heatmap', data },
  ]
  const scale = { seriesIndex: [1], min: -5, max: 12.5 }
  expect(scaleHeat({ series }, ['#fff', '#000'], 'en')).toMatchObject(scale)
  expect(scaleHeat({ series: series[0] }, ['#fff', '#000'], 'en')).toBeUndefined()
})
