import { renderToStaticMarkup } from 'react-dom/server'
import { expect, it } from 'vitest'
import { Markdown } from './Markdown'

it('shows an entry of a list with its finished block while the next one writes its code', () => {
  const list = '1. One\n   ```json\n   {"a":1}\n   ```\n2. Two\n   ```json\n   {"b":2'
  const drawn = renderToStaticMarkup(<Markdown isStreaming>{list}</Markdown>)
  // Only the first is known to be whole, and indented.
  expect(drawn).toContain('&quot;a&quot;: 1')
  expect(drawn).toContain('&quot;b&quot;:2')
})
