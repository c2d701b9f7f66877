import { expect, test } from 'vitest'
import type { EventOf, SessionEventBody } from '../protocol/session-events'
import { foldEvent } from './fold-event'
import type { Message } from './message-types'
import { endToolsOfLostProcess } from './tool-messages'

const fold = (events: SessionEventBody[], messages: Message[] = []): Message[] =>
  events.reduce(foldEvent, messages)

const said = (id: string, fields: Partial<Message> = {}): Message => ({
  id,
  role: 'user',
  content: `Text of ${id}`,
  timestamp: 1,
  ...fields,
})

const call = (toolUseId: string, fields: Partial<EventOf<'tool_start'>> = {}): SessionEventBody => ({
  type: 'tool_start',
  toolName: 'Read',
  toolUseId,
  toolInput: {},
  ...fields,
})
const result = (
  toolUseId: string,
  text: string,
  fields: Partial<EventOf<'tool_result'>> = {},
): SessionEventBody => ({ type: 'tool_result', toolUseId, result: text, ...fields })

const statuses = (messages: Message[]): unknown[] =>
  messages.filter(({ role }) => role === 'tool').map(({ toolStatus, toolResult }) => [toolStatus, toolResult])

test('a text that arrives twice is one message', () => {
  const text = { type: 'text_complete', messageId: 'm', timestamp: 5 } as const
  const messages = fold([
    { ...text, text: 'Ha' },
    { ...text, text: 'Hallo' },
  ])
  expect(messages).toMatchObject([{ id: 'm', role: 'assistant', content: 'Hallo', timestamp: 5 }])
})

test('a call that starts twice, or after its result, is one message', () => {
  const twice = fold([
    call('t', { toolIntent: 'Look', timestamp: 5 }),
    call('t', { toolIntent: 'Other', toolInput: { path: 'a' }, timestamp: 9 }),
    call('t'),
  ])
  expect(twice).toMatchObject([{ toolInput: { path: 'a' }, toolIntent: 'Look', timestamp: 5 }])
  const late = fold([result('t', 'content'), call('t', { toolIntent: 'Look' })])
  expect(late).toMatchObject([{ toolName: 'Read', toolIntent: 'Look', toolStatus: 'completed' }])
})

test.each([
  ['File contents', undefined, { toolStatus: 'completed', isError: false }],
  ['Command failed', true, { toolStatus: 'error', isError: true }],
  ['  Error: no', false, { toolStatus: 'error' }],
  ['[ERROR] no', false, { toolStatus: 'error' }],
  ['Warning: Error: no', false, { toolStatus: 'completed' }],
  [
    'Too long. Full output saved to /f',
    true,
    { toolStatus: 'completed', isError: false, errorCode: 'response_too_large' },
  ],
])('the result %j with the error flag %s', (text, isError, expected) => {
  expect(fold([call('t'), result('t', text, { isError })])).toMatchObject([{ toolResult: text, ...expected }])
})

test("a task's result ends the tools inside it, and nothing else", () => {
  const inTask = { parentToolUseId: 't' }
  const messages = fold([
    call('t', { toolName: 'Task' }),
    call('c1', inTask),
    call('c2', inTask),
    call('other'),
    result('c2', 'Error: no'),
    result('t', 'Done'),
  ])
  expect(statuses(messages)).toEqual([
    ['completed', 'Done'],
    ['completed', ''],
    ['error', 'Error: no'],
    ['executing', undefined],
  ])
})

test('a background task outlives its turn, but not its process', () => {
  const background = fold([
    call('t'),
    { type: 'task_backgrounded', toolUseId: 't', taskId: 'b' },
    result('t', 'Started'),
    call('shell'),
    { type: 'shell_backgrounded', toolUseId: 'shell', shellId: 'sh' },
    { type: 'complete' },
  ])
  expect(statuses(background)).toEqual([
    ['backgrounded', 'Started'],
    ['completed', ''],
  ])
  const ended = (status: 'completed' | 'failed' | 'stopped', summary?: string): unknown =>
    statuses(fold([{ type: 'task_completed', taskId: 'b', status, summary }], background))[0]
  expect(ended('completed', 'Found 3 files')).toEqual(['completed', 'Found 3 files'])
  expect(ended('failed')).toEqual(['error', 'Background task failed'])
  expect(ended('stopped', '')).toEqual(['completed', 'Background task stopped'])
  expect(statuses(endToolsOfLostProcess(background))[0]).toEqual(['completed', 'Started'])
})

test('an error ends what ran, and keeps its ways out', () => {
  const actions = [{ key: 's', label: 'Settings', action: 'open_settings' }]
  const error = { code: 'network_error', title: 'Failed', message: 'No API', actions, canRetry: true }
  const [tool, shown] = fold([call('t'), { type: 'typed_error', error, messageId: 'e', timestamp: 7 }])
  expect(tool).toMatchObject({ toolStatus: 'error', toolResult: 'Error occurred' })
  expect(shown).toMatchObject({
    id: 'e',
    role: 'error',
    content: 'Failed: No API',
    timestamp: 7,
    errorCode: 'network_error',
    errorActions: actions,
    errorCanRetry: true,
  })
  const untold = { ...error, title: '', message: '' }
  expect(fold([{ type: 'typed_error', error: untold }])).toMatchObject([{ content: 'An error occurred' }])
})

test('a stop takes back the messages that waited, but not one that came meanwhile', () => {
  const messages = fold(
    [call('t'), { type: 'interrupted', message: said('note', { role: 'info' }), withdrawn: [said('q1')] }],
    [said('u'), said('q1', { isQueued: true }), said('q2', { isQueued: true })],
  )
  expect(messages).toMatchObject([
    { id: 'u' },
    { id: 'q2' },
    { toolStatus: 'error', toolResult: 'Interrupted' },
    { id: 'note' },
  ])
})

test('a message that waits comes behind what was said meanwhile', () => {
  const waiting: SessionEventBody = { type: 'user_message', message: said('q'), status: 'queued' }
  const taken: SessionEventBody = { type: 'user_message', message: said('q'), status: 'processing' }
  const marksOf = (messages: Message[]) => messages.map(({ id, isQueued }) => [id, isQueued])
  const held = fold([waiting], [said('first')])
  expect(marksOf(held)).toEqual([
    ['first', undefined],
    ['q', true],
  ])
  // The news of its waiting may come late.
  expect(marksOf(fold([taken, waiting], [...held, said('answer')]))).toEqual([
    ['first', undefined],
    ['answer', undefined],
    ['q', false],
  ])
})

test('an edited message takes the place of the old one, and all that followed goes', () => {
  const edited = said('b', { content: 'New' })
  const old = [said('a'), said('b', { textElements: [] }), said('c')]
  const event = { type: 'message_content_updated', message: edited, truncateAfterMessageId: 'b' } as const
  expect(fold([event], old)).toEqual([said('a'), edited])
})

test('a submitted plan ends the call that submitted it', () => {
  const plan = said('plan-1', { role: 'plan', content: '# Plan' })
  const submit = call('t', { toolName: 'mcp__session__SubmitPlan' })
  expect(fold([submit, { type: 'plan_submitted', message: plan }])).toMatchObject([
    { toolStatus: 'completed', toolResult: 'Plan submitted for review' },
    plan,
  ])
})

test('a sign-in request is answered once', () => {
  const request = said('r', { role: 'auth-request', authRequestId: 'r', authStatus: 'pending' })
  const answer = { type: 'auth_completed', requestId: 'r', success: false } as const
  const cancelled = fold([{ ...answer, cancelled: true }], [request])
  expect(cancelled).toMatchObject([{ authStatus: 'cancelled' }])
  expect(fold([{ ...answer, success: true }], cancelled)).toBe(cancelled)
})
