/*
 * Checks what closeOpenMarks makes of blocks that break off midway: marks are ended, or dropped
 * when nothing follows them yet.
 */
import { expect, it } from 'vitest'
import { closeOpenMarks } from './close-open-marks'

// An open code span is closed before the bold around it; stars inside code, in 2**10 or in a
// masked address open nothing.
it.each([
  ['It is **very', 'It is **very**'],
  ['It is **', 'It is '],
  ['It is **very**', 'It is **very**'],
  ['It is **very (', 'It is **very** ('],
  ['2**10 is 1024, x**2', '2**10 is 1024, x**2'],
  ['a***@b.test, **very', 'a***@b.test, **very**'],
  ['Read `src/a', 'Read `src/a`'],
  ['**`a`: read', '**`a`: read**'],
  ['**Read `src/**', '**Read `src/**`**'],
  ['See [the notes](https://a.te', 'See the notes'],
  ['See [the no', 'See the no'],
  ['- one\n- 2 * 3', '- one\n- 2 * 3'],
  ['- one\n  ```\n  x\n  ```\n- **two', '- one\n  ```\n  x\n  ```\n- **two**'],
])('ends %j', (block, ended) => {
  expect(closeOpenMarks(block)).toBe(ended)
})
