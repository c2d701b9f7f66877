/*
 * Runs the stored JSON functions on real files in a fresh folder for each test. A damaged file
 * gives way to its last good copy and is kept beside the new one when replaced, while a missing
 * file counts as empty, whatever copy remains.
 */
import { isRecord } from '@lumet/core/is-record'
import { mkdirSync, mkdtempSync, readdirSync, readFileSync, rmSync, statSync, writeFileSync } from 'node:fs'
import { homedir } from 'node:os'
import { dirname, join } from 'node:path'
import { beforeEach, expect, test, vi } from 'vitest'
import { removeWithCopy } from './good-copy'
import { onStorageProblem } from './storage-problems'
import { loadStoredJson, peekStoredJson, replaceStoredJson, writeOverDamaged } from './stored-json'

let path: string
beforeEach(() => {
  path = join(mkdtempSync(join(homedir(), 'stored-')), 'a.json')
})

const load = () => loadStoredJson<Record<string, number>>(path, isRecord, { keepsCopy: true })

// The last case is valid JSON, so only the store's own check can refuse it.
test.each(['', '\0'.repeat(9), '{"a":', '[]'])(
  'what was stored last still counts when the file holds %j',
  (damaged) => {
    const tell = vi.fn()
    const stop = onStorageProblem(tell)
    replaceStoredJson(path, { a: 1 }, isRecord, { keepsCopy: true })
    replaceStoredJson(path, { a: 2 }, isRecord, { keepsCopy: true })
    writeFileSync(path, damaged)
    expect(load()).toEqual({ a: 2 })
    // Loading only falls back to the copy; the damaged file is set aside and reported when it is
    // replaced.
    expect(tell).not.toHaveBeenCalled()

    replaceStoredJson(path, { ...load(), b: 3 }, isRecord, { keepsCopy: true })
    expect(load()).toEqual({ a: 2, b: 3 })
    const keptAs = `${path}.damaged`
    expect(tell).toHaveBeenCalledExactlyOnceWith({ kind: 'damaged', path, keptAs, isRestored: true })
    expect(readFileSync(keptAs, 'utf8')).toBe(damaged)
    stop()
  },
)

test.each([loadStoredJson, peekStoredJson])('what others wrote counts, too, once it was read', (read) => {
  const look = () => read(path, isRecord, { keepsCopy: true })
  // Each look renews the copy, so the second leaves 2 there for the cut-off text below.
  for (const text of ['{"a": 1}', '{"a": 2}']) {
    writeFileSync(path, text)
    look()
  }
  writeFileSync(path, '{"a": 3')
  expect(look()).toEqual({ a: 2 })
})

test('a folder in the place of the file is set aside like a damaged one', () => {
  replaceStoredJson(path, { a: 1 }, isRecord, { keepsCopy: true })
  rmSync(path)
  mkdirSync(path)
  expect(load()).toEqual({ a: 1 })
  replaceStoredJson(path, { a: 2 }, isRecord, { keepsCopy: true })
  expect(load()).toEqual({ a: 2 })
  expect(statSync(`${path}.damaged`).isDirectory()).toBe(true)
})

test('a damaged file has its place until the other one is written', () => {
  writeFileSync(path, '{')
  // Runs as the write step: the old file must still be in its place, as it was only linked or
  // copied aside.
  const fail = (): void => {
    expect(readFileSync(path, 'utf8')).toBe('{')
    throw new Error('The disk is full')
  }
  expect(() => writeOverDamaged(path, fail)).toThrow('The disk is full')
  // After the failed write, the name aside is gone again, too.
  expect(readdirSync(dirname(path))).toEqual(['a.json'])
})

test('nothing comes back of a file that was deleted', () => {
  replaceStoredJson(path, { a: 1 }, isRecord, { keepsCopy: true })
  rmSync(path)
  expect(load()).toBeUndefined()
  replaceStoredJson(path, { a: 1 }, isRecord, { keepsCopy: true })
  // Takes the copy along, so the damaged file written next finds nothing to fall back on.
  removeWithCopy(path)
  writeFileSync(path, '{')
  expect(load()).toBeUndefined()
})
