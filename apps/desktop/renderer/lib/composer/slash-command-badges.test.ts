/*
 * Checks which typed commands count as matches, and at which index. Names compare without slash or
 * case, so "/Compress" in the list finds "/compress" at 9, while an empty list knows none and a
 * missing one accepts a command at index 0.
 */
import { expect, test } from 'vitest'
import { findSlashCommandMatches } from './slash-command-badges'

test.each<[string, string[] | undefined, [string, number][]]>([
  ['/Status now', ['status'], [['status', 0]]],
  [
    'run /a:b /compress',
    ['a:b', '/Compress'],
    [
      ['a:b', 4],
      ['compress', 9],
    ],
  ],
  ['/status, //status /git:', ['status', 'git'], []],
  ['/model ', ['model'], []],
  ['/status', [], []],
  ['/status show /other', undefined, [['status', 0]]],
  ['say /status', undefined, []],
])('%s', (text, names, matches) => {
  expect(findSlashCommandMatches(text, names).map(({ id, startIndex }) => [id, startIndex])).toEqual(matches)
})
