import { expect, test } from 'vitest'
import { mergeSessionRefreshResult, sessionFromFetch } from './merge-message-lists'
import type { Message } from './message-types'
import type { Session } from './session-projection'

const message = (id: string, content = '', fields: Partial<Message> = {}): Message => ({
  id,
  role: 'assistant',
  content,
  timestamp: 1,
  ...fields,
})
const streaming = (id: string, content: string): Message => message(id, content, { isStreaming: true })

const session = (messages: Message[], fields: Partial<Session> = {}): Session => ({
  id: 's',
  workspaceRootPath: '/w',
  workspaceId: 'w',
  workspaceName: 'W',
  isProcessing: false,
  messages,
  ...fields,
})

const [m1, m2, m3, m4] = ['m1', 'm2', 'm3', 'm4'].map((id) => message(id)) as [
  Message,
  Message,
  Message,
  Message,
]
const newM2 = message('m2', 'new')
const tool = (id: string, toolStatus: Message['toolStatus']) =>
  message(id, '', { role: 'tool', toolUseId: 'call', toolStatus })
const question = (id: string) => message(id, '', { role: 'user' })
const waiting = (id: string, isPending = false) =>
  message(id, '', { role: 'user', isQueued: true, isPending })
const note = (id: string) => message(id, 'Response interrupted', { role: 'info' })
const longer = streaming('m1', 'Hello there')

test.each<[string, boolean, Message[], Message[], Message[], boolean]>([
  ['nothing held yet', true, [], [m1, m2], [m1, m2], false],
  ['the server still reads the session', true, [m1, m2], [], [m1, m2], true],
  ['text streams in', true, [m1, streaming('m2', 'x')], [m1], [m1, streaming('m2', 'x')], true],
  ['both have news', true, [m1, m2, m3], [newM2, m4], [m1, newM2, m3, m4], true],
  ['the snapshot is behind the stream', true, [longer], [streaming('m1', 'Hello')], [longer], true],
  [
    'ids of the page',
    true,
    [tool('p', 'executing')],
    [tool('s', 'completed')],
    [tool('s', 'completed')],
    true,
  ],
  [
    'one text streams',
    true,
    [m1, streaming('p', 'a')],
    [m1, streaming('s', 'ab')],
    [m1, streaming('s', 'ab')],
    true,
  ],
  [
    'a note whose id was the page’s',
    true,
    [question('q'), note('p'), m1, question('r')],
    [question('q'), note('s'), m1, question('r')],
    [question('q'), note('s'), m1, question('r')],
    true,
  ],
  [
    'a message came to its turn after a stop',
    true,
    [question('q'), question('r'), note('s')],
    [question('q'), note('s'), question('r')],
    [question('q'), note('s'), question('r')],
    true,
  ],
  [
    'a text was completed',
    true,
    [m1, streaming('p', 'a')],
    [m1, message('s', 'ab')],
    [m1, message('s', 'ab')],
    true,
  ],
  [
    'a text was completed, and the page heard only of the stop behind it',
    true,
    [m1, message('p', 'a', { turnId: 't' })],
    [m1, message('s', 'ab', { turnId: 't' })],
    [m1, message('s', 'ab', { turnId: 't' })],
    true,
  ],
  [
    'the same was said twice in a turn',
    true,
    [message('m1', 'a', { turnId: 't' }), message('m2', 'a', { turnId: 't' })],
    [message('m1', 'a', { turnId: 't' })],
    [message('m1', 'a', { turnId: 't' }), message('m2', 'a', { turnId: 't' })],
    true,
  ],
  [
    'a message that waited was withdrawn, and another is on its way',
    true,
    [m1, waiting('gone'), waiting('new', true)],
    [m1, m2],
    [m1, m2, waiting('new', true)],
    true,
  ],
  [
    'an edit took answers away while another question is on its way',
    true,
    [question('q'), m1, m2, waiting('r', true)],
    [message('q', 'edited', { role: 'user' }), m3],
    [message('q', 'edited', { role: 'user' }), m3, waiting('r', true)],
    true,
  ],
  ['the server has more', true, [m1], [m1, m2], [m1, m2], false],
  [
    'the server has more, while a message is on its way',
    true,
    [m1, waiting('new', true)],
    [m1, m2, m3],
    [m1, m2, m3, waiting('new', true)],
    false,
  ],
  ['the turn is over', false, [m1, m2, m3], [m1], [m1], false],
])('%s', (_name, isProcessing, held, fetched, messages, preservedExistingMessages) => {
  const result = mergeSessionRefreshResult(session(held, { isProcessing }), session(fetched))
  expect(result).toEqual({ session: session(messages), preservedExistingMessages })
})

test('what the engine can’t tell now stays on the page', () => {
  const fetched = session([m2], { lacksMessages: true })
  expect(mergeSessionRefreshResult(session([m1, m2]), fetched).session.messages).toEqual([m1, m2])
})

test('a fetch brings messages, model, usage and unlisted sources, and leaves the rest as the page holds it', () => {
  const usage = { inputTokens: 1, outputTokens: 1, totalTokens: 2, contextTokens: 0, costUsd: 0 }
  const held = session([], { hasUnread: false, isProcessing: true, tokenUsage: usage, model: 'old' })
  const fetched = session([m1], {
    hasUnread: true,
    sessionFolderPath: '/w/s',
    messageCount: 1,
    model: 'new',
    enabledSourceSlugs: ['crm'],
  })
  expect(sessionFromFetch(held, fetched, 'Listed')).toMatchObject({
    hasUnread: false,
    isProcessing: true,
    tokenUsage: usage,
    sessionFolderPath: '/w/s',
    model: 'new',
    name: 'Listed',
    messages: [m1],
    messageCount: 1,
    enabledSourceSlugs: ['crm'],
  })
  const chosen = sessionFromFetch({ ...held, enabledSourceSlugs: [] }, fetched)
  expect(chosen.enabledSourceSlugs).toEqual([])
})
