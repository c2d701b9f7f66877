import { expect, test } from 'vitest'
import { tellStructuredContent } from './structured-content'

const orders = { orders: [{ id: 7, city: 'Köln' }] }

const picture = { type: 'image', data: 'AAAA', mimeType: 'image/png' }

test.each([
  ['a text for people', ['Found 1 order'], orders, JSON.stringify(orders)],
  ['no text at all', [], { deleted: false }, '{"deleted":false}'],
  ['a text that says the same', ['Order 7 from Köln'], orders, undefined],
  ['the same as JSON, in another spelling', ['{"orders":[{"id":7,"city":"K\\u00f6ln"}]}'], orders, undefined],
  ['an id that was rounded', [], { id: 2 ** 53 }, '{"id":"about 9007199254740992"}'],
  ['nothing', ['Done'], undefined, undefined],
  ['a picture that it repeats', [], { content: [picture] }, undefined],
  ['a picture that it describes', [], { width: 7 }, '{"width":7}'],
])('beside %s, the model reads what only the record tells', (_case, texts, structured, told) => {
  expect(tellStructuredContent(texts, structured, [picture])).toBe(told)
})
