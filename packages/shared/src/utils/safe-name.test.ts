/*
 * Checks that names made fit for a folder or an identifier stay distinct, within the length limit
 * and free of forbidden signs, and that a name already allowed is left as it is.
 */
import { expect, test } from 'vitest'
import { makeSafeName, toFolderName } from './safe-name'

test('names stay apart, readable and short, whatever script they are in', () => {
  const names = [
    'sales',
    '财务',
    '人事',
    '财 务',
    '财-务',
    '/home/me/财务',
    '/home/me/人事',
    `${'长'.repeat(80)}a`,
    `${'长'.repeat(80)}b`,
  ]
  const folders = names.map(toFolderName)
  expect(new Set(folders).size).toBe(names.length)
  expect(folders.slice(0, 3)).toEqual(names.slice(0, 3))
  expect(folders.filter((name) => name.length > 60 || name.includes('/'))).toEqual([])

  const place = { forbidden: /[^A-Za-z0-9_-]/g, joint: '_', maxLength: 64 } as const
  const tools = ['mcp__orders__查询', 'mcp__orders__删除', 'mcp__jira__issues.list', 'mcp__jira__issues_list']
  const safe = tools.map((name) => makeSafeName(name, place))
  expect(new Set(safe).size).toBe(tools.length)
  expect(safe.every((name) => /^[\w-]{1,64}$/.test(name))).toBe(true)
  // This one is allowed as it stands. Its twin with a dot would read the same, and differs only by
  // the hash added to it.
  expect(safe.at(-1)).toBe(tools.at(-1))
})
