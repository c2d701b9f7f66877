/*
 * Checks where a notice lands among controls when it may stand from 56 down to 200.
 */
import { expect, test } from 'vitest'
import { choosePlace } from './notice-place'

const row = (top: number) => ({ top, bottom: top + 26 })

// In the last case 83, 124 and 164 cover two rows each, and the highest of them wins.
test.each([
  ['nothing there', [], 56],
  ['a row of buttons', [row(49), row(49)], 83],
  ['a second one soon below', [row(49), row(100)], 134],
  ['a list under the buttons', [row(49), row(49), row(90), row(130), row(170), row(210), row(250)], 83],
])('a notice keeps off what is needed next: %s', (_name, controls, place) => {
  expect(choosePlace(controls, 56, 200)).toBe(place)
})
