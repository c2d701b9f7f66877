/*
 * Renders short texts with the whole list of PLUGINS, so a clash between two of them would show
 * here as well.
 */
import { createElement } from 'react'
import { renderToStaticMarkup } from 'react-dom/server'
import ReactMarkdown from 'react-markdown'
import { expect, test } from 'vitest'
import { PLUGINS } from './block-options'

// Blanks in a path come out as %20, while code and "(see below)", which has no file ending, stay
// as written.
test.each([
  [
    'See [it](my docs/a b.md), **[x](a (1).csv)**',
    'See <a href="my%20docs/a%20b.md">it</a>, <strong><a href="a%20(1).csv">x</a></strong>',
  ],
  ['![图](输出 图/a.png)', '<img src="%E8%BE%93%E5%87%BA%20%E5%9B%BE/a.png" alt="图"/>'],
  ['`[it](a b.md)` and [1](see below)', '<code>[it](a b.md)</code> and [1](see below)'],
])('%s', (text, html) => {
  expect(renderToStaticMarkup(createElement(ReactMarkdown, { remarkPlugins: PLUGINS }, text))).toContain(
    `<p>${html}</p>`,
  )
})
