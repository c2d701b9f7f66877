/*
 * Runs real searches over session files and engine transcripts that are written as the module
 * loads. The tests share these files, so words added for one must not change the counts of
 * another. Many fixtures hold the word revenue in a place that should or shouldn't count, and the
 * first test checks the totals. Later tests cover the counting limit, one search per client, a
 * missing ripgrep and the cutting of snippets.
 */
import { mkdirSync, mkdtempSync, writeFileSync } from 'node:fs'
import { homedir } from 'node:os'
import { dirname, join } from 'node:path'
import { getTranscriptPath } from '@lumet/shared/dadud/engine-transcript'
import { markHiddenPrompt } from '@lumet/shared/dadud/core/prompt-blocks'
import { resolveBackendHostTooling } from '@lumet/shared/dadud/backend/process/engine-runtime'
import { expect, test, vi } from 'vitest'
import { extractSnippet } from './search-matches'
import { searchSessions, SearchUnavailableError, type SessionSearchOptions } from './session-search'

const sessionsDir = join(mkdtempSync(join(homedir(), 'workspace-')), 'sessions')
const log = { debug: vi.fn(), info: vi.fn(), warn: vi.fn(), error: vi.fn() }
const { ripgrepPath } = resolveBackendHostTooling({ appRootPath: homedir(), isPackaged: false })

const search = (query: string, options: Partial<SessionSearchOptions> = {}) =>
  searchSessions(query, {
    sessionsDir,
    engineSessions: new Map([['engine-1', 'kept']]),
    ripgrepPath,
    log,
    ...options,
  })
const countsOf = async (...args: Parameters<typeof search>) =>
  (await search(...args)).map(({ sessionId, matchCount }) => [sessionId, matchCount])

function writeLines(path: string, lines: unknown[]): void {
  mkdirSync(dirname(path), { recursive: true })
  writeFileSync(path, lines.map((line) => `${JSON.stringify(line)}\n`).join(''))
}
const writeSession = (id: string, ...messages: unknown[]) =>
  writeLines(join(sessionsDir, id, 'session.jsonl'), [{ id, name: 'revenue', type: 'user' }, ...messages])
const say = (content: string, more: object = {}) => ({ type: 'user', content, ...more })

// The word revenue stands in the first and last message. The talk of base64 must still be found: a
// line is passed over for ;base64, with its punctuation, not for the word.
writeSession(
  'own',
  say('Revenue by region'),
  say('Cost\n"net" of C:\\data'),
  say('Decode it as base64'),
  say('**结论：**华东区`增长`12%'),
  say('revenue again', { type: 'assistant' }),
)
// None of these may count: a thought, a tool's line, a hidden message, and one that carries
// attached data.
writeSession(
  'silent',
  say('a revenue thought', { isIntermediate: true }),
  say('revenue', { type: 'tool' }),
  say('revenue', { isHidden: true }),
  say('revenue', { attachment: 'data:image/png;base64,AAAA' }),
)
const part = (text: string, more: object = {}) => ({ message: { parts: [{ text, ...more }] } })
const named = { sessionId: 'engine-1', uuid: 'u' }
// The question has the id msg-1 here and in the session's own file below, so kept gets one match
// for both.
writeLines(getTranscriptPath('engine-1'), [
  { type: 'user', ...part('What was the revenue?'), ...named, messageId: 'msg-1' },
  { type: 'assistant', ...part('Let me think of revenue', { thought: true }) },
  // The first one of a branch comes with what was said before.
  { type: 'user', ...part('<branch_seed_context>\nrevenue\n</branch_seed_context>\n\nAnd then?') },
  { type: 'user', ...part(markHiddenPrompt('Draw the revenue again')) },
])
// It had a file attached, which only the app knows of.
writeSession('kept', say('What was the revenue?', { id: 'msg-1', attachments: [{ name: 'Tom_Weiß.docx' }] }))
// No session is mapped to this transcript, so its matches are dropped.
writeLines(getTranscriptPath('of-another-workspace'), [{ type: 'user', ...part('revenue') }])
// The user's own rules for searches must not hide the sessions.
writeFileSync(join(dirname(sessionsDir), '.ignore'), 'sessions\n')

test('finds what people and the assistant said, in the sessions and in the transcripts of the engine', async () => {
  expect(await countsOf('REVENUE')).toEqual([
    ['own', 2],
    ['kept', 1],
  ])
  // With case observed, the capital fits the first message of own but not its last.
  expect(await countsOf('Revenue', { ignoreCase: false, engineSessions: new Map() })).toEqual([['own', 1]])
  expect(await search('"net" of C:\\d')).toEqual([
    {
      sessionId: 'own',
      matchCount: 1,
      matches: [
        { sessionId: 'own', lineNumber: 3, snippet: 'Cost "net" of C:\\data', matchText: '"net" of C:\\d' },
      ],
    },
  ])
  // Found although the stored text has asterisks and backticks between these characters.
  expect(await countsOf('结论：华东区增长12%')).toEqual([['own', 1]])
  expect(await countsOf('decode')).toEqual([['own', 1]])
  expect(await countsOf('tom_weiß')).toEqual([['kept', 1]])
  expect(await countsOf('re.enue')).toEqual([])
  expect(await countsOf('  ')).toEqual([])
})

test('the answer is found behind any number of tool calls that name the text', async () => {
  // Ripgrep reports all 30 calls, but they hold no readable text and so don't use up the limit of
  // 10 counted matches.
  const call = { functionCall: { id: '1', name: 'sql', args: { query: 'select margin' } } }
  const calls = Array.from({ length: 30 }, () => ({ type: 'assistant', message: { parts: [call] } }))
  writeSession('long', ...calls, say('The margin is 3 %', { type: 'assistant' }))
  expect(await countsOf('margin')).toEqual([['long', 1]])
})

test('a new search stops the last one of the same client', async () => {
  const ripgrep = join(homedir(), 'slow-ripgrep')
  // The exec puts sleep in the shell's place, so that stopping the child ends the sleep itself.
  writeFileSync(ripgrep, '#!/bin/sh\nexec sleep 60\n', { mode: 0o755 })
  const slow = { ripgrepPath: ripgrep, timeout: 60_000 }
  const [stopped, other] = ['a', 'b'].map((clientId) => countsOf('revenue', { ...slow, clientId }))
  const ended = vi.fn()
  void other!.then(ended)
  // Stops the slow search of client a, which ends with nothing found, while that of b goes on.
  expect(await countsOf('Cost', { clientId: 'a' })).toEqual([['own', 1]])
  expect(await stopped).toEqual([])
  expect(ended).not.toHaveBeenCalled()
  // Stops b's slow search as well; otherwise the next line would wait for the sleep to end.
  await countsOf('Cost', { clientId: 'b' })
  await other
})

test('says so when there is no ripgrep', async () => {
  const unavailable = search('x', { ripgrepPath: '/nowhere/rg' })
  await expect(unavailable).rejects.toThrow(SearchUnavailableError)
  await expect(unavailable).rejects.toThrow('ripgrep binary not found: /nowhere/rg')
})

test('snippets show the text around the match', () => {
  const text = Array.from({ length: 400 }, (_, n) => String(n % 10)).join('')
  // Half of the 150 characters lie before the match: 200 less 75 gives 125, and the end is 275.
  // For a match at 10 the start is held at 0, so no dots lead.
  expect(extractSnippet(text, 200)).toBe(`...${text.slice(125, 275)}...`)
  expect(extractSnippet(text, 10)).toBe(`${text.slice(0, 150)}...`)
  expect(extractSnippet('a\nb', 2)).toBe('a b')
})
