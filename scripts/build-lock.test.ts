/*
 * Tests the build lock on real files in temporary folders: that a lock left by a dead process is
 * taken over, that a second taker waits for the first, and that a folder without write permission
 * gives a helpful error.
 */
import { spawnSync } from 'node:child_process'
import { chmodSync, existsSync, mkdtempSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { setTimeout as sleep } from 'node:timers/promises'
import { expect, test } from 'vitest'
import { lockBuild } from './build-lock.mjs'

test('a build waits for the one before it, but not for one that was killed', async () => {
  const file = join(mkdtempSync(join(tmpdir(), 'lock-')), 'lock')
  // `spawnSync` returns only after the process has ended, so the file names a process that no
  // longer runs.
  writeFileSync(file, String(spawnSync(process.execPath, ['--version']).pid))
  const unlock = await lockBuild(file)
  const steps: string[] = []
  const second = lockBuild(file).then((unlockSecond) => {
    steps.push('second')
    unlockSecond()
  })
  // Spans about three looks at the lock, which are 100 ms apart. A lock that failed to hold would
  // let 'second' in before 'first'.
  await sleep(300)
  steps.push('first')
  unlock()
  await second
  expect(steps).toEqual(['first', 'second'])
  // The second holder released it too, so no file may be left.
  expect(existsSync(file)).toBe(false)
})

test.skipIf(process.platform === 'win32')('who may not build is told who has to', async () => {
  const owned = mkdtempSync(join(tmpdir(), 'owned-'))
  chmodSync(owned, 0o555)
  // Root may write everywhere but into the kernel's own folders.
  const folder = process.getuid?.() === 0 ? '/sys/kernel' : owned
  await expect(lockBuild(join(folder, 'lock'))).rejects.toThrow('has to start the app once')
})
