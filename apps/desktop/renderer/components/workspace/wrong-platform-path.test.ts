/*
 * Checks isWrongPlatformPath in both directions, for servers with slash paths and with drive
 * letters.
 */
import { expect, test } from 'vitest'
import { isWrongPlatformPath } from './wrong-platform-path'

// A bare "C:" doesn't count as a Windows path, and without a server path nothing is wrong.
test.each([
  ['C:\\Users', '/home/user', true],
  ['c:/data', '/home/user', true],
  ['\\\\host\\share', '/home/user', true],
  ['C:', '/home/user', false],
  ['/srv/data', '/home/user', false],
  ['/srv/data', 'C:\\Users\\user', true],
  ['D:\\data', 'C:\\Users\\user', false],
  ['/srv/data', undefined, false],
])('%s is wrong for the server of %s: %s', (path, serverPath, isWrong) =>
  expect(isWrongPlatformPath(path, serverPath)).toBe(isWrong),
)
