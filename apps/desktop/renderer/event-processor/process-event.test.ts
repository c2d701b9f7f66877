/*
 * Checks processEvent by playing short runs of events into a session and looking at the messages,
 * fields and effects that come out. The small builders make user messages and completed texts with
 * fixed defaults, so that a test names just what matters to it. Several cases depend on the order
 * of events, since a page may hold half a text or an unconfirmed message when the server's version
 * arrives.
 */
import type { EventOf, SessionEventBody } from '@lumet/shared/protocol/session-events'
import { foldEvent } from '@lumet/shared/sessions/fold-event'
import type { Message } from '@lumet/shared/sessions/message-types'
import type { Session } from '@lumet/shared/sessions/session-projection'
import { expect, test } from 'vitest'
import type { Effect } from './effects'
import { createEmptySession, processEvent } from './process-event'

const user = (id: string, fields: Partial<Message> = {}): Message => ({
  id,
  role: 'user',
  content: `Text of ${id}`,
  timestamp: 1000,
  ...fields,
})

/**
 * Each event goes into the session that the one before it returned, while the effects of all of
 * them gather in one list. The session starts with isProcessing true, so a test that expects false
 * shows that an event ended the work.
 */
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

/**
 * Unless a test says otherwise, the text belongs to turn t and counts as the answer, because
 * isIntermediate is not set.
 */
const text = (messageId: string, fields: Partial<EventOf<'text_complete'>> = {}): SessionEventBody => ({
  type: 'text_complete',
  text: `Text of ${messageId}`,
  turnId: 't',
  messageId,
  timestamp: 7,
  ...fields,
})

// The same events go two ways: through processEvent, with everything a page adds, and through
// foldEvent alone. Both must end in the same messages, or a page would look different after
// loading the session again.
test('a page that followed a turn shows what the server has of it', () => {
  const error = { code: 'x', title: 'Lost', message: 'No network', actions: [], canRetry: true }
  const sent = user('server', { content: 'Hello' })
  const named = { messageId: 'tool', timestamp: 8 }
  const events: SessionEventBody[] = [
    { type: 'user_message', message: sent, status: 'accepted', optimisticMessageId: 'page' },
    { type: 'text_delta', delta: 'Let me ', turnId: 't' },
    { type: 'text_delta', delta: 'lo', turnId: 't' },
    text('m1', { isIntermediate: true }),
    text('m2', { isIntermediate: true }),
    { type: 'status', message: 'Compacting', statusType: 'compacting' },
    { type: 'info', message: 'Compacted', statusType: 'compaction_complete', messageId: 'i', timestamp: 9 },
    { type: 'tool_start', toolUseId: 'c', toolName: 'Read', ...named },
    { type: 'tool_result', toolUseId: 'c', result: 'Full output saved to /f', isError: true },
    // Without pieces before it: it must not replace what was said on the way.
    text('m3'),
    { type: 'complete', hasUnread: true },
    { type: 'typed_error', error, messageId: 'e', timestamp: 10 },
  ]
  const { messages, session } = run(events, [user('page', { content: 'Hello', isPending: true })])
  // These two marks are the page's own and the plain fold does not set them, so they are taken off
  // before comparing.
  const shown = messages.map(({ isPending: _pending, isStreaming: _streaming, ...message }) => message)
  expect(shown).toEqual(events.reduce(foldEvent, []))
  // The page's id has given way to the server's, both pieces of streamed text have become m1, and
  // the compacting status is gone. m2 and m3 came without pieces and stand as messages of their
  // own, because the texts before them in the turn are intermediate and may not be taken over.
  expect(shown.map(({ id }) => id)).toEqual(['server', 'm1', 'm2', 'i', 'tool', 'm3', 'e'])
  expect(session).toMatchObject({ isProcessing: false, hasUnread: true })
})

test('a thought shows as one while it streams', () => {
  // The event carries just the kind; isIntermediate is derived from it when the first piece makes
  // the message.
  const { messages } = run([{ type: 'text_delta', delta: 'Hm', turnId: 't', intermediateKind: 'thought' }])
  expect(messages).toMatchObject([{ content: 'Hm', isStreaming: true, isIntermediate: true }])
})

// The stop has already ended the streaming, so the text can no longer be found by that mark. It is
// found as the last answer of turn t, takes the id m, and its piece "Te" gives way to the full
// text.
test('a text completed after a stop is no second message', () => {
  const { messages } = run([
    { type: 'text_delta', delta: 'Te', turnId: 't' },
    { type: 'interrupted' },
    text('m'),
  ])
  expect(messages).toMatchObject([{ id: 'm', content: 'Text of m', isStreaming: false }])
})

// Either event may be the first sign of a killed server: the end of the turn, or the same question
// being processed anew.
test.each<SessionEventBody>([
  { type: 'complete', wasCutShort: true, wasKilled: true },
  { type: 'user_message', message: user('asked'), status: 'processing' },
])('half a text goes with the server that was killed: $type', (event) => {
  const half = { type: 'text_delta', delta: 'Te', turnId: 'killed' } as const
  const call = {
    type: 'tool_start',
    toolUseId: 'c',
    toolName: 'Read',
    messageId: 'tool',
    timestamp: 8,
  } as const
  // The tool call stands between the two halves to tell them apart. If the first half outlived a
  // new start, the next piece would be added to it, and m would come before the tool.
  const { messages } = run([half, event, call, { ...half, turnId: 't' }, text('m')], [user('asked')])
  expect(messages.map(({ id }) => id)).toEqual(['asked', 'tool', 'm'])
})

test('a stop keeps what was said, and gives back what waited', () => {
  const attachments: Message['attachments'] = []
  const waiting = user('waiting', { isQueued: true, attachments })
  const { session, effects, messages } = run(
    [
      { type: 'text_delta', delta: 'Half' },
      { type: 'status', message: 'Busy' },
      { type: 'interrupted', queuedMessages: ['', 'a', 'b'], withdrawn: [waiting] },
    ],
    [waiting],
  )
  // The status and the withdrawn message are both gone; the half text stays and no longer streams.
  expect(messages).toMatchObject([{ role: 'assistant', content: 'Half', isStreaming: false }])
  expect(session).toMatchObject({ isProcessing: false, currentStatus: undefined })
  // The empty text is left out and the others are joined by a blank line: '', a and b give
  // "a\n\nb".
  expect(effects).toEqual([{ type: 'restore_input', text: 'a\n\nb', attachments: [] }])
})

test('a message of the page becomes the server’s, also when its text was sent twice', () => {
  const sent = user('page', { isPending: true, attachments: [] })
  const earlier = user('old', { content: sent.content })
  const message = user('server', { content: sent.content })
  const { messages } = run(
    [{ type: 'user_message', message, status: 'accepted', optimisticMessageId: 'page' }],
    [earlier, sent],
  )
  // The match goes by optimisticMessageId, not by content, so the earlier message with the same
  // text keeps its id. The attachments stay although the server's message carries none.
  expect(messages).toEqual([earlier, { ...sent, id: 'server', isPending: false, isQueued: false }])

  // Over a bad line they may come late.
  const ids = ['a', 'b']
  const accepted = ids.map((id) => ({ type: 'user_message', message: user(id), status: 'accepted' }) as const)
  // The list starts as a, b, both pending, and the note lands behind them. Accepting a moves it
  // behind the note: b, note, a. Accepting b then gives note, a, b.
  const late = run(
    [{ type: 'info', message: 'Note' }, ...accepted],
    ids.map((id) => user(id, { isPending: true })),
  )
  // The note is compared by its role, since its event carries no id.
  expect(late.messages.map(({ role, id }) => (role === 'user' ? id : role))).toEqual(['info', ...ids])
})

test('notes, usage and settings', () => {
  const { session, messages } = run([
    { type: 'info', message: 'Signing in again', level: 'info' },
    { type: 'usage_update', tokenUsage: { inputTokens: 5, contextWindow: 100 } },
    { type: 'usage_update', tokenUsage: { inputTokens: 6 } },
    { type: 'session_model_changed', model: null },
    { type: 'session_archived' },
  ])
  expect(messages).toMatchObject([{ role: 'info', content: 'Signing in again' }])
  // The second usage update names no context window and would leave it at 100; it is the change of
  // model that takes it away.
  expect(session).toMatchObject({
    tokenUsage: { inputTokens: 6, contextWindow: undefined },
    model: undefined,
    isArchived: true,
  })
})

// Readers may compare sessions by identity, so toBe is needed here: an equal copy would pass
// toEqual.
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
