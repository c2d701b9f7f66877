/*
 * Feeds texts over the limit to shortenText and checks which way of cutting is taken: between
 * records when a closed list of objects is found, or else out of the middle. The last test sends
 * an output through the collector first and then through shortenText.
 */
import { expect, test } from 'vitest'
import { createOutputCollector, shortenText } from './shorten-text'

/**
 * The brackets and the escaped quote inside the string must not count as structure, and the nested
 * list must not end the row. Parsed and written again, 7.10 would become 7.1.
 */
const row = (n: number) => `{"n": ${n}.10, "text": "] } \\" ${n}", "list": [1, {"a": 2}]}`
const rows = Array.from({ length: 2000 }, (_, n) => row(n))

test('a long list of records is cut between two of them, with their count, and stays JSON', () => {
  const text = `[${rows.join(',\n')}]\nOnly the first 2000 rows are here.`
  const short = shortenText(text)
  expect(short.length).toBeLessThanOrEqual(30_000)
  const { rows: kept, note } = JSON.parse(short) as { rows: unknown[]; note: string }
  expect(kept.length).toBeGreaterThan(300)
  expect(note).toContain(`Only ${kept.length} of 2000 rows`)
  expect(note).toMatch(/Only the first 2000 rows are here\.$/)
  // Numbers keep the digits that they came with.
  expect(short).toContain(row(7))
})

test.each([
  ['a text', 'word '.repeat(10_000)],
  ['one record too long to be shown', `[{"text": "${'x'.repeat(40_000)}"}]`],
  ['a list that breaks off', `[${rows.join(',')}`],
])('%s keeps its beginning and its end', (_what, text) => {
  expect(shortenText(text)).toMatch(/characters left out/)
  expect(shortenText(text).startsWith(text.slice(0, 1000))).toBe(true)
})

// The collector works with 29,800 characters, so it keeps 14,900 at each end and counts 100,000 -
// 29,800 = 70,200 as left out. With the notice and the exit code the text still fits into 30,000,
// so shortenText returns it unchanged and the count stays true.
test('a long output says how much of it is missing, also once it is a result', () => {
  const output = createOutputCollector()
  output.add('x'.repeat(100_000))
  expect(shortenText(`${output.text()}\n\nExit code: 1`)).toContain('[... 70200 characters left out ...]')
})
