/*
 * Checks isProgram by extension on three platforms, and on Linux also with a real file and a
 * folder that have no extension.
 */
import { mkdirSync, writeFileSync } from 'node:fs'
import { homedir } from 'node:os'
import { join } from 'node:path'
import { expect, test } from 'vitest'
import { isProgram } from './is-program'

test('a file that the system would run is told from one that it shows', async () => {
  const script = join(homedir(), 'install')
  // With no extension, only what is on the disk can tell: the script is executable, while the
  // folder is refused for not being a file.
  writeFileSync(script, '#!/bin/sh\n', { mode: 0o755 })
  mkdirSync(join(homedir(), 'folder'))
  const cases = [
    ['win32', 'C:\\a\\Setup.EXE', true],
    ['win32', 'C:\\a\\report.xlsx', false],
    // Python's installer has them run.
    ['win32', 'C:\\a\\chart.py', true],
    ['darwin', '/a/Tool.command', true],
    ['linux', '/a/evil.desktop', true],
    ['linux', '/a/notes.txt', false],
    ['linux', script, true],
    ['linux', join(homedir(), 'folder'), false],
  ] as const
  for (const [platform, path, expected] of cases) {
    expect([path, await isProgram(path, platform)]).toEqual([path, expected])
  }
})
