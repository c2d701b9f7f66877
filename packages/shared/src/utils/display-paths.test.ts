/*
 * Checks that paths below the working folder come out as `./...`, alone, inside a text and in a
 * tool's input.
 */
import { expect, test } from 'vitest'
import { formatPathsToRelative, formatSinglePathToRelative, formatToolInputPaths } from './display-paths'

// `/w2/a` only begins with the same letters as `/w`, and `/w/../other` resolves to `/other`: both
// lie outside and come back exactly as given.
test.each([
  ['/w/src/a.ts', './src/a.ts'],
  ['/w', '/w'],
  ['/w2/a', '/w2/a'],
  ['/w/../other', '/w/../other'],
])('%s is shown as %s', (path, shown) => {
  expect(formatSinglePathToRelative(path, '/w')).toBe(shown)
})

test('shortens the paths inside a text', () => {
  const text = 'at /Users/a/proj/src/x.ts:12, in "/Users/a/proj", not /Users/a/projX/y or /opt/tool'
  // Only the first path lies below the folder.
  expect(formatPathsToRelative(text, '/Users/a/proj')).toBe(text.replace('/Users/a/proj/src', './src'))
})

test('shortens the paths of a tool input and leaves the input alone', () => {
  const input = { file_path: '/home/u/w/a.txt', command: 'cat /home/u/w/b.txt', limit: 10 }
  const shown = formatToolInputPaths(input, '/home/u/w')
  expect(shown).toEqual({ file_path: './a.txt', command: 'cat ./b.txt', limit: 10 })
  expect(input.file_path).toBe('/home/u/w/a.txt')
})
