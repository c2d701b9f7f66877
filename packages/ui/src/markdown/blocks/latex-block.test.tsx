/*
 * Checks by KaTeX's class name in the static markup which code LatexBlock draws as a formula, and
 * that prose with LaTeX commands is not one.
 */
import { renderToStaticMarkup } from 'react-dom/server'
import { expect, test } from 'vitest'
import LatexBlock from './LatexBlock'

test.each([
  ['\\frac{\\text{sales of all years}}{n} \\approx 0{,}3', true],
  ['\\int f(x, y) dx dy', true],
  ['So \\enquote{they agree}.\\footnote{\\cite[p.~9]{smith}}', false],
  ['The witnesses agree.', false],
])('%s is a formula: %s', (code, isFormula) => {
  const drawn = renderToStaticMarkup(<LatexBlock code={code} />)
  expect(drawn.includes('katex')).toBe(isFormula)
})
