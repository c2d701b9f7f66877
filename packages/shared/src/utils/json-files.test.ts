/*
 * Works on real files in a new folder for each test, so that a listing of the folder shows
 * whatever was left behind. Reading, replacing, clearing away and moving aside are each tried with
 * the failures they have to survive.
 */
import {
  chmodSync,
  mkdirSync,
  mkdtempSync,
  readdirSync,
  readFileSync,
  statSync,
  utimesSync,
  writeFileSync,
} from 'node:fs'
import { homedir } from 'node:os'
import { join } from 'node:path'
import { beforeEach, expect, test } from 'vitest'
import {
  atomicWriteFileSync,
  moveAsideSync,
  readJsonFileSync,
  removeLeftoversSync,
  safeJsonParse,
} from './json-files'

let folder: string
beforeEach(() => {
  folder = mkdtempSync(join(homedir(), 'json-'))
})

test('reads JSON behind one byte-order mark, and raises on anything damaged', () => {
  const path = join(folder, 'a.json')
  writeFileSync(path, '\uFEFF{"a":1}')
  expect(readJsonFileSync(path)).toEqual({ a: 1 })
  // Only one mark is taken off; the second reaches the parser, which refuses it.
  expect(() => safeJsonParse('\uFEFF\uFEFF{}')).toThrow()
  expect(() => safeJsonParse('')).toThrow()
})

test('replaces a file, keeps its mode and leaves nothing beside it', () => {
  const path = join(folder, 'a.json')
  // Longer than the new content, so that a rest of it would show if the file were merely written
  // over.
  writeFileSync(path, 'old and longer')
  chmodSync(path, 0o640)
  atomicWriteFileSync(path, 'new')
  expect(readFileSync(path, 'utf8')).toBe('new')
  // Windows doesn't keep these permission bits, so there is nothing to compare there.
  if (process.platform !== 'win32') {
    expect(statSync(path).mode & 0o777).toBe(0o640)
    atomicWriteFileSync(path, 'secret', { mode: 0o600 })
    expect(statSync(path).mode & 0o777).toBe(0o600)
  }
  expect(readdirSync(folder)).toEqual(['a.json'])
})

test('a failed write leaves the target and no temporary file', () => {
  const target = join(folder, 'taken')
  // A folder that holds something can't be replaced by a file, so this write fails at its last
  // step, when the temporary file already exists. The one into a missing folder fails on opening.
  mkdirSync(join(target, 'content'), { recursive: true })
  expect(() => atomicWriteFileSync(target, 'x')).toThrow()
  expect(() => atomicWriteFileSync(join(folder, 'missing', 'a.json'), 'x')).toThrow(/ENOENT/)
  expect(readdirSync(folder)).toEqual(['taken'])
})

test('clears away what killed processes left, and nothing that is being written', () => {
  const path = join(folder, 'a.json')
  let running = ''
  // Runs while the temporary file is the only one in the folder, since `a.json` doesn't exist yet,
  // and so catches its real name.
  const beforeReplace = () => void ([running = ''] = readdirSync(folder))
  atomicWriteFileSync(path, '', { beforeReplace })
  // Only the process number changes. The sign of this place stays, so the file is judged by
  // whether that process runs.
  const killed = running.replace(/\d+-/, '99999999-')
  // Both bear the sign of another place, where only the age counts.
  const [inContainer, leftByContainer] = ['a.json.99999999-00000000.tmp', 'a.json.99999999-00000001.tmp']
  for (const name of ['notes.tmp', running, killed, inContainer, leftByContainer]) {
    writeFileSync(join(folder, name), '')
  }
  // Dates the file to 1970, far beyond the hour that a write may take.
  utimesSync(join(folder, leftByContainer), 0, 0)
  removeLeftoversSync(folder)
  expect(readdirSync(folder).sort()).toEqual(['a.json', inContainer, running, 'notes.tmp'].sort())
})

test('moves a damaged file aside without touching one moved before', () => {
  const path = join(folder, 'a.json')
  for (const content of ['first', 'second']) {
    writeFileSync(path, content)
    expect(readFileSync(moveAsideSync(path), 'utf8')).toBe(content)
  }
  // The second move finds the first name taken, and counts on from 2.
  expect(readdirSync(folder)).toEqual(['a.json.damaged', 'a.json.damaged-2'])
})
