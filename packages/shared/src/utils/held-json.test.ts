/*
 * Fills a file through a `HeldJson`, then lets every atomic write fail as on a full disk. Adding
 * must raise and change nothing, while `shrink` falls back to writing over the old bytes in place.
 */
import { homedir } from 'node:os'
import { join } from 'node:path'
import { expect, test, vi } from 'vitest'
import { HeldJson } from './held-json'
import * as jsonFiles from './json-files'
import { diskFullError } from './storage-problems'

// The functions stay real until one is replaced, so the first change does reach the disk.
vi.mock('./json-files', { spy: true })

test('a full disk takes nothing new, and keeps nothing that was taken away', () => {
  const path = join(homedir(), 'held.json')
  const open = () =>
    new HeldJson<string[]>({
      path,
      isUsable: Array.isArray,
      parse: (stored) => (stored ?? []) as string[],
      onUnreadable: () => {},
    })
  const held = open()
  held.change(() => ['Größe', 'stopped'])
  vi.mocked(jsonFiles.atomicWriteFileSync).mockImplementation(() => {
    throw diskFullError(path)
  })
  expect(() => held.change((words) => [...words, 'new'])).toThrow('No space')
  held.shrink((words) => words.filter((word) => word !== 'stopped'))
  expect(held.get()).toEqual(['Größe'])
  // A new holder has nothing in memory and must read the file, where blanks now follow the shorter
  // JSON.
  expect(open().get()).toEqual(['Größe'])
})
