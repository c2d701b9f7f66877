/*
 * Checks how typed paths become absolute, how they are shortened for storage, and when one path
 * lies under another.
 */
import { homedir } from 'node:os'
import { resolve } from 'node:path'
import { describe, expect, test } from 'vitest'
import { expandPath, pathStartsWith, toPortablePath } from './paths'

const home = homedir()

// `$HOMEDIR` stays as it is because the variable's name must end at a slash or at the end of the
// path.
test.each([
  ['', ''],
  ['~', home],
  ['~//a\\b', `${home}/a/b`],
  ['$HOME/x', `${home}/x`],
  ['${HOME}/x', `${home}/x`],
  ['$HOMEDIR', '/w/$HOMEDIR'],
  ['docs/../a', '/w/a'],
  ['~other/a', '/w/~other/a'],
  ['/a//b/./c', '/a/b/c'],
])('expandPath of %j is %j', (path, expected) => {
  expect(expandPath(path, '/w')).toBe(expected)
})

test('expandPath resolves against the current folder when no base is given', () => {
  expect(expandPath('a')).toBe(resolve('a'))
})

// The last row shares the home folder's first characters but no separator follows them, so it is
// not shortened.
test.each([
  [home, '~'],
  [`${home}/projects/x`, '~/projects/x'],
  [`${home}2/x`, `${home}2/x`],
])('toPortablePath of %j is %j, and expandPath gives it back', (path, portable) => {
  expect(toPortablePath(path)).toBe(portable)
  expect(expandPath(portable)).toBe(path)
})

describe('pathStartsWith', () => {
  // `..c` only begins like a step upwards; it is an ordinary name.
  test.each([
    ['/a/b', '/a/b', true],
    ['/a/b/..c', '/a/b', true],
    ['/a/bc', '/a/b', false],
    ['/a', '/a/b', false],
    ['/a/b/../c', '/a/b', false],
    ['/a', '/', true],
  ])('%j under %j: %j', (path, folder, expected) => {
    expect(pathStartsWith(path, folder)).toBe(expected)
  })
})
