/*
 * Checks that `nameApiPath` gives the many spellings of one path a single name, and keeps apart
 * what is really another address.
 */
import { expect, test } from 'vitest'
import { nameApiPath } from './api-address'

const BASE = 'https://shop.example/v1'

test('rules and questions name the path that is asked for, however it is written', () => {
  const spellings = [
    '/orders',
    'orders',
    '/./orders',
    '/drafts/../orders',
    '/drafts/%2e%2E/orders',
    '/%6Frders',
    '/drafts/..%2Forders',
    '/drafts%2f%2E%2e/orders',
  ]
  for (const path of spellings) expect(nameApiPath(BASE, path, 'POST')).toBe('/orders')
  expect(nameApiPath(`${BASE}/`, `${BASE}/orders?page=2`, 'GET')).toBe('/orders?page=2')
  // Of other character sets, or no code at all.
  for (const query of ['?q=%CE%C4', '?q=100%'])
    expect(nameApiPath(BASE, `drafts/%2e%2e/orders${query}`, 'GET')).toBe(`/orders${query}`)
  // No pair of dots stands beside this `%2F`, so it stays encoded.
  expect(nameApiPath(BASE, '/订单/a%2Fb', 'GET')).toBe('/订单/a%2Fb')
  // The first `..` removes `drafts`, the second `v1`: outside the base, the whole address is the
  // name.
  expect(nameApiPath(BASE, '/drafts/../../admin', 'POST')).toBe('https://shop.example/admin')
})
