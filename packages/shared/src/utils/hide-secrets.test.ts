/*
 * Checks that secrets vanish from texts and from bytes in the different spellings in which a
 * server may repeat them.
 */
import { expect, test } from 'vitest'
import { hideKeys, hideSecrets } from './hide-secrets'

/**
 * The space becomes %20 in an address but + in a form, and the quote gets a backslash in JSON.
 */
const SECRET = `p~a s"s/!`

test.each([
  SECRET,
  encodeURIComponent(SECRET),
  new URLSearchParams({ client_secret: SECRET }).toString(),
  JSON.stringify({ error: `Not known: ${SECRET}` }),
])('a secret is hidden in %s', (text) => {
  expect(hideSecrets(text, [SECRET])).toMatch(/\*\*\*"?}?$/)
})

test('a key is hidden in data also where an address repeats it, and nothing else changes there', () => {
  const key = 'tür/0123456789+abcdef=='
  // Its 23 characters are more than the 16 that `hideKeys` asks for.
  const data = Buffer.from(`ü ${key} https://shop.example/?page=2&key=${encodeURIComponent(key)}`)
  expect(hideKeys(data, [key]).toString()).toBe('ü *** https://shop.example/?page=2&key=***')
})
