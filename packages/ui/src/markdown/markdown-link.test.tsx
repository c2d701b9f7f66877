import { renderToStaticMarkup } from 'react-dom/server'
import { expect, test } from 'vitest'
import { Markdown } from './Markdown'

test('a badge in a link leads to one place only', () => {
  const drawn = renderToStaticMarkup(
    <Markdown>{'[![npm](https://a.example/b.svg)](https://b.example)'}</Markdown>,
  )
  expect(drawn.match(/<a [^>]*/g)).toEqual(['<a href="https://b.example" title="https://b.example"'])
})
