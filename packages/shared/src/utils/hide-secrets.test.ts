import { expect, test } from 'vitest'
import { hideSecrets } from './hide-secrets'

const SECRET = `p~a s"s/!`

test.each([
  SECRET,
  encodeURIComponent(SECRET),
  new URLSearchParams({ client_secret: SECRET }).toString(),
  JSON.stringify({ error: `Not known: ${SECRET}` }),
])('a secret is hidden in %s', (text) => {
  expect(hideSecrets(text, [SECRET])).toMatch(/\*\*\*"?}?$/)
})
