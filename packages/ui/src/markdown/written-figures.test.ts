/*
 * Renders short Markdown texts through ReactMarkdown with the plugins from `PLUGINS` and compares
 * the HTML that comes out. The cases come mostly in pairs: one text that plain Markdown would read
 * as a list, quote, definition, emphasis or extra cell, and a close neighbour that must keep its
 * usual meaning. A change to a plugin therefore has to satisfy both sides. `draw` gives the
 * markup, and `numbersIn` builds on it for the numbers of list items.
 */
import { createElement } from 'react'
import { renderToStaticMarkup } from 'react-dom/server'
import ReactMarkdown from 'react-markdown'
import { expect, test } from 'vitest'
import { PLUGINS } from './block-options'

/**
 * All newlines are taken out of the markup so that each expectation fits on one line. A soft line
 * break inside a paragraph goes too, which is why one case below expects "wellin Asia".
 */
const draw = (text: string) =>
  renderToStaticMarkup(createElement(ReactMarkdown, { remarkPlugins: PLUGINS }, text)).replaceAll('\n', '')

/** As a browser numbers the items. */
function numbersIn(text: string): number[] {
  const html = draw(text)
  // Begins one below the first number, because an item without a value of its own adds one:
  // `start="3"` gives 2 here and 3 for the first item. Without a `start` the list begins at 1.
  let last = Number(/<ol start="(\d+)"/.exec(html)?.[1] ?? 1) - 1
  return [...html.matchAll(/<li(?: value="(\d+)")?>/g)].map(
    ([, own]) => (last = own ? Number(own) : last + 1),
  )
}

// Numbers that differ are kept as written, even if they repeat or leave gaps; a list that says 1
// throughout is counted up instead.
test.each([
  ['ranks', '1. Ann\n1. Bob\n3. Cid\n4. Dan', [1, 1, 3, 4]],
  ['with gaps', '3. Ann: 120\n5. Bob: 80\n\n9. Cid: 60', [3, 5, 9]],
  ['counted by the page', '1. a\n1. b\n1. c', [1, 2, 3]],
  ['in a quote', '> 2) a\n> 4) b', [2, 4]],
])('the numbers of a list: %s', (_, text, numbers) => {
  expect(numbersIn(text)).toEqual(numbers)
})

// Markdown takes a number of up to nine digits and a full stop for the start of a list item, so
// `42.` alone would become an empty list. Dates and quarters must stay text, although "3. Ann:
// 120" above has the same shape and stays a list.
test.each([
  ['1249582.', '<p>1249582.</p>'],
  ['42.', '<p>42.</p>'],
  ['1. a\n2. b\n\n1500.', '<ol><li><p>a</p></li><li><p>b</p></li></ol><p>1500.</p>'],
  ['- 1500.\n- 20250. *order*', '<ul><li>1500.</li><li>20250. <em>order</em></li></ul>'],
  ['3. März: 120\n5. März: 80', '<p>3. März: 120</p><p>5. März: 80</p>'],
  ['1. Quartal: **5**\n2. Quartal: 8', '<p>1. Quartal: <strong>5</strong></p><p>2. Quartal: 8</p>'],
  ['2026. március 3.: 120\n2026. március 4.: 80', '<p>2026. március 3.: 120</p><p>2026. március 4.: 80</p>'],
  ['2026. 03. 05.\n\n1. a\n1. b', '<p>2026. 03. 05.</p><ol><li><p>a</p></li><li><p>b</p></li></ol>'],
  ['- 2026. 03. 05.: 120\n- 2026. 03. 06.', '<ul><li>2026. 03. 05.: 120</li><li>2026. 03. 06.</li></ul>'],
])('a figure before a full stop is text: %s', (text, html) => {
  expect(draw(text)).toBe(html)
})

// After a dash, `>` would open a quote and a second sign another list. The figure behind it
// decides, but not alone: "> 2026 began well" goes on in a quoted second line and stays a quote,
// and "- 5 rows" stays a list item.
test.each([
  [
    '- > 100: 3\n- >= **50**: 2\n- >€5',
    '<ul><li>&gt; 100: 3</li><li>&gt;= <strong>50</strong>: 2</li><li>&gt;€5</li></ul>',
  ],
  ['+ 12 % *N*\n- 5 % S', '<p>+ 12 % <em>N</em></p><p>- 5 % S</p>'],
  ['1. - 5 % N\n2. S', '<ol><li>- 5 % N</li><li>S</li></ol>'],
  ['- 5 rows\n- 6 rows', '<ul><li>5 rows</li><li>6 rows</li></ul>'],
  [
    '- > 2026 began well\n  > in Asia.',
    '<ul><li><blockquote><p>2026 began wellin Asia.</p></blockquote></li></ul>',
  ],
  ['- > Said', '<ul><li><blockquote><p>Said</p></blockquote></li></ul>'],
])('a sign before a figure stays: %s', (text, html) => {
  expect(draw(text)).toBe(html)
})

// Markdown draws nothing for a link definition, so `[2024]: 120` would vanish from the page. An
// address or a file name as target still makes a definition.
test('a line that begins with a name in brackets stays, unless links lead to what it names', () => {
  expect(draw('Sales:\n\n[2024]: 120\n[2025]: n/a\n\n- [Best]: March')).toBe(
    '<p>Sales:</p><p>[2024]: 120</p><p>[2025]: n/a</p><ul><li>[Best]: March</li></ul>',
  )
  expect(draw('[a] and [b]\n\n[a]: https://a.test\n[b]: sales.csv')).toBe(
    '<p><a href="https://a.test">a</a> and <a href="sales.csv">b</a></p>',
  )
})

test('stars that stand for all or for a name, or multiply brackets, stay', () => {
  for (const text of ['Dear *|FNAME|*, *|CODE|*!', 'count(*) and sum(*)', 't.*, u.*', '(a+b)*(c+d)*(e+f)'])
    expect(draw(text)).toBe(`<p>${text}</p>`)
  // Real emphasis that touches a bracket must still work.
  expect(draw('*f*(x), *(net)* 5')).toBe('<p><em>f</em>(x), <em>(net)</em> 5</p>')
})

// The head has two columns, and cells beyond them would be dropped from the row. So a bar inside a
// value has to be told from one between cells; where three real cells are written, all three are
// kept, and only an empty surplus one may go.
test.each([
  ['| `a || b` *c* | 5 |', ['<code>a || b</code> <em>c</em>', '5']],
  ['| x|y | 5 |', ['x|y', '5']],
  ['| x||y | 5 |', ['x||y', '5']],
  ["| a || ' ' || b | 5 |", ['a || &#x27; &#x27; || b', '5']],
  ['| x | y | 5 |', ['x', 'y', '5']],
  ['|1|2| |', ['1', '2']],
  ['|x|y|5|', ['x', 'y', '5']],
  ['| 5` | 6` |', ['5`', '6`']],
  [String.raw`| *\|NAME\|* | 5 |`, ['*|NAME|*', '5']],
])('no cell of a table is lost: %s', (row, cells) => {
  const html = draw(`| a | b |\n|---|---|\n${row}`)
  expect([...html.matchAll(/<td>(.*?)<\/td>/g)].map(([, cell]) => cell)).toEqual(cells)
})
