/*
 * Runs a table of cases through tellStructuredContent: each pairs the texts of a result with its
 * structured record and gives the JSON expected back, or undefined where the blocks already tell
 * everything.
 */
import { expect, test } from 'vitest'
import { tellStructuredContent } from './structured-content'

const orders = { orders: [{ id: 7, city: 'Köln' }] }

const picture = { type: 'image', data: 'AAAA', mimeType: 'image/png' }

test.each([
  ['a text for people', ['Found 1 order'], orders, JSON.stringify(orders)],
  ['figures like its own', ['12 orders on 2026-01-03'], { open: 1, sent: 3 }, '{"open":1,"sent":3}'],
  ['no text at all', [], { deleted: false }, '{"deleted":false}'],
  ['a count of what should be a record', ['Found 1 order'], [{ id: 7 }], '[{"id":7}]'],
  ['a text that says the same', ['Order 7 from Köln'], orders, undefined],
  ['the same as JSON, in another spelling', ['{"orders":[{"id":7,"city":"K\\u00f6ln"}]}'], orders, undefined],
  ['an id that was rounded', [], { id: 2 ** 53 }, '{"id":"about 9007199254740992"}'],
  ['nothing', ['Done'], undefined, undefined],
  ['a picture that it repeats', [], { content: [picture] }, undefined],
  ['a picture that it describes', [], { width: 7 }, '{"width":7}'],
])('beside %s, the model reads what only the record tells', (_case, texts, structured, told) => {
  // The picture comes first in each case, so its strings count as told: a record that repeats it
  // yields undefined, while the width 7 stands in no block and comes back.
  const blocks = [picture, ...texts.map((text) => ({ type: 'text', text }))]
  expect(tellStructuredContent(blocks, structured)).toBe(told)
})
