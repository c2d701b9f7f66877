/*
 * Compares MarkdownBlock, which draws a long table in parts, with ParsedMarkdown, which gets the
 * same text whole. Apart from the seams between table bodies the HTML must be equal, also when the
 * last row is unfinished, the head does not fit or a list follows. A second test checks which
 * cells count as long.
 */
import { renderToStaticMarkup } from 'react-dom/server'
import { expect, it } from 'vitest'
import { MARKDOWN_ELEMENTS } from './markdown-elements'
import { MarkdownBlock } from './MarkdownBlock'
import { ParsedMarkdown } from './ParsedMarkdown'

/**
 * The escaped pipe in each row must not be taken for the border of a cell.
 */
const ROWS = Array.from({ length: 45 }, (_, i) => `| ${i} | **b${i}** \\| c |`)

/** A long table is parsed in parts, which show as one. */
it.each([
  ['with aligned columns', ['| No | Name |', '|---:|:---|', ...ROWS]],
  ['whose last row is being written', ['| No | Name |', '|---|---|', ...ROWS, '| 46 | **op']],
  ['that is none, for its head lacks a column', ['| No |', '|---|---|', ...ROWS]],
  ['that something else ends', ['| No | Name |', '|---|---|', ...ROWS, '- one', '- two']],
])('draws a table %s as if parsed whole', (_, lines) => {
  const text = lines.join('\n')
  const whole = renderToStaticMarkup(<ParsedMarkdown text={text} elements={MARKDOWN_ELEMENTS} />)
  const drawn = renderToStaticMarkup(<MarkdownBlock text={text} />)
  expect(drawn.replaceAll('</tbody><tbody>', '')).toBe(whole)
})

it('gives long texts room in a wide table, whatever is marked in them', () => {
  // The first has 30 letters without its marks, and the second 11 Chinese ones that count as 22
  // places; both exceed 20, while the figure's 12 do not.
  const long = ['Returned **twice** by the customer', '客户要求在周末之前送达']
  const text = ['| a | b | c |', '|---|---|---|', `| ${long.join(' | ')} | 1,234,567.89 |`].join('\n')
  const drawn = renderToStaticMarkup(<MarkdownBlock text={text} />)
  expect(drawn.match(/<td( class="markdown-long-cell")?>/g)).toEqual([
    '<td class="markdown-long-cell">',
    '<td class="markdown-long-cell">',
    '<td>',
  ])
})
