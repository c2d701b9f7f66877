/*
 * Plays several builds in a temporary folder and shifts modification times into the past, since
 * retireParts tells a part's age by them.
 */
import { mkdtempSync, readdirSync, utimesSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { expect, test } from 'vitest'
import { retireParts } from './retire-parts.mjs'

test('a part that was built long ago stays for a day after it was replaced', () => {
  const folder = mkdtempSync(join(tmpdir(), 'parts-'))
  const daysAgo = (file: string, days: number) => {
    const time = new Date(Date.now() - days * 24 * 60 * 60 * 1000)
    utimesSync(join(folder, file), time, time)
  }
  const build = (...files: string[]) => {
    for (const file of files) writeFileSync(join(folder, file), '')
    retireParts(folder, files)
    return readdirSync(folder).filter((file) => file.endsWith('.mjs'))
  }
  build('a.mjs', 'b.mjs')
  for (const file of ['a.mjs', 'b.mjs']) daysAgo(file, 9)
  // The list of the build before names a.mjs, so its time is set to now and the nine days no
  // longer count.
  expect(build('b.mjs', 'c.mjs')).toEqual(['a.mjs', 'b.mjs', 'c.mjs'])
  expect(build('b.mjs', 'd.mjs')).toEqual(['a.mjs', 'b.mjs', 'c.mjs', 'd.mjs'])
  daysAgo('a.mjs', 2)
  // Only a.mjs is past the one day; c.mjs got a new time in the build before.
  expect(build('b.mjs', 'd.mjs')).toEqual(['b.mjs', 'c.mjs', 'd.mjs'])
})
