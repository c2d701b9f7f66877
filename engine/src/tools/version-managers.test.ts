/*
 * Sets up a nodenv folder below the home directory and checks where `withProjectVersions` puts the
 * shims folder a second time, and when it hands back the very object it was given.
 */
import { mkdirSync, writeFileSync } from 'node:fs'
import { homedir } from 'node:os'
import { dirname, join } from 'node:path'
import { expect, test } from 'vitest'
import { withProjectVersions } from './version-managers'

test('agents get the Node that a project asks for, where the app was started by a shim', () => {
  const manager = join(homedir(), '.nodenv')
  const shims = join(manager, 'shims')
  mkdirSync(shims, { recursive: true })
  // An empty file is enough: a folder counts as shims only if there is a `node` in it.
  writeFileSync(join(shims, 'node'), '')
  const chosen = join(manager, 'versions/20.20.2/bin')
  const own = dirname(process.execPath)
  const pathFrom = (...folders: string[]) => withProjectVersions({ PATH: folders.join(':') }).PATH?.split(':')

  expect(pathFrom('/venv/bin', chosen, shims, '/bin')).toEqual(['/venv/bin', shims, chosen, shims, '/bin'])
  // Where the manager leaves it to the system's Node.
  expect(pathFrom(own, shims, own)).toEqual([shims, own, shims, own])
  expect(withProjectVersions({ PATH: `${chosen}:${shims}`, NODENV_VERSION: '20.20.2' })).not.toHaveProperty(
    'NODENV_VERSION',
  )
  // The terminal's own order, with a version that the user has chosen there.
  const untouched = { PATH: `${shims}:${own}`, NODENV_VERSION: '18.20.8' }
  // The app's own folder stands at 1, behind the shims at 0, so nothing is put in and
  // NODENV_VERSION stays.
  expect(withProjectVersions(untouched)).toBe(untouched)
  expect(pathFrom(own, shims)).toEqual([own, shims])
})
