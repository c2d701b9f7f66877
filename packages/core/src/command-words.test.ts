/*
 * Checks that words with right-to-left letters are wrapped in U+2068 and U+2069, quotes and
 * escaped blanks included, and others stay unchanged.
 */
import { expect, test } from 'vitest'
import { keepWordsInOrder } from './command-words'

test('only the Arabic and Hebrew words of a command are held in their places', () => {
  expect(keepWordsInOrder(`cp -r "فواتير 2026" 'فواتير 2027' && mv ישן חדש\\ 2`)).toBe(
    `cp -r \u2068"فواتير 2026"\u2069 \u2068'فواتير 2027'\u2069 && mv \u2068ישן\u2069 \u2068חדש\\ 2\u2069`,
  )
  expect(keepWordsInOrder(`echo "it's"\n rm 'a b'`)).toBe(`echo "it's"\n rm 'a b'`)
})
