/*
 * Narrows one row of three items step by step, from full gaps to the least visible strips, and
 * compares margins and fades.
 */
import { expect, test } from 'vitest'
import { layOutStack } from './stack-layout'

const round = (value: number) => Math.round(value * 1e4) / 1e4

test.each([
  { available: 300, margins: [0, 8, 8], fades: [null, null] },
  { available: 250, margins: [0, 5, 5], fades: [null, null] },
  {
    available: 230,
    margins: [0, -5, -5],
    fades: [
      [36, 0, 0.835],
      [36, 0, 0.835],
    ],
  },
  {
    available: 200,
    margins: [0, -23.3333, -16.6667],
    fades: [
      [36, 0, 0.4989],
      [36, 0, 0.6211],
    ],
  },
  {
    available: 100,
    margins: [0, -60, -40],
    fades: [
      [68, 36, 0.34],
      [48, 16, 0.34],
    ],
  },
])('a row of $available px', ({ available, margins, fades }) => {
  // The widths sum to 240, so 256 px hold both gaps. At 200, even gaps of -20 and strips of 50
  // blend by a third: -20 * 2/3 + (50 - 80) / 3 = -23.3333.
  const { items } = layOutStack([80, 60, 100], available)
  expect(items.map(({ marginLeft }) => round(marginLeft))).toEqual(margins)
  expect(items.map(({ fade }) => (fade ? [fade.start, fade.end, fade.alpha].map(round) : null))).toEqual([
    ...fades,
    null,
  ])
})

test('a gap of 4 px is no overlap yet, one of 3 px is', () => {
  expect(layOutStack([100, 100], 204).items[0]!.fade).toBeUndefined()
  // One px under the limit: 1 - 0.66 * 1/36.
  expect(round(layOutStack([100, 100], 203).items[0]!.fade!.alpha)).toBe(0.9817)
})
