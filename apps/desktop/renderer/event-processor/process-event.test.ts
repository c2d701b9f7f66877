import type { SessionEventBody } from '@lumet/shared/protocol/session-events'
import type { Message } from '@lumet/shared/sessions/message-types'
import type { Session } from '@lumet/shared/sessions/session-projection'
import { expect, test } from 'vitest'
import { createEmptySession } from './helpers'
import { processEvent } from './process-event'
import type { Effect } from './types'

const user = (id: string, fields: Partial<Message> = {}): Message => ({
  id,
  role: 'user',
  content: `Text of ${id}`,
  timestamp: 1000,
  ...fields,
})

function run(events: SessionEventBody[], messages: Message[] = []) {
  let session: Session = { ...createEmptySession('s', 'w'), messages }
  const effects: Effect[] = []
  for (const event of events) {
    const result = processEvent(session, { ...event, sessionId: 's' })
    session = result.session
    effects.push(...result.effects)
  }
  return { session, effects, messages: session.messages }
}

const toolOf = (messages: Message[], toolUseId: string) =>
  messages.find((message) => message.toolUseId === toolUseId)

const call = (toolUseId: string, fields = {}): SessionEventBody => ({
  type: 'tool_start',
  toolUseId,
  toolName: 'Read',
  ...fields,
})
const result = (toolUseId: string, text: string, fields = {}): SessionEventBody => ({
  type: 'tool_result',
  toolUseId,
  result: text,
  ...fields,
})

test('a turn with thoughts, a tool and an answer', () => {
  const { messages, session } = run([
    { type: 'text_delta', delta: 'Let me ', turnId: 't' },
    { type: 'text_delta', delta: 'lo', turnId: 't' },
    { type: 'text_complete', text: 'Let me look.', turnId: 't', isIntermediate: true, messageId: 'm1' },
    { type: 'text_complete', text: 'A thought.', turnId: 't', isIntermediate: true, messageId: 'm2' },
    call('c1', { turnId: 't' }),
    call('c1', { turnId: 't', toolInput: { path: 'a' } }),
    result('c1', 'content'),
    // Without pieces before it: it must not replace what was said on the way.
    { type: 'text_complete', text: 'Done.', turnId: 't', messageId: 'm3', timestamp: 7 },
    { type: 'complete', hasUnread: true },
  ])
  expect(messages.map(({ role, content }) => [role, content])).toEqual([
    ['assistant', 'Let me look.'],
    ['assistant', 'A thought.'],
    ['tool', ''],
    ['assistant', 'Done.'],
  ])
  expect(messages.map(({ id }) => id)).toEqual(['m1', 'm2', expect.any(String), 'm3'])
  expect(toolOf(messages, 'c1')).toMatchObject({ toolStatus: 'completed', toolInput: { path: 'a' } })
  expect(session).toMatchObject({ isProcessing: false, hasUnread: true, lastMessageRole: 'assistant' })
})

test('a thought shows as one while it streams', () => {
  const { messages } = run([{ type: 'text_delta', delta: 'Hm', turnId: 't', intermediateKind: 'thought' }])
  expect(messages).toMatchObject([{ content: 'Hm', isStreaming: true, isIntermediate: true }])
})

test('a completed text that arrives again, or after a stop, is no second message', () => {
  const complete: SessionEventBody = { type: 'text_complete', text: 'Whole', turnId: 't', messageId: 'm' }
  expect(run([complete, complete]).messages).toHaveLength(1)
  const { messages } = run([
    { type: 'text_delta', delta: 'Wh', turnId: 't' },
    { type: 'interrupted' },
    complete,
  ])
  expect(messages).toMatchObject([{ id: 'm', content: 'Whole', isStreaming: false }])
})

test.each<[string, SessionEventBody, Partial<Message>]>([
  ['plain', result('c', 'fine'), { toolStatus: 'completed', isError: false }],
  ['unmarked error', result('c', '  Error: no', { isError: false }), { toolStatus: 'error', isError: true }],
  [
    'saved output',
    result('c', 'Too long. Full output saved to /f', { isError: true }),
    { toolStatus: 'completed', isError: false, errorCode: 'response_too_large' },
  ],
])('tool result: %s', (_name, event, expected) => {
  expect(run([call('c'), event]).messages).toMatchObject([expected])
  // A sub-agent's tool may tell its result before its start.
  expect(run([event, call('c', { toolIntent: 'Look' })]).messages).toMatchObject([
    { ...expected, toolIntent: 'Look' },
  ])
})

test('background work outlives its turn; what a sub-agent left open ends with it', () => {
  const { messages } = run([
    call('task', { toolName: 'Task' }),
    call('child', { parentToolUseId: 'task' }),
    result('task', 'done'),
    call('bg'),
    { type: 'task_backgrounded', toolUseId: 'bg', taskId: 'b' },
    result('bg', 'started'),
    call('shell'),
    { type: 'shell_backgrounded', toolUseId: 'shell', shellId: 'sh' },
    { type: 'complete' },
  ])
  const statuses = messages.map(({ toolUseId, toolStatus }) => [toolUseId, toolStatus])
  expect(statuses).toEqual([
    ['task', 'completed'],
    ['child', 'completed'],
    ['bg', 'backgrounded'],
    ['shell', 'completed'],
  ])
  const stopped: SessionEventBody = { type: 'task_completed', taskId: 'b', status: 'stopped' }
  expect(toolOf(run([stopped], messages).messages, 'bg')).toMatchObject({
    toolStatus: 'completed',
    toolResult: 'Background task stopped',
  })
})

test('errors and stops end what runs and keep what was said', () => {
  const streaming: SessionEventBody[] = [{ type: 'text_delta', delta: 'Half' }, call('c')]
  const error = { code: 'x', title: 'Lost', message: 'No network', actions: [], canRetry: true }
  const failed = run([...streaming, { type: 'typed_error', error }])
  expect(failed.messages).toMatchObject([
    { content: 'Half', isStreaming: false },
    { toolStatus: 'error', toolResult: 'Error occurred' },
    { role: 'error', content: 'Lost: No network', errorCode: 'x', errorCanRetry: true },
  ])
  expect(failed.session.isProcessing).toBe(false)

  const stopped = run(
    [...streaming, { type: 'status', message: 'Busy' }, { type: 'interrupted', queuedMessages: ['a', 'b'] }],
    [user('waiting', { isQueued: true })],
  )
  expect(stopped.messages.map(({ role }) => role)).toEqual(['assistant', 'tool'])
  expect(stopped.session.currentStatus).toBeUndefined()
  expect(stopped.effects).toEqual([{ type: 'restore_input', text: 'a\n\nb' }])
})

test('a message of the page becomes the server’s, also when its text was sent twice', () => {
  const sent = user('page', { isPending: true, attachments: [] })
  const earlier = user('old', { content: sent.content })
  const { messages } = run(
    [
      {
        type: 'user_message',
        message: user('server', { content: sent.content }),
        status: 'accepted',
        optimisticMessageId: 'page',
      },
    ],
    [earlier, sent],
  )
  expect(messages).toEqual([earlier, { ...sent, id: 'server', isPending: false, isQueued: false }])
})

test('a message that waits is marked, and comes behind what was said meanwhile', () => {
  const queued: SessionEventBody = { type: 'user_message', message: user('q'), status: 'queued' }
  const marksOf = (messages: Message[]) => messages.map(({ id, isQueued }) => [id, isQueued])
  const waiting = run([queued], [user('q', { isPending: true }), user('other')]).messages
  expect(marksOf(waiting)).toEqual([
    ['q', true],
    ['other', undefined],
  ])
  const taken: SessionEventBody = { type: 'user_message', message: user('q'), status: 'processing' }
  expect(marksOf(run([taken, queued], waiting).messages)).toEqual([
    ['other', undefined],
    ['q', false],
  ])
})

test('an edit runs the turn again from the edited message', () => {
  const { session } = run(
    [
      {
        type: 'message_content_updated',
        message: user('b', { content: 'New' }),
        truncateAfterMessageId: 'b',
      },
    ],
    [user('a'), user('b', { textElements: [] }), user('c')],
  )
  expect(session.messages).toEqual([user('a'), { ...user('b'), content: 'New' }])
  expect(session.isProcessing).toBe(true)
})

test('notes on a compaction, sign-ins, usage and settings', () => {
  const auth: Message = {
    id: 'auth',
    role: 'auth-request',
    content: '',
    timestamp: 1,
    authRequestId: 'r',
    authStatus: 'pending',
  }
  const cancelled: SessionEventBody = {
    type: 'auth_completed',
    requestId: 'r',
    success: false,
    cancelled: true,
  }
  const { session, messages } = run(
    [
      { type: 'status', message: 'Compacting', statusType: 'compacting' },
      { type: 'info', message: 'Compacted', statusType: 'compaction_complete' },
      cancelled,
      { ...cancelled, success: true },
      { type: 'usage_update', tokenUsage: { inputTokens: 5, contextWindow: 100 } },
      { type: 'usage_update', tokenUsage: { inputTokens: 6 } },
      { type: 'session_model_changed', model: null },
      { type: 'session_archived' },
    ],
    [auth],
  )
  expect(messages).toMatchObject([{ authStatus: 'cancelled' }, { role: 'info', content: 'Compacted' }])
  expect(session).toMatchObject({
    currentStatus: undefined,
    tokenUsage: { inputTokens: 6, contextWindow: 100 },
    model: undefined,
    isArchived: true,
  })
})

test('an event that changes nothing gives the session itself', () => {
  const session = createEmptySession('s', 'w')
  const events: SessionEventBody[] = [
    { type: 'task_progress', toolUseId: 'none', elapsedSeconds: 1 },
    { type: 'working_directory_error', error: 'Gone' },
    { type: 'permission_mode_changed', permissionMode: 'safe' },
  ]
  for (const event of events) {
    expect(processEvent(session, { ...event, sessionId: 's' }).session).toBe(session)
  }
})
