/*
 * Checks that an answer passed through `hideInAnswer` and then `readToolResult` no longer shows
 * the key.
 */
import { expect, test } from 'vitest'
import { hideInAnswer } from './hide-access-keys'
import { readToolResult } from './tool-result'

test('a key that a server tells as a text and again as a record is hidden in both', () => {
  const said = 'SHOP_TOKEN=a-token-that-nobody-guesses'
  const resource = { uri: 'shop://settings', text: said }
  const answer = {
    content: [
      { type: 'text' as const, text: said },
      { type: 'resource' as const, resource },
    ],
    structuredContent: { result: said },
  }
  const hidden = hideInAnswer(answer, { env: { SHOP_TOKEN: 'a-token-that-nobody-guesses' } })
  // Three places hold the text but two lines come out; `SHOP_TOKEN=` stays, since only the
  // variable's value is hidden.
  expect(readToolResult(hidden, 'tell', '').text).toBe('SHOP_TOKEN=***\nSHOP_TOKEN=***')
})
