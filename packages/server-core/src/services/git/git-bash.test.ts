/*
 * Tests how a path is recognised by its name, and then how it is looked up on disk. The second
 * test depends on its order: the path is absent first, then a file.
 */
import { mkdirSync, writeFileSync } from 'node:fs'
import { homedir } from 'node:os'
import { join } from 'node:path'
import { expect, test } from 'vitest'
import { isGitBashExecutablePath, validateGitBashPath } from './git-bash'

test.each([
  ['C:\\Program Files\\Git\\bin\\bash.exe', true],
  ['/tmp/git/bin/BASH.EXE ', true],
  ['/tmp/git/bin/sh.exe', false],
  ['/tmp/mybash.exe', false],
])('%s names Git Bash: %s', (path, expected) => {
  expect(isGitBashExecutablePath(path)).toBe(expected)
})

test('the program must be there', async () => {
  const path = join(homedir(), 'bash.exe')
  expect(await validateGitBashPath(path)).toMatchObject({
    error: 'File does not exist at the specified path',
  })
  // An empty file is enough, since the content isn't read; the spaces around the path are gone
  // from the result.
  writeFileSync(path, '')
  expect(await validateGitBashPath(` ${path} `)).toEqual({ valid: true, path })
  mkdirSync(join(homedir(), 'folder', 'bash.exe'), { recursive: true })
  expect(await validateGitBashPath(join(homedir(), 'folder', 'bash.exe'))).toMatchObject({
    error: 'Path must point to a file',
  })
})
