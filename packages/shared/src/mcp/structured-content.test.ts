import { expect, test } from 'vitest'
import { tellStructuredContent } from './structured-content'

const orders = { orders: [{ id: 7, city: 'Köln' }] }

test.each([
  ['a text for people', ['Found 1 order'], orders, JSON.stringify(orders)],
  ['no text at all', [], { deleted: false }, '{"deleted":false}'],
  ['a text that says the same', ['Order 7 from Köln'], orders, undefined],
  ['the same as JSON, in another spelling', ['{"orders":[{"id":7,"city":"K\\u00f6ln"}]}'], orders, undefined],
  ['an id that was rounded', [], { id: 2 ** 53 }, '{"id":"about 9007199254740992"}'],
  ['nothing', ['Done'], undefined, undefined],
])('beside %s, the model reads what only the record tells', (_case, texts, structured, told) => {
  expect(tellStructuredContent(texts, structured)).toBe(told)
})
