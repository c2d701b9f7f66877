/*
 * Feeds sample answers to `parseSqlResult`. `toMatchObject` compares just the fields that a case
 * names, so an extra `note` or `error` would go unnoticed.
 */
import { expect, test } from 'vitest'
import { parseSqlResult } from './sql-result'

// The pivot guards the column order: a parsed object lists keys like "2025" before "city", so the
// order must come from the text.
test.each([
  [
    'rows behind a note',
    'Done (2 rows)\n[{"b":1,"a":null}]',
    { rows: [{ b: 1, a: null }], columns: ['b', 'a'] },
  ],
  [
    'a pivot by year before a note',
    '[{"city":"a","2025":1}]\nThere are more.',
    { columns: ['city', '2025'], note: 'There are more.' },
  ],
  ['no rows', '[]', { rows: [], columns: [] }],
  ['a success without rows', '{"success":true}', { rows: [], columns: [] }],
  [
    'a failure whose text holds brackets',
    '{"success":false,"message":"no [] here"}',
    { error: 'no [] here' },
  ],
  ['a failure without a text', '{"success":false}', { error: 'Execution failed' }],
  ['broken JSON', '[{"a":1}', { rows: [] }],
  ['half of a list', '[{"a":]', { error: 'Parse failed: [{"a":]' }],
  ['a plain text', 'OK', { rows: [], columns: [] }],
])('%s', (_case, text, expected) => {
  expect(parseSqlResult(text)).toMatchObject(expected)
})
