import { expect, test } from 'vitest'
import { toReadableAddress } from './readable-address'

test.each([
  [
    'https://zh.example/wiki/%E6%95%B0%E6%8D%AE?q=%E5%80%BC%20a%2Fb',
    'https://zh.example/wiki/数据?q=值%20a%2Fb',
  ],
  // Another encoding, a hidden character, and a slash that is none.
  ['http://a.example/%CA%FD', 'http://a.example/%CA%FD'],
  ['http://a.example/%E2%80%AEx%E2%81%84y', 'http://a.example/%E2%80%AEx%E2%81%84y'],
])('%s', (url, shown) => {
  expect(toReadableAddress(url)).toBe(shown)
  expect(new URL(shown).href).toBe(url)
})
