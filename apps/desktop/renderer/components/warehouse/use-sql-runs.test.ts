/*
 * Checks which tabs lose their rows when a limit is passed.
 */
import { expect, test } from 'vitest'
import { letGoOfOldRows, type ResultTab } from './use-sql-runs'

test('large old results make room for new ones, and the newest stays whatever its size', () => {
  const tabs = [50, 1, 30, 200].map((size, id): ResultTab => {
    const rows = Array.from({ length: size }, () => ({ a: 1 }))
    return { id, place: '', sql: '', timestamp: '', day: '', columns: ['a'], rows }
  })
  const sizes = (most: number, given = tabs) => letGoOfOldRows(given, most).map(({ rows }) => rows.length)
  expect(sizes(100)).toEqual([0, 0, 0, 200])
  // Counted from the newest, 30 and 1 make 31; another 50 would pass 40, so only that tab is
  // emptied.
  expect(sizes(40, tabs.slice(0, 3))).toEqual([0, 1, 30])
  expect(sizes(1000)).toEqual([50, 1, 30, 200])
})
