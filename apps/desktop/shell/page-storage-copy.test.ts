/*
 * Plays four starts in a row on one profile, each with a freshly written store, and checks what
 * the store holds after the copy step.
 */
import { mkdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs'
import { homedir } from 'node:os'
import { join } from 'node:path'
import { expect, test } from 'vitest'
import { keepPageStorage } from './page-storage-copy'

test('what pages had stored comes back once the browser has deleted it', () => {
  const profile = join(homedir(), 'profile')
  const folder = join(profile, 'Default/Local Storage/leveldb')
  const startWith = (log: string) => {
    rmSync(folder, { recursive: true, force: true })
    mkdirSync(folder, { recursive: true })
    writeFileSync(join(folder, '000003.log'), log)
    keepPageStorage(profile)
    return readFileSync(join(folder, '000003.log'), 'utf8')
  }
  keepPageStorage(profile)
  const [former, later] = ['select 1;'.repeat(50), 'select 2;'.repeat(50)]
  // The order matters: 450 bytes count as content and renew the copy, while the 9 of "VERSION 1"
  // count as empty and bring back the latest copy.
  expect([former, later, 'VERSION 1', 'VERSION 1'].map(startWith)).toEqual([former, later, later, later])
})
