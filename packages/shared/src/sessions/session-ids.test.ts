/*
 * Pins down how ids are built from a date and a hint, how hints become slugs, and which outside
 * ids are refused.
 */
import { expect, test } from 'vitest'
import { generateSlugFromHint, generateUniqueSessionId, validateSessionId } from './session-ids'

/**
 * One minute past midnight in local time: east of Greenwich, a prefix taken from the UTC date
 * would be `260104`.
 */
const date = new Date(2026, 0, 5, 0, 1)

test('an id is the local date with the hint, numbered when it is taken', () => {
  const hint = 'Q3 Revenue / Cost Analysis!'
  const first = generateUniqueSessionId(new Set(), date, hint)
  expect(first).toBe('260105-q3-revenue-cost-analysis')
  expect(generateUniqueSessionId(new Set([first]), date, hint)).toBe(`${first}-2`)
  expect(generateUniqueSessionId(new Set(), date, '?!')).toMatch(/^260105-[a-z]+-[a-z]+$/)
})

// The 47 letters, a hyphen and `b` make 49 characters, one above the limit; the cut must not leave
// the hyphen at the end.
test.each([
  ['<b>Sales</b> report', 'sales-report'],
  ['销售 报告', '销售-报告'],
  [`${'a'.repeat(47)} b`, 'a'.repeat(47)],
  ['...', undefined],
  [undefined, undefined],
  ['用[skill:agents:客户分层]看[file:说明.txt]', '用-客户分层-看-说明-txt'],
])('slug of %s', (hint, slug) => {
  expect(generateSlugFromHint(hint)).toBe(slug)
})

// `undefined` marks an id that is accepted.
test.each([
  ['260105-calm_river-销售', undefined],
  ['', 'Session ID is required'],
  [7, 'Session ID is required'],
  ['a/b', 'path traversal detected'],
  ['../x', 'path traversal detected'],
  ['..', 'Invalid session ID format'],
  ['a b', 'Invalid session ID format'],
])('id %j from outside', (id, refusal) => {
  const check = (): void => validateSessionId(id)
  if (refusal) expect(check).toThrow(refusal)
  else expect(check).not.toThrow()
})
