/*
 * Checks that the pattern matches a folder inside JSON text only where its name really ends.
 */
import { expect, test } from 'vitest'
import { folderInJson } from './folder-in-json'

test('a folder is found, but none whose name begins like it', () => {
  const json = JSON.stringify([
    '/s/1-销售',
    '/s/1-销售/a.md',
    '/s/1-销售分析/a.md',
    '/s/1-销售-2',
    '见 /s/1-销售。',
  ])
  expect(json.replace(folderInJson('/s/1-销售'), 'X')).toBe(
    '["X","X/a.md","/s/1-销售分析/a.md","/s/1-销售-2","见 X。"]',
  )
  // JSON doubles the backslashes, and the parentheses must not act as a group.
  expect(JSON.stringify('C:\\s (1)\\a').replace(folderInJson('C:\\s (1)'), 'X')).toBe('"X\\\\a"')
})
