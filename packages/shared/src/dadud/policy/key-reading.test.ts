/*
 * Runs `readsKeys` on whole command lines, against real folders, files and links made in the home
 * folder, and checks its yes or no.
 */
import { mkdirSync, mkdtempSync, symlinkSync, writeFileSync } from 'node:fs'
import { homedir } from 'node:os'
import { join } from 'node:path'
import { afterEach, expect, test, vi } from 'vitest'
import { readsKeys } from './key-reading'

const home = homedir()
const project = mkdtempSync(join(home, 'project-'))
// Throws if the folder exists, so the home folder must start without one.
mkdirSync(join(home, '.ssh'))

afterEach(() => void vi.restoreAllMocks())

const reads = (line: string, folders = [project]) =>
  readsKeys({ commands: [line.split(' ')], inputs: [] }, new Set(folders))

test.each([
  ['Get-Content ~/.s*/id_rsa', true],
  ['Get-Content ~/.ssh/*', true],
  ['Get-ChildItem ~ -Recurse', true],
  ['ls -r ~', true],
  ['Get-ChildItem ~', false],
  ['Get-ChildItem -Recurse *.sql', false],
  ['Get-Content ~/docs/*.txt', false],
])('in PowerShell, %s may print keys: %s', (line, expected) => {
  // The platform is read while `readsKeys` runs, so a mocked getter is enough. Unless it is
  // restored after each test, the later wildcard tests would take the PowerShell branch.
  vi.spyOn(process, 'platform', 'get').mockReturnValue('win32')
  expect(reads(line)).toBe(expected)
})

test('a line that names more than can be looked at in short time may print keys', () => {
  const line = `echo${Array.from({ length: 100 }, (_, i) => ` b${i}`).join('')}`
  expect(reads(line)).toBe(false)
  // Each relative word is tried in each folder: 60 times 100 makes 6000 paths, more than
  // MOST_FILES.
  expect(
    reads(
      line,
      Array.from({ length: 60 }, (_, i) => join(project, `${i}`)),
    ),
  ).toBe(true)
})

test('a wildcard in a folder of many files prints keys only where a link leads to them', () => {
  const folder = mkdtempSync(join(home, 'export-'))
  for (let i = 0; i < 6000; i++) writeFileSync(join(folder, `${i}.csv`), '')
  expect(reads('cat *.csv', [folder])).toBe(false)
  // The link's own name has to match `*.csv` to be found.
  symlinkSync(join(home, '.ssh'), join(folder, 'a.csv'))
  expect(reads('cat *.csv', [folder])).toBe(true)
})
