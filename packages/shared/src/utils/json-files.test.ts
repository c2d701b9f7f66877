import {
  chmodSync,
  mkdirSync,
  mkdtempSync,
  readdirSync,
  readFileSync,
  statSync,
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
  expect(() => safeJsonParse('\uFEFF\uFEFF{}')).toThrow()
  expect(() => safeJsonParse('')).toThrow()
})

test('replaces a file, keeps its mode and leaves nothing beside it', () => {
  const path = join(folder, 'a.json')
  writeFileSync(path, 'old and longer')
  chmodSync(path, 0o640)
  atomicWriteFileSync(path, 'new')
  expect(readFileSync(path, 'utf8')).toBe('new')
  if (process.platform !== 'win32') {
    expect(statSync(path).mode & 0o777).toBe(0o640)
    atomicWriteFileSync(path, 'secret', { mode: 0o600 })
    expect(statSync(path).mode & 0o777).toBe(0o600)
  }
  expect(readdirSync(folder)).toEqual(['a.json'])
})

test('a failed write leaves the target and no temporary file', () => {
  const target = join(folder, 'taken')
  mkdirSync(join(target, 'content'), { recursive: true })
  expect(() => atomicWriteFileSync(target, 'x')).toThrow()
  expect(() => atomicWriteFileSync(join(folder, 'missing', 'a.json'), 'x')).toThrow(/ENOENT/)
  expect(readdirSync(folder)).toEqual(['taken'])
})

test('clears away what killed processes left, and nothing that is being written', () => {
  const running = `a.json.${process.pid}-0123abcd.tmp`
  for (const name of ['a.json', 'notes.tmp', running, 'a.json.99999999-0123abcd.tmp']) {
    writeFileSync(join(folder, name), '')
  }
  removeLeftoversSync(folder)
  expect(readdirSync(folder).sort()).toEqual(['a.json', running, 'notes.tmp'])
})

test('moves a damaged file aside without touching one moved before', () => {
  const path = join(folder, 'a.json')
  for (const content of ['first', 'second']) {
    writeFileSync(path, content)
    expect(readFileSync(moveAsideSync(path), 'utf8')).toBe(content)
  }
  expect(readdirSync(folder)).toEqual(['a.json.damaged', 'a.json.damaged-2'])
})
