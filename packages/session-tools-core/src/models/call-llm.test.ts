/*
 * Tests the call_llm tool through the session's tool pool, as an agent would call it, with a
 * mocked query function in place of a model. The first test checks the request that is built from
 * files, model names and formats; the second checks that bad input is refused before any query
 * goes out. Both work on real files in one session folder, which is where relative attachment
 * paths are looked up.
 */
import type { LlmQueryRequest } from '@lumet/shared/dadud/core/agent-types'
import { ensureSessionDir } from '@lumet/shared/sessions/session-folders'
import { mkdtempSync, writeFileSync } from 'node:fs'
import { homedir } from 'node:os'
import { join } from 'node:path'
import { beforeEach, expect, test, vi } from 'vitest'
import { mergeSessionScopedToolCallbacks } from '../session-tool-callbacks'
import { createSessionToolPool } from '../session-tool-pool'

const workspace = mkdtempSync(join(homedir(), 'workspace-'))
const folder = ensureSessionDir(workspace, 's1')
const pool = createSessionToolPool({ id: 's1' }, workspace)
/**
 * Refusals come back as content like answers do, so that tests compare text and need not catch
 * errors.
 */
const ask = async (args: object) => (await pool.callTool('mcp__session__call_llm', { ...args })).content
const queryFn = vi.fn(async (_request: LlmQueryRequest) => ({ text: 'Fine' }))
const model = { provider: 'orvan' as const, description: '' }

beforeEach(() => {
  // Clears the recorded calls but keeps the answer "Fine". Without it, the check for no calls in
  // the second test would see those of the first.
  queryFn.mockClear()
  mergeSessionScopedToolCallbacks('s1', {
    queryFn,
    listModelsFn: () => [
      { ...model, id: 'acme/big-1', name: 'Big One', shortName: 'Big' },
      { ...model, id: 'acme/flash-1', name: 'Flash One', shortName: 'Flash' },
    ],
    getSmallModelFn: () => 'acme/flash-1',
  })
})

test('files stand before the prompt; the model and the form of the answer can be named', async () => {
  writeFileSync(join(folder, 'a&b.txt'), 'one\ntwo\nthree\n')
  const attachments = ['a&b.txt', { path: 'a&b.txt', startLine: 2, endLine: 9 }]
  expect(await ask({ prompt: 'Compare', attachments, model: 'BIG', outputFormat: 'comparison' })).toBe('Fine')
  // The blank line before the first closing tag comes from the file's own final line break. Keys
  // with an undefined value, such as maxTokens, don't matter to this comparison.
  expect(queryFn).toHaveBeenLastCalledWith({
    prompt:
      '<file path="a&amp;b.txt">\none\ntwo\nthree\n\n</file>\n\n<file path="a&amp;b.txt">\n[Lines 2-3 of 3]\ntwo\nthree\n</file>\n\nCompare',
    model: 'acme/big-1',
    outputSchema: expect.objectContaining({ required: ['similarities', 'differences', 'verdict'] }),
  })
  // As older Chinese programs write it.
  writeFileSync(join(folder, 'old.csv'), Buffer.from('d6d0cec4', 'hex'))
  await ask({ prompt: 'Read', attachments: ['old.csv'] })
  expect(queryFn.mock.lastCall![0].prompt).toContain('中文')
  await ask({ prompt: 'Quick' })
  expect(queryFn.mock.lastCall![0].model).toBe('acme/flash-1')
  // Only the first query fails. The second goes out without a model, and its answer is the one
  // that counts.
  queryFn.mockRejectedValueOnce(new Error('This is not a chat model'))
  expect(await ask({ prompt: 'Quick' })).toBe('Fine')
  expect(queryFn.mock.lastCall![0].model).toBeUndefined()
})

test('what can not be sent is refused with the way to do it better', async () => {
  writeFileSync(
    join(folder, 'long.ts'),
    `import x\n${'\n'.repeat(1500)}function f() {}\n${'\n'.repeat(1500)}`,
  )
  writeFileSync(join(folder, 'binary.txt'), 'a\0b')
  // The blank prompt has a length of 1 and so passes the schema; it is the trimmed check behind it
  // that refuses. /dev/zero exists and is no directory, so it gets as far as the reading.
  const refusals = [
    [{ prompt: ' ' }, 'Prompt is required'],
    [{ prompt: 'x', model: 'gone' }, 'Available models:\n  - acme/big-1 (Big)'],
    [{ prompt: 'x', attachments: ['gone.txt'] }, 'Error: Attachment 1: File not found: gone.txt'],
    [{ prompt: 'x', attachments: ['.'] }, 'is a directory'],
    [{ prompt: 'x', attachments: ['/dev/zero'] }, 'not a regular file'],
    [{ prompt: 'x', attachments: ['binary.txt'] }, 'appears to be a binary file'],
    [{ prompt: 'x', attachments: ['long.ts'] }, 'Lines 1-751: imports\n  Lines 752-1502: functions'],
    [{ prompt: 'x', attachments: [{ path: 'long.ts', startLine: 9, endLine: 8 }] }, 'cannot be greater'],
  ] as const
  for (const [args, text] of refusals) expect(await ask(args)).toContain(text)
  expect(queryFn).not.toHaveBeenCalled()
})
