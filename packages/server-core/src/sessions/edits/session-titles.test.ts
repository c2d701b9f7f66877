import { expect, test } from 'vitest'
import { sanitizeForTitle } from './session-titles'

test.each([
  ['[skill:My Workspace:commit] fix the bug', 'fix the bug'],
  ['use [skill:commit] and [source:github] to fix [file:/a.ts]', 'use and to fix'],
  ['[skill:commit] [source:github]', ''],
  ['see [a link](https://a.test)', 'see [a link](https://a.test)'],
  ['[[skill:ws:x]] test', '[] test'],
  ['<edit_request>\nall of it</edit_request>before <br/>\n\tafter', 'before after'],
])('the title text of %j is %j', (text, title) => {
  expect(sanitizeForTitle(text)).toBe(title)
})
