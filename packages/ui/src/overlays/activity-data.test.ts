/*
 * Checks how a tool's activity becomes data for the overlays. The table pairs single activities
 * with what extractOverlayData should give; the tests after it cover the cards for input and
 * output and the two search parsers. The comparisons are partial, so each case names only the
 * fields it is about.
 */
import { expect, test } from 'vitest'
import type { ActivityItem } from '../chat/turn-types'
import { extractOverlayCards, extractOverlayData, parseGlobResult, parseGrepResult } from './activity-data'

/**
 * A completed activity unless rest says otherwise: it is spread last and so can replace the status
 * or add content and an error.
 */
const activity = (toolName: string, toolInput: Record<string, unknown>, rest: Partial<ActivityItem> = {}) =>
  ({ id: '1', type: 'tool', status: 'completed', timestamp: 0, toolName, toolInput, ...rest }) as ActivityItem

test.each([
  [
    activity('Read', { path: 'a.ts', offset: 3 }, { content: 'x\ny\n\n[Lines 3 to 4 of 9]' }),
    { type: 'code', filePath: 'a.ts', content: 'x\ny', startLine: 3, numLines: 2, totalLines: 9 },
  ],
  [
    activity('Read', { file_path: 'a.ts' }, { content: 'Not found', error: 'Not found' }),
    { type: 'code', content: '', error: 'Not found' },
  ],
  [
    activity(
      'Bash',
      { command: 'make' },
      { content: 'oh no\n\nExit code: 2', error: 'oh no\n\nExit code: 2' },
    ),
    { type: 'terminal', output: 'oh no', exitCode: 2 },
  ],
  [
    activity('Bash', { command: 'make; echo "Exit code: $?"' }, { content: 'oh no\nExit code: 2' }),
    { type: 'terminal', output: 'oh no\nExit code: 2' },
  ],
  [
    activity('Bash', { command: 'rm x' }, { content: 'Not allowed', error: 'Not allowed' }),
    { type: 'terminal', output: '', error: 'Not allowed' },
  ],
  [activity('Write', { file_path: 'notes.TXT', content: 'Hi' }), { type: 'document', content: 'Hi' }],
  [activity('Write', { file_path: 'main.py', content: 'pass' }), { type: 'code', mode: 'write' }],
  [
    activity(
      'mcp__db__run',
      {},
      { content: 'Rows: <untrusted-data-7>[{"a": 1}, {"b": 2}]</untrusted-data-7>' },
    ),
    { type: 'sql-table', columns: ['a', 'b'], rows: [{ a: 1 }, { b: 2 }] },
  ],
  [
    activity('mcp__db__run', {}, { content: '{"rows": [{"b": 1, "1": 2}], "note": "Only 1 of 2"}' }),
    { type: 'sql-table', columns: ['b', '1'], note: 'Only 1 of 2' },
  ],
  [
    activity('mcp__db__run', {}, { content: '[{"a": "]"},\n{"a": 2}]\nThere are more.\nSum up.' }),
    { type: 'sql-table', rows: [{ a: ']' }, { a: 2 }], columns: ['a'], note: 'There are more.\nSum up.' },
  ],
  [activity('mcp__db__run', {}, { content: '{"ok": true}' }), { type: 'json', data: { ok: true } }],
  [activity('mcp__db__run', {}, { content: 'Done.' }), { type: 'generic', content: 'Done.' }],
])('%j', (item, data) => {
  // Fields that a case does not name may hold anything, but arrays must have the same length, so
  // an extra row or column fails.
  expect(extractOverlayData(item)).toMatchObject(data)
})

test('a running tool has only what it was given, without the notes for the app', () => {
  const item = activity('mcp__db__run', { sql: 'select 1', _intent: 'Count' }, { status: 'running' })
  // Without _intent, sql is the only argument left and is shown as code; two arguments would give
  // JSON here. There is no content yet, so no output card follows.
  expect(extractOverlayCards(item)).toMatchObject([
    { kind: 'input', data: { type: 'code', filePath: 'query.sql', content: 'select 1' } },
  ])
  // With two arguments, the rule for a single one does not apply, and the branch for Bash has to
  // keep the directory.
  expect(extractOverlayCards(activity('Bash', { command: 'ls', directory: 'src' }))).toMatchObject([
    { kind: 'input', data: { content: 'ls', directory: 'src' } },
  ])
})

test('searches say what they have found', () => {
  // A line counts if a colon, digits and another colon follow some text, as in "a.ts:3:"; later
  // colons do not matter.
  expect(parseGrepResult('a.ts:3:x: 1\nb/c.ts:12:y')).toMatchObject({ matchCount: 2 })
  expect(parseGrepResult('Nothing found.')).toMatchObject({ matchCount: 0 })
  // The line in brackets tells what was left out and must not pass for a file.
  expect(parseGlobResult('a.ts\n[... 900 characters left out ...]\nz.ts')).toMatchObject({
    files: ['a.ts', 'z.ts'],
  })
  // Without its own check, this sentence would be listed as a file name.
  expect(parseGlobResult('No files found.')).toMatchObject({ files: [] })
})
