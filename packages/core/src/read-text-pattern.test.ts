import { expect, test } from 'vitest'
import { readTextPattern } from './read-text-pattern'

test('marks of Markdown that are searched hold nobody up at a long row of them', () => {
  const find = (query: string, text: string) => text.match(new RegExp(readTextPattern(query), 'iu'))?.[0]
  const banner = `/${'*'.repeat(200)}/`
  expect(find('******结论', `${banner} ******结论`)).toBe('******结论')
  expect(find('*****x', banner)).toBeUndefined()
})
