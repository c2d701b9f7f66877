/*
 * Tests that removeOldFiles goes by age, with one file made to look two days old and one just
 * saved.
 */
import { existsSync, utimesSync } from 'node:fs'
import { dirname } from 'node:path'
import { expect, test } from 'vitest'
import { removeOldFiles, saveInboundFile } from './inbound-files'

test('files are removed a day after they came', async () => {
  // One name tries to leave the folder, the other is over 600 bytes long; saving must cope with
  // both.
  const [old, fresh] = await Promise.all(
    ['../a.txt', `${'长'.repeat(200)}.txt`].map((name) => saveInboundFile(Buffer.from(name), name)),
  )
  const twoDaysAgo = new Date(Date.now() - 2 * 24 * 60 * 60_000)
  // The age is that of the file's own folder, not of the file.
  utimesSync(dirname(old!), twoDaysAgo, twoDaysAgo)
  await removeOldFiles()
  expect([old!, fresh!].map(existsSync)).toEqual([false, true])
})
