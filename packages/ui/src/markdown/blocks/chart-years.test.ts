/*
 * Checks that a label form is filled with the bare year, and that a number of five digits leaves
 * the axis with the form it had.
 */
import { expect, it } from 'vitest'
import { nameYears } from './chart-years'

it('writes years as such, and no other numbers', () => {
  const labelOf = (x: number) => {
    const xAxis = { type: 'value', axisLabel: { formatter: '{value}年' } }
    const { axisLabel } = nameYears({ xAxis, series: { data: [[x, 5]] } }) as {
      axisLabel: { formatter: string | ((year: number) => string) }
    }
    return typeof axisLabel.formatter === 'string' ? undefined : axisLabel.formatter(x)
  }
  expect(labelOf(2024)).toBe('2024年')
  expect(labelOf(12024)).toBeUndefined()
})
