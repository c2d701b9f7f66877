import { renderToStaticMarkup } from 'react-dom/server'
import { expect, it } from 'vitest'
import { Markdown } from './Markdown'

it('keeps what an entry of a list has drawn while the next one writes its code', () => {
  const table = '{"title":"Sold","columns":[{"key":"a","label":"A"}],"rows":[{"a":"5"}]}'
  const list = `1. One\n\n   \`\`\`datatable\n   ${table}\n   \`\`\`\n2. Two\n\n   \`\`\`sql\n   select`
  expect(renderToStaticMarkup(<Markdown isStreaming>{list}</Markdown>)).toContain('>Sold<')
})
