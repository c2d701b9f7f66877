/*
 * Checks which drawings count as having one colour, and how a text colour is written into a
 * drawing that becomes an image.
 */
import { expect, test } from 'vitest'
import { hasOneColor, svgToImageUrl } from './svg-images'

test.each([
  ['<svg stroke="currentColor" fill="none"><path fill-rule="evenodd"/></svg>', true],
  ['<svg><path d="M0 0"/></svg>', true],
  ['<svg><path fill="currentColor"/><path style="fill: #f00"/></svg>', false],
  ['<svg><style>.a{fill:red}</style><path class="a"/></svg>', false],
  ['<svg><path fill="url(#shine)"/></svg>', false],
  ['<svg><image href="data:,"/></svg>', false],
])('%s is drawn in one colour: %s', (svg, expected) => {
  expect(hasOneColor(svg)).toBe(expected)
})

test('an image is drawn in the text colour where it names none', () => {
  // Commas within the drawing are percent-encoded, so the first one ends the media type and `[1]`
  // holds the whole drawing.
  const read = (svg: string) => decodeURIComponent(svgToImageUrl(svg, '#eee').split(',')[1]!)
  expect(read('<svg width="9"><path stroke="CurrentColor"/><title>图</title></svg>')).toBe(
    '<svg width="9" fill="#eee"><path stroke="#eee"/><title>图</title></svg>',
  )
  // A `fill` on the root is kept; without one, it is added before the slash.
  expect(read('<svg fill="none"/>')).toBe('<svg fill="none"/>')
  expect(read('<svg/>')).toBe('<svg fill="#eee"/>')
})
