/*
 * Checks `readOutline` on one text that mixes headings, inline marks, a fence and lines that only
 * resemble headings.
 */
import { expect, test } from 'vitest'
import { readOutline } from './markdown-outline'

test('an outline holds the headings of a document, without its marks and its code', () => {
  const text =
    '\n## The [**new** plan](a.md) and `code`\n```sh\n# comment\n```\n####### no\n#no\n### __Last__ ~~one~~'
  expect(readOutline(text)).toEqual([
    { text: 'The new plan and code', level: 2, line: 2 },
    { text: 'Last one', level: 3, line: 8 },
  ])
})
