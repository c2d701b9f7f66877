/*
 * Checks that each leading ".." drops one part of the folder, that whole paths ignore it, and that
 * a slash joins the rest, also behind backslashes.
 */
import { expect, test } from 'vitest'
import { resolveBlockPath } from './named-file'

test.each([
  ['a.csv', '/data/docs/', '/data/docs/a.csv'],
  ['./图/a.png', '/data/docs', '/data/docs/图/a.png'],
  ['../../a.md', '/data/docs', '/a.md'],
  ['..\\a.md', 'C:\\data\\docs', 'C:\\data/a.md'],
  ['/tmp/a.csv', '/data', '/tmp/a.csv'],
  ['C:\\a.csv', '/data', 'C:\\a.csv'],
  ['a.csv', undefined, 'a.csv'],
])('%s in %s is %s', (path, folder, whole) => expect(resolveBlockPath(path, folder)).toBe(whole))
