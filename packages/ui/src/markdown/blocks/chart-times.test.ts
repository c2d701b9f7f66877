import { expect, it } from 'vitest'
import { alongTime } from './chart-times'

it('runs a line along its time, through moments as databases write them', () => {
  const data = [
    ['2024-10-27 02:15:00+01', 3],
    { value: ['2024-10-27 02:30:00+02', 1] },
    ['2024-10-27 02:45:00.5+02', 2],
  ]
  const series = [{ type: 'line', data }]
  expect(alongTime({ xAxis: { type: 'time' }, series })).toEqual([
    {
      type: 'line',
      data: [
        { value: ['2024-10-27 02:30:00+02:00', 1] },
        ['2024-10-27 02:45:00.5+02:00', 2],
        ['2024-10-27 02:15:00+01:00', 3],
      ],
    },
  ])
  expect(alongTime({ xAxis: { type: 'category' }, series })).toBe(series)
})
