/*
 * Draws links through Markdown and reads the anchors and addresses out of the HTML.
 */
import { renderToStaticMarkup } from 'react-dom/server'
import { expect, test } from 'vitest'
import { Markdown } from './Markdown'

test('a badge in a link leads to one place only', () => {
  const drawn = renderToStaticMarkup(
    <Markdown>{'[![npm](https://a.example/b.svg)](https://b.example)'}</Markdown>,
  )
  // The match lists every anchor, so a second one around the picture would fail here.
  expect(drawn.match(/<a [^>]*/g)).toEqual(['<a href="https://b.example" title="https://b.example"'])
})

test('an address may end in underscores, unless they end words in italics', () => {
  const draw = (text: string) => renderToStaticMarkup(<Markdown>{text}</Markdown>).match(/href="[^"]*"|<em>/g)
  // The full stop after a__ ends the sentence and stays out of the address.
  expect(draw('https://a.example/?key=Cj0_x_ and https://b.example/a__.')).toEqual([
    'href="https://a.example/?key=Cj0_x_"',
    'href="https://b.example/a__"',
  ])
  // Here the last underscore closes the italics begun before the first word, so the address ends
  // at x.
  expect(draw('_see https://a.example/x_')).toEqual(['<em>', 'href="https://a.example/x"'])
})
