/*
 * Checks which codes and phone numbers are split off from right-to-left sentences, and that a text
 * without such letters stays whole.
 */
import { expect, test } from 'vitest'
import { splitCodes } from './split-codes'

test.each([
  ['الطلب 12-AB-7، الهاتف +971 4 555 0123.', ['12-AB-7', '+971 4 555 0123']],
  ['(04-555-0199)', []],
  ['هاتف (04-555-0199)', ['04-555-0199']],
  ['הנחה 5-10%, חדר 7-B', ['5-10%', '7-B']],
  ['סה"כ ₪980.00 - 15% = 833', []],
  ['São-Paulo؟', ['São-Paulo']],
])('finds what must keep its order in %s', (text, codes) => {
  const parts = splitCodes(text)
  // The pattern's one capturing group puts the codes at the odd places.
  expect(parts.filter((_, i) => i % 2)).toEqual(codes)
  expect(parts.join('')).toBe(text)
})
