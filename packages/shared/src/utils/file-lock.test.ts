/*
 * Tests the lock with real files: several processes that count in one file, and locks left behind
 * in various states. The age of a lock is set through its file time or the time written in it, so
 * that the tests needn't wait out the limits. Most locks here are written by hand, as `number id
 * place time start`, often with only the first fields.
 */
import { execFile, spawn } from 'node:child_process'
import {
  existsSync,
  mkdirSync,
  mkdtempSync,
  openSync,
  readdirSync,
  readFileSync,
  utimesSync,
  writeFileSync,
} from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { promisify } from 'node:util'
import { buildSync } from 'esbuild'
import { expect, test, vi } from 'vitest'
import { withFileLockSync } from './file-lock'
import { getProcessStart, isProcessRunning, processPlace } from './process-running'

// Keeps the real functions, but lets the last test replace `openSync`.
vi.mock('node:fs', { spy: true })

const folder = mkdtempSync(join(tmpdir(), 'file-lock-'))

test('processes that change one file at the same time lose none of the changes', async () => {
  const path = join(folder, 'count.txt')
  writeFileSync(path, '0')
  const program = join(folder, 'count.mjs')
  buildSync({
    stdin: {
      contents: `
        import { readFileSync, writeFileSync } from 'node:fs'
        import { withFileLockSync } from './file-lock'
        const path = ${JSON.stringify(path)}
        for (let i = 0; i < 50; i++) {
          withFileLockSync(path, () => writeFileSync(path, String(Number(readFileSync(path, 'utf8')) + 1)))
        }`,
      resolveDir: import.meta.dirname,
    },
    bundle: true,
    platform: 'node',
    format: 'esm',
    outfile: program,
  })
  // Three processes add 1 fifty times each. Had two of them read the same number, the sum would be
  // below 150.
  await Promise.all([1, 2, 3].map(() => promisify(execFile)(process.execPath, [program])))
  expect(readFileSync(path, 'utf8')).toBe('150')
})

test('a lock left by a process that is gone holds nobody up, and one that fails lets go', () => {
  const path = join(folder, 'left.txt')
  writeFileSync(`${path}.lock`, '999999999 left')
  // The inner call finds the lock held by this process and just runs its work. The error passes
  // through both, and the outer one removes the file.
  expect(() =>
    withFileLockSync(path, () =>
      withFileLockSync(path, () => {
        throw new Error('failed')
      }),
    ),
  ).toThrow('failed')
  expect(existsSync(`${path}.lock`)).toBe(false)
})

test('a process of a container or another machine keeps its lock, though its number is unknown here', () => {
  const lock = join(folder, 'shared.txt.lock')
  writeFileSync(lock, '999999999 left elsewhere')
  // With no time in the lock, its file time counts. Whether the holder runs can't be told, so the
  // lock falls after 5 seconds, about 300 ms from now.
  const begin = Date.now() - 4700
  utimesSync(lock, begin / 1000, begin / 1000)
  withFileLockSync(join(folder, 'shared.txt'), () => expect(Date.now() - begin).toBeGreaterThan(4990))
})

test.runIf(process.platform === 'linux')(
  'a process that the drive holds up keeps its lock while it lives',
  () => {
    const path = join(folder, 'slow.txt')
    const pid = spawn('sleep', ['0.3']).pid!
    // Ten seconds are more than the 5 allowed to a holder of unknown state, but less than the 30
    // after which any lock falls. Only the living process keeps this one.
    const begin = Date.now() - 10_000
    writeFileSync(`${path}.lock`, `${pid} held ${processPlace} ${begin} ${getProcessStart(pid)}`)
    withFileLockSync(path, () => expect(isProcessRunning(pid)).toBe(false))
  },
)

test('neither a folder in the lock’s place nor a clock that was put back holds anybody up for ever', () => {
  const path = join(folder, 'odd.txt')
  // A folder can't be read as a lock, so it has no known owner and is judged by its time. A day
  // ahead is beyond the minute allowed between two clocks.
  mkdirSync(`${path}.lock`)
  const later = Date.now() / 1000 + 24 * 60 * 60
  utimesSync(`${path}.lock`, later, later)
  expect(withFileLockSync(path, () => 'done')).toBe('done')
  // The number belongs to another process by now.
  writeFileSync(`${path}.lock`, `${process.ppid} left`)
  // The parent process does run, so without the date in the future this lock would hold for
  // longer.
  utimesSync(`${path}.lock`, later, later)
  // Nor does one that was killed while it took such a lock away.
  writeFileSync(`${path}.lock.removal`, '')
  // The old removal mark goes in the first round, the lock itself in the next.
  utimesSync(`${path}.lock.removal`, 0, 0)
  expect(withFileLockSync(path, () => 'done')).toBe('done')
  expect(readdirSync(folder).filter((name) => name.startsWith('odd'))).toEqual([])
})

test.skipIf(process.platform === 'win32')(
  'a left lock that can’t be taken away is an error, not a wait for ever',
  () => {
    // With what the lock is renamed to, the name is too long.
    const path = join(folder, 'x'.repeat(250))
    // With `.lock` the name has 255 bytes, the most that common file systems take. `.removal`
    // makes it too long, and that error is passed on at once.
    writeFileSync(`${path}.lock`, '999999999 left')
    expect(() => withFileLockSync(path, () => 'done')).toThrow('ENAMETOOLONG')
  },
)

test('a folder to which Windows lets nobody write is an error, not a wait for ever', () => {
  // On Windows, EPERM may mean a deletion still under way, so opening is tried again for a second
  // before the error is thrown.
  vi.spyOn(process, 'platform', 'get').mockReturnValue('win32')
  const refused = Object.assign(new Error('refused'), { code: 'EPERM' })
  vi.mocked(openSync).mockImplementation(() => {
    throw refused
  })
  expect(() => withFileLockSync(join(folder, 'read-only.txt'), () => 'done')).toThrow(refused)
})
