/*
 * Runs the clean-up on a temporary folder of its own and checks that an entry goes only when
 * prefix, age and owner all fit.
 */
import { mkdirSync, mkdtempSync, readdirSync, utimesSync, writeFileSync } from 'node:fs'
import { homedir } from 'node:os'
import { join } from 'node:path'
import { expect, test, vi } from 'vitest'
import { removeOldTemporaries } from './old-temporaries'

test('only what was left behind goes', async () => {
  const folder = (process.env.TMPDIR = mkdtempSync(join(homedir(), 'tmp-')))
  for (const name of ['ours-old', 'ours-fresh', 'other']) {
    mkdirSync(join(folder, name))
    writeFileSync(join(folder, name, 'file'), '')
  }
  const yesterday = new Date(Date.now() - 86_400_000)
  // This has to follow the writing, since a new file in a folder renews the folder's modification
  // time.
  for (const name of ['ours-old', 'other']) utimesSync(join(folder, name), yesterday, yesterday)
  if (process.getuid) {
    // The entry's owner now differs from the user this process reports.
    const asAnother = vi.spyOn(process, 'getuid').mockReturnValue(process.getuid() + 1)
    await removeOldTemporaries('ours-')
    asAnother.mockRestore()
    expect(readdirSync(folder)).toContain('ours-old')
  }
  await removeOldTemporaries('ours-')
  expect(readdirSync(folder).sort()).toEqual(['other', 'ours-fresh'])
})
