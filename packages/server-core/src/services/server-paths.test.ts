/*
 * Tries the path checks for Linux and Windows on whichever system runs the tests: the platform and
 * the status lookup are passed in, so the disk isn't read.
 */
import { expect, test } from 'vitest'
import { isValidWorkingDirectory, isValidWorkspaceRootPath, validatePathFormat } from './server-paths'

// An undefined reason means valid, otherwise it is a part of the refusal. A bare C: is refused on
// both systems, on Linux as a drive path, on Windows for its missing slash.
test.each([
  ['linux', ' /data ', undefined],
  ['linux', '', 'Path is required.'],
  ['linux', 'C:\\data', 'Windows drive path'],
  ['linux', 'C:', 'Windows drive path'],
  ['linux', '\\\\server\\share', 'UNC path'],
  ['linux', 'data', 'must be absolute (start with /)'],
  ['win32', 'C:/data', undefined],
  ['win32', '\\\\server\\share', undefined],
  ['win32', '/data', 'Unix path'],
  ['win32', 'C:', 'absolute Windows path'],
] as const)('on %s, %j: %s', (platform, path, reason) => {
  const check = validatePathFormat(path, platform)
  if (reason === undefined) expect(check.valid).toBe(true)
  else expect(check).toEqual({ valid: false, reason: expect.stringContaining(reason) })
})

/**
 * True is a folder, false a file; what isn't listed doesn't exist.
 */
const entries: Record<string, boolean> = { '/': true, '/data': true, '/data/file': false, 'C:\\': true }
const readStatus = (path: string) =>
  path in entries ? { isDirectory: () => entries[path] === true } : undefined

// For /data/new/one the workspace check climbs past the missing /data/new to the folder /data; for
// /data/file/new/one it ends at a file.
test.each([
  ['/data', true, true],
  ['/data/file', 'Not a directory: /data/file', 'Not a directory: /data/file'],
  ['/data/new/one', 'Directory not found: /data/new/one', true],
  [
    '/data/file/new/one',
    'Directory not found: /data/file/new/one',
    'Parent path is not a directory: /data/file',
  ],
] as const)('%s as a working folder: %s, as a workspace: %s', (path, working, workspace) => {
  const outcome = (expected: true | string) =>
    expected === true ? { valid: true } : { valid: false, reason: expected }
  expect(isValidWorkingDirectory(path, 'linux', readStatus)).toEqual(outcome(working))
  expect(isValidWorkspaceRootPath(path, 'linux', readStatus)).toEqual(outcome(workspace))
})

test('a workspace’s parents are looked for by the server’s own rules', () => {
  expect(isValidWorkspaceRootPath('C:\\new\\one', 'win32', readStatus).valid).toBe(true)
  // The climb ends at the drive's root, which is its own parent, so the reason names that and not
  // the path asked for.
  const reason = 'Parent directory not found: D:\\'
  expect(isValidWorkspaceRootPath('D:\\new\\one', 'win32', readStatus)).toEqual({ valid: false, reason })
})
