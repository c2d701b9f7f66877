import { mkdirSync, mkdtempSync, readdirSync, utimesSync, writeFileSync } from 'node:fs'
import { homedir } from 'node:os'
import { join } from 'node:path'
import { expect, test } from 'vitest'
import { removeOldTemporaries } from './old-temporaries'

test('only what was left behind goes', async () => {
  const folder = (process.env.TMPDIR = mkdtempSync(join(homedir(), 'tmp-')))
  for (const name of ['ours-old', 'ours-fresh', 'other']) {
    mkdirSync(join(folder, name))
    writeFileSync(join(folder, name, 'file'), '')
  }
  const yesterday = new Date(Date.now() - 86_400_000)
  for (const name of ['ours-old', 'other']) utimesSync(join(folder, name), yesterday, yesterday)
  await removeOldTemporaries('ours-')
  expect(readdirSync(folder).sort()).toEqual(['other', 'ours-fresh'])
})
