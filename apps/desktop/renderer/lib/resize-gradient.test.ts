/*
 * Reads the pixel positions back out of the gradient string and compares them with figures worked
 * out by hand, for pointers inside, outside and near the ends of a panel, and for input that gives
 * no glow.
 */
import { expect, test } from 'vitest'
import { getResizeGradientStyle } from './resize-gradient'

const stops = (pointerY: number, height: number) =>
  [...String(getResizeGradientStyle(pointerY, height).background).matchAll(/(\d+)px/g)].map(([, px]) =>
    Number(px),
  )

test('the glow follows the pointer and always fades out before both ends', () => {
  expect(stops(200, 400)).toEqual([0, 144, 180, 200, 220, 256, 400])
  expect(stops(-30, 400)).toEqual([0, 8, 44, 64, 84, 120, 400])
  expect(stops(399, 400)).toEqual([0, 280, 316, 336, 356, 392, 400])
  // The buffer is half of 100 here, so the center is 50 for every pointer.
  expect(stops(5, 100)).toEqual([0, 0, 30, 50, 70, 100, 100])
})

test.each([
  [undefined, 400],
  [10, undefined],
  [10, 0],
])('there is none for a pointer at %s in a height of %s', (pointerY, height) => {
  expect(getResizeGradientStyle(pointerY, height)).toMatchObject({ opacity: 0, background: 'none' })
})
