/*
 * Checks order, duplicates, blanks and the limit on plain arrays, without touching storage.
 */
import { expect, test } from 'vitest'
import { addPathToRecentWorkingDirs, removePathFromRecentWorkingDirs } from './working-directory-history'

test('the latest folder stands first, each one once, and the oldest goes', () => {
  expect(addPathToRecentWorkingDirs(['/a', '/b', '/c'], ' /b ')).toEqual(['/b', '/a', '/c'])
  expect(addPathToRecentWorkingDirs(['/a'], '  ')).toEqual(['/a'])
  const many = Array.from({ length: 25 }, (_, i) => `/${i}`)
  // With 25 folders remembered, a new one makes 26, so "/24" at the end falls out.
  expect(addPathToRecentWorkingDirs(many, '/new')).toEqual(['/new', ...many.slice(0, 24)])
  expect(removePathFromRecentWorkingDirs(['/a', '/b'], '/b')).toEqual(['/a'])
})
