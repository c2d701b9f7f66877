/*
 * Checks how briefly a data source can be told from the others it is listed with: each expectation
 * depends on the whole list given, not on the source alone.
 */
import { expect, test } from 'vitest'
import { clearName, shortPlace } from './short-place'

/** Each with a name of its own, unless one is given. */
const toSources = (places: string[], name?: string) =>
  places.map((place, i) => {
    // A place is written as user@host:port/database; one that doesn't fit raises here.
    const [, user = '', host = '', port = '', database = ''] = /(.+)@(.+):(\d+)\/(.+)/.exec(place)!
    return { id: String(i), name: name ?? place, user, host, port: Number(port), database }
  })

test('data sources that differ never read alike in a list', () => {
  const servers = toSources([
    'me@db.shop.example:5432/shop',
    'me@db.shop.example:5433/shop',
    'me@dw.eu.example:5432/shop',
    'me@dw.us.example:5432/shop',
    'me@10.0.0.7:5432/shop',
    'me@10.0.0.7:5432/logs',
  ])
  // The two "db" servers differ by port, so it is shown. Both "dw" hosts begin alike and are given
  // in full, and an address is not cut at its first dot.
  expect(servers.map((server) => shortPlace(server, servers))).toEqual([
    'db:5432',
    'db:5433',
    'dw.eu.example:5432',
    'dw.us.example:5432',
    '10.0.0.7',
    '10.0.0.7',
  ])
  const namesakes = toSources(
    ['me@a.example:5432/shop', 'me@b.example:5432/shop', 'me@b.example:5432/logs'],
    'Shop',
  )
  // Two of the namesakes share host b, so user and database are added for them; for the first, the
  // host is enough.
  expect(namesakes.map((source) => clearName(source, [...servers, ...namesakes]))).toEqual([
    'Shop (a)',
    'Shop (me@b/shop)',
    'Shop (me@b/logs)',
  ])
  // Nothing else in this list is called "Shop", so the name stands alone.
  expect(clearName(namesakes[0]!, servers)).toBe('Shop')
})
