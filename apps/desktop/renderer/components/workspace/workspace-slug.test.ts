/*
 * Checks slugify against a table of names, including one of dots and slashes alone, which leaves
 * nothing.
 */
import { expect, test } from 'vitest'
import { slugify } from './workspace-slug'

test.each([
  ['  Hello__World  ', 'hello-world'],
  ['a - b', 'a-b'],
  ['Release 1.2', 'release-12'],
  ['--x--', 'x'],
  ['../..', ''],
  ['销售 数据', '销售-数据'],
])('a workspace named "%s" lies in the folder "%s"', (name, slug) => {
  expect(slugify(name)).toBe(slug)
})
