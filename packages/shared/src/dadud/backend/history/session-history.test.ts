/*
 * Builds histories from engine updates and a real transcript file on disk, and checks which
 * messages come out and in what order. The small helpers make updates and transcript records with
 * times relative to START, so that both sources can describe the same moment. Each test writes its
 * transcript first, then calls history, which reads that file again on every call. The badge tests
 * also store text elements in the transcript and check what happened to the file itself.
 */
import { mkdirSync, readdirSync, readFileSync, statSync, writeFileSync } from 'node:fs'
import { dirname } from 'node:path'
import type { MessageTextElement } from '@lumet/core/text-elements'
import { beforeEach, expect, test, vi } from 'vitest'
import type { Message } from '../../../sessions/message-types'
import { addInterruptionReminder, markHiddenPrompt } from '../../core/prompt-blocks'
import { buildBranchSeedContext, buildRecoveryContext } from '../../core/context-blocks'
import { getTranscriptPath, USER_INTERRUPT_TEXT } from '../../engine-transcript'
import type { LooseRecord } from '../lenient-record'
import { buildSessionHistory } from './session-history'
import { persistOrvanTranscriptTextElements } from './transcript-text-elements'

const ID = 'engine-1'
const START = Date.parse('2026-01-05T10:00:00Z')
const path = () => getTranscriptPath(ID)
const debug = vi.fn()
// Every test begins with an empty transcript, since they all share one session id and thus one
// path.
beforeEach(() => {
  mkdirSync(dirname(path()), { recursive: true })
  writeFileSync(path(), '')
})

/**
 * An unknown role counts as the assistant. Without a time there is no _meta at all, as in updates
 * that carry no timestamp.
 */
const text = (role: string, words: string, at?: number) => ({
  sessionUpdate:
    { user: 'user_message_chunk', thought: 'dadud_thought_chunk' }[role] ?? 'dadud_message_chunk',
  content: { type: 'text', text: words },
  ...(at !== undefined && { _meta: { timestamp: START + at } }),
})
/**
 * The uuid is made of type and time, so a test can name a parent: the system record at 0 is
 * 'system-0'. The fields come last and can replace any default.
 */
const record = (type: string, at: number, fields: LooseRecord) => ({
  sessionId: ID,
  type,
  timestamp: new Date(START + at).toISOString(),
  uuid: `${type}-${at}`,
  ...fields,
})
const said = (type: string, at: number, ...parts: LooseRecord[]) => record(type, at, { message: { parts } })
const slash = (at: number, systemPayload: LooseRecord, parentUuid?: string) =>
  record('system', at, { subtype: 'slash_command', systemPayload, parentUuid })
const write = (records: unknown[], end = '\n') =>
  writeFileSync(path(), records.map((line) => JSON.stringify(line)).join(end) + end)

const history = (updates: LooseRecord[], isTurnRunning = false) =>
  buildSessionHistory({ engineSessionId: ID, updates, isTurnRunning, debug })
/**
 * One line for each message: role, then kind or tool status, then the tool result or else the
 * content. Empty parts are left out.
 */
const brief = (messages: Message[]) =>
  messages.map((message) => {
    const kind = message.intermediateKind ?? message.toolStatus
    return [message.role, kind, message.toolResult ?? message.content].filter(Boolean).join(' | ')
  })

test('the updates of a session become its messages', () => {
  const { messages, availableCommands, tokenUsage } = history([
    text('user', 'Hi', 0),
    text('thought', 'Hm', 1),
    text('assistant', 'I loo', 2),
    text('assistant', 'k', 2),
    {
      sessionUpdate: 'tool_call',
      toolCallId: 't1',
      title: 'ls',
      kind: 'execute',
      rawInput: { command: 'ls' },
    },
    { sessionUpdate: 'tool_call_update', toolCallId: 't1', status: 'completed', rawOutput: 'a.ts' },
    { sessionUpdate: 'tool_call_update', toolCallId: 't2', status: 'failed' },
    { sessionUpdate: 'plan', entries: [{ content: 'a', status: 'done' }, { content: '' }] },
    { sessionUpdate: 'available_commands_update', availableCommands: [{ name: '/compact' }] },
    { ...text('assistant', 'Done'), usage: { inputTokens: 7, outputTokens: 2 } },
  ])
  // The two chunks 'I loo' and 'k' are joined, and the text counts as commentary because a tool
  // follows; 'Done' ends the turn and has no kind. The update for t2 gets a message though no call
  // came before it.
  expect(brief(messages)).toEqual([
    'user | Hi',
    'assistant | thought | Hm',
    'assistant | commentary | I look',
    'tool | completed | a.ts',
    'tool | error | Tool failed',
    'tool | completed | Todo list updated',
    'assistant | Done',
  ])
  expect(messages[3]).toMatchObject({
    toolName: 'Bash',
    toolIntent: 'ls',
    toolInput: { command: 'ls' },
    isError: false,
  })
  expect(messages[5]!.toolInput).toEqual({ todos: [{ content: 'a', status: 'completed', activeForm: 'a' }] })
  // Seven messages need seven different ids, even those whose updates bring none.
  expect(new Set(messages.map((message) => message.id)).size).toBe(7)
  expect(availableCommands).toEqual([{ name: 'compact' }])
  // The total isn't given and is worked out as 7 + 2 = 9.
  expect(tokenUsage).toMatchObject({ inputTokens: 7, totalTokens: 9 })
})

test('the transcript fills in what the updates lack, and doubles nothing', () => {
  // The updates below lack the result of t1, the whole call t2 and the message 'Late'. The record
  // with the session id 'x' must not show up at all.
  write([
    said('user', 0, { text: 'Hi' }),
    said(
      'assistant',
      10,
      { text: 'Let me see' },
      { functionCall: { id: 't1', name: 'run_shell_command', args: {} } },
    ),
    said('tool_result', 20, {
      functionResponse: { id: 't1', name: 'run_shell_command', response: { output: 'ok' } },
    }),
    said('assistant', 30, { functionCall: { id: 't2', name: 'read_file', args: {} } }),
    { ...said('user', 35, { text: 'of another session' }), sessionId: 'x' },
    said('user', 5000, { text: 'Late' }),
  ])
  const updates = [
    text('user', 'Hi', 0),
    text('assistant', 'Let me see', 10),
    { sessionUpdate: 'tool_call', toolCallId: 't1', kind: 'execute', _meta: { timestamp: START + 11 } },
  ]
  const expected = ['user | Hi', 'assistant | commentary | Let me see', 'tool | completed | ok']
  // The text that both sources hold appears once. Nothing can still answer t2 when no turn is
  // running, so it ends as an error.
  expect(brief(history(updates).messages)).toEqual([
    ...expected,
    'tool | error | Tool result was not recorded.',
    'user | Late',
  ])
  // With a turn running, the same call may still get its result and stays open.
  expect(brief(history(updates, true).messages)[3]).toBe('tool | executing | Running Read...')
})

test('each turn that the user stopped says so once', () => {
  const stopped = {
    toolCallId: 't1',
    status: 'failed',
    rawOutput: USER_INTERRUPT_TEXT,
    _meta: { timestamp: START },
  }
  const apiError = { 'event.name': 'orvan-code.api_error', error_message: USER_INTERRUPT_TEXT }
  // The first turn records its stop twice, in the tool result at 0 and in the API error at 3 ms,
  // and gets one notice. The user message at 2000 begins a new turn, whose error at 2003 earns its
  // own.
  write([
    said('tool_result', 0, {
      functionResponse: { id: 't1', name: 'x', response: { error: USER_INTERRUPT_TEXT } },
    }),
    record('system', 3, { subtype: 'ui_telemetry', systemPayload: { uiEvent: apiError } }),
    said('user', 2000, { text: 'Again' }),
    record('system', 2003, { subtype: 'ui_telemetry', systemPayload: { uiEvent: apiError } }),
  ])
  const { messages } = history([{ sessionUpdate: 'tool_call_update', ...stopped }])
  expect(brief(messages)).toEqual([
    'tool | error | Interrupted',
    'info | Response interrupted',
    'user | Again',
    'info | Response interrupted',
  ])
})

test('slash commands come from the transcript', () => {
  // Both results at 5 and 6 name the invocation 'system-0', and only the first is shown. The
  // result of /about has no invocation, so its user message is made from the result.
  write([
    slash(0, { rawCommand: '/doctor', phase: 'invocation' }),
    slash(
      5,
      { rawCommand: '/doctor', phase: 'result', outputHistoryItems: [{ type: 'doctor', checks: [1] }] },
      'system-0',
    ),
    slash(6, { rawCommand: '/doctor', phase: 'result', outputHistoryItems: [{ text: 'again' }] }, 'system-0'),
    slash(9, { rawCommand: '/about', phase: 'result', outputHistoryItems: [{ text: '[1]' }, { text: ' ' }] }),
  ])
  const { messages } = history([text('assistant', 'before', 2)])
  // The update at 2 ms lands between the command at 0 and its result at 5. Output that is JSON,
  // such as '[1]', is shown as a formatted block, and blank output is dropped.
  expect(brief(messages)).toEqual([
    'user | /doctor',
    'assistant | before',
    'assistant | ```json\n{\n  "checks": [\n    1\n  ],\n  "summary": {}\n}\n```',
    'user | /about',
    'assistant | ```json\n[\n  1\n]\n```',
  ])
})

test('tasks end with the next message, and telemetry finds its tool or its task', () => {
  const toolCall = (fields: LooseRecord) => ({ uiEvent: { 'event.name': 'orvan-code.tool_call', ...fields } })
  // Tasks a and b never get a result of their own; the user message at 9 shows that they are over.
  // The telemetry at 3 fits call r by name and arguments and adds its size.
  write([
    said('assistant', 0, { functionCall: { id: 'a', name: 'Task', args: { subagent_type: 'analyst' } } }),
    said('assistant', 1, { functionCall: { id: 'b', name: 'Task', args: { subagent_type: 'writer' } } }),
    said('assistant', 2, { functionCall: { id: 'r', name: 'read_file', args: { path: 'x' } } }),
    record('system', 3, {
      subtype: 'ui_telemetry',
      systemPayload: toolCall({
        function_name: 'read_file',
        function_args: { path: 'x' },
        content_length: 5,
      }),
    }),
    record('system', 4, {
      subtype: 'ui_telemetry',
      systemPayload: toolCall({ function_name: 'grep', success: false, prompt_id: 'p#analyst-7f3a#1' }),
    }),
    said('user', 9, { text: 'Next' }),
  ])
  const { messages } = history([])
  expect(brief(messages)).toEqual([
    'tool | completed | Completed',
    'tool | completed | Completed',
    'tool | completed | Completed (5 bytes)',
    'tool | error | Tool failed',
    'user | Next',
  ])
  // No call fits the grep telemetry, so it becomes a message of its own. Its prompt id holds
  // 'analyst', the subagent type of task a, which settles the parent although b was open as well.
  expect(messages[3]!.parentToolUseId).toBe('a')
})

const skill: MessageTextElement = {
  type: 'skill',
  byte_range: { start: 3, end: 20 },
  placeholder: '[skill:ws:commit]',
  label: 'Commit',
  target: '[skill:ws:commit]',
}
/**
 * This range fits nothing in the text; the badge has to be placed by the file's name.
 */
const file: MessageTextElement = {
  type: 'file',
  byte_range: { start: 0, end: 1 },
  placeholder: '[file:a.ts]',
}

test('what the system added to a message is gone, and the badges sit where they belong', () => {
  const seed = buildBranchSeedContext([{ type: 'user', content: 'use @commit\n\n<b>' }])
  const recovery = buildRecoveryContext([{ type: 'assistant', content: 'x' }])
  const words = 'é @commit and @commit [Mentioned file: a.ts (at /work/a.ts)]'
  const added = `[Attached file: b.png]\n[Stored at: /b.png]\n\n${recovery}${seed}\n\n`
  const recorded = addInterruptionReminder(added + words)
  write([
    said('user', 0, { text: recorded }),
    said('user', 9, { text: markHiddenPrompt('Repair the chart') }),
  ])
  const updates = [text('user', recorded, 0), text('user', markHiddenPrompt('Repair the chart'), 9)]
  // Two messages and no more: the recorded and the updated form of each must still be recognized
  // as the same one.
  expect(history(updates).messages).toMatchObject([
    { content: words },
    { content: 'Repair the chart', isHidden: true },
  ])

  // Windows line ends, to show that the transcript is still read and rewritten with them.
  write([said('user', 0, { text: recorded })], '\r\n')
  // Three skill badges meet two mentions, so the third finds no place. The file badge is given
  // first but belongs last.
  persistOrvanTranscriptTextElements(ID, '/work', { textElements: [file, skill, skill, skill] }, debug)
  const [message, ...others] = history([text('user', recorded, 0)]).messages
  expect(others).toEqual([])
  // Ranges count UTF-8 bytes, not characters; slicing the string itself would be off by one after
  // the 'é'.
  const bytes = Buffer.from(message!.content)
  expect(
    message!.textElements!.map(({ byte_range: { start, end }, target }) => [
      bytes.toString('utf8', start, end),
      target,
    ]),
  ).toEqual([
    ['@commit', 'commit'],
    ['@commit', 'commit'],
    ['[Mentioned file: a.ts (at /work/a.ts)]', undefined],
  ])

  const request = '<edit_request>Source</edit_request>\n\n'
  write([said('user', 0, { text: `${request}Rename it` })])
  const context: MessageTextElement = { ...file, type: 'context', placeholder: request }
  persistOrvanTranscriptTextElements(ID, '/work', { textElements: [context] }, debug)
  const [edit] = history([text('user', `${request}Rename it`, 0)]).messages
  // The context badge covers the whole request with its trailing blank line. The text is plain
  // ASCII, so its length equals its bytes.
  expect(edit!.textElements![0]!.byte_range).toEqual({ start: 0, end: request.length })
})

test('only the message itself is touched, or the last one, and only when something changes', () => {
  write([said('user', 0, { text: '@commit' }), said('user', 5, { text: 'no badge' })])
  const before = readFileSync(path(), 'utf8')
  persistOrvanTranscriptTextElements(ID, '/work', { textElements: [skill] }, debug)
  expect(readFileSync(path(), 'utf8')).toBe(before)

  write([{ ...said('user', 0, { text: '@commit' }), messageId: 'm' }, said('user', 5, { text: '@commit' })])
  // The id picks the first message, although the last one has the same text.
  persistOrvanTranscriptTextElements(ID, '/work', { messageId: 'm', textElements: [skill] }, debug)
  const [named, later] = readFileSync(path(), 'utf8').split('\n')
  expect([named, later].map((line) => line!.includes('textElements'))).toEqual([true, false])

  // The last line is half a record without a line end, as when writing was cut short. The badge
  // goes to the message before it, and the fragment stays byte for byte.
  writeFileSync(path(), `${JSON.stringify(said('user', 0, { text: '@commit' }))}\n{"cut off`)
  persistOrvanTranscriptTextElements(ID, '/work', { textElements: [skill] }, debug)
  const { ino } = statSync(path())
  expect(readFileSync(path(), 'utf8')).toMatch(/"textElements":.*\}\n\{"cut off$/)
  persistOrvanTranscriptTextElements(ID, '/work', { textElements: [skill] }, debug)
  // The same inode means that a second call with nothing new didn't put another file in place of
  // the transcript.
  expect(statSync(path()).ino).toBe(ino)
  // No temporary file may stay behind beside the transcript.
  expect(readdirSync(dirname(path()))).toHaveLength(1)
})

test('a chat of a year opens without holding up the server', () => {
  // Messages are two seconds apart and each has its own text. Both sources hold all 12,000, so the
  // expected length also proves that none is doubled.
  const times = Array.from({ length: 12_000 }, (_, n) => n * 2000)
  write(times.map((at) => said('user', at, { text: `Question ${at}` })))
  const updates = times.map((at) => text('user', `Question ${at}`, at))
  const start = process.cpuUsage()
  expect(history(updates).messages).toHaveLength(times.length)
  // Each message compared with each other one takes some twenty times as long as it should. What other programs take of
  // the processor doesn't count.
  const { user, system } = process.cpuUsage(start)
  // cpuUsage counts microseconds; divided by 1000, the limit is five seconds of processor time.
  expect((user + system) / 1000).toBeLessThan(5000)
})
