/*
 * Renders lists with the whole list of PLUGINS and compares the numbers a reader would see with
 * those expected.
 */
import { createElement } from 'react'
import { renderToStaticMarkup } from 'react-dom/server'
import ReactMarkdown from 'react-markdown'
import { expect, test } from 'vitest'
import { PLUGINS } from './block-options'

/** As a browser numbers the items. */
function numbersIn(text: string): number[] {
  const html = renderToStaticMarkup(createElement(ReactMarkdown, { remarkPlugins: PLUGINS }, text))
  // One less than the start, as the first item adds one: a start of 3 gives 2, then 3.
  let last = Number(/<ol start="(\d+)"/.exec(html)?.[1] ?? 1) - 1
  // An item's own value restarts the count: none, 1, 3, none reads as 1, 1, 3, 4.
  return [...html.matchAll(/<li(?: value="(\d+)")?>/g)].map(
    ([, own]) => (last = own ? Number(own) : last + 1),
  )
}

test.each([
  ['ranks', '1. Ann\n1. Bob\n3. Cid\n4. Dan', [1, 1, 3, 4]],
  ['days', '3. März: 120\n5. März: 80\n\n9. März: 60', [3, 5, 9]],
  ['years', '2026. március 3.: 120\n2026. március 4.: 80', [2026, 2026]],
  ['counted by the page', '1. a\n1. b\n1. c', [1, 2, 3]],
  ['in a quote', '> 2) a\n> 4) b', [2, 4]],
])('the numbers of a list: %s', (_, text, numbers) => {
  expect(numbersIn(text)).toEqual(numbers)
})
