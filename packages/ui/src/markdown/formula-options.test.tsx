/*
 * Checks that a rule of 900em in a formula is drawn 40em wide, as read from its border style.
 */
import { renderToStaticMarkup } from 'react-dom/server'
import { expect, test } from 'vitest'
import FormulaBlock from './blocks/FormulaBlock'

test('a huge measure in a formula is drawn no longer than a line', () => {
  const drawn = renderToStaticMarkup(<FormulaBlock code="\rule{900em}{900em}" />)
  const widths = [...drawn.matchAll(/border-right-width:([\d.]+)em/g)].map(([, width]) => Number(width))
  expect(widths).toEqual([40])
})
