/*
 * Checks that servers are shortened only as far as the others in the list allow.
 */
import { expect, test } from 'vitest'
import { shortPlace } from './short-place'

test('servers that differ never read alike in a list', () => {
  const list = [
    'db.shop.example:5432',
    'db.shop.example:5433',
    'dw.eu.example:5432',
    'dw.us.example:5432',
    '10.0.0.7:5432',
  ]
  const servers = list.map((text) => ({ host: text.split(':')[0]!, port: Number(text.split(':')[1]) }))
  // The first server is listed twice, which must not make it clash with itself.
  expect(servers.map((server) => shortPlace(server, [...servers, servers[0]!]))).toEqual([
    'db:5432',
    'db:5433',
    'dw.eu.example:5432',
    'dw.us.example:5432',
    '10.0.0.7',
  ])
})
