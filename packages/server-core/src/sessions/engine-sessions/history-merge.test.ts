/*
 * Checks how the engine's record of a session and the messages that only the app holds become one
 * list. The first table calls mergeLocalMessages directly with a history and local messages and
 * compares order, text and images. The other tests go through applyEngineHistory with a managed
 * session, which first picks the app's own messages and then replaces the session's list. Times
 * are given in seconds after one base, and ids decide much of the outcome, so both matter as much
 * as the texts.
 */
import { randomUUID } from 'node:crypto'
import type { Message } from '@lumet/shared/sessions/message-types'
import { getSessionAttachmentsPath } from '@lumet/shared/sessions/session-folders'
import { mkdirSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { expect, test } from 'vitest'
import { getUnknownMessages } from '../agents/earlier-messages'
import { createTestContext } from '../fixtures/test-context'
import { applyEngineHistory, mergeLocalMessages } from './history-merge'
import { selectOwnMessages } from './own-messages'

/**
 * In milliseconds. The process-end test also uses it as the start of the engine's history, so
 * negative seconds there mean messages from before it.
 */
const TIME = 1_000_000
const preview = '```image-preview\n{"src":"chart.png"}\n```'
const image = {
  id: 'i',
  type: 'image',
  name: 'i.png',
  mimeType: 'image/png',
  size: 1,
  storedPath: '/i.png',
} as const

/**
 * Two messages with the same role and second get the same id, and the merge then takes them for
 * one message. Give an id in the fields where that isn't wanted, or another second.
 */
function message(
  role: Message['role'],
  content: string,
  seconds: number,
  fields?: Partial<Message>,
): Message {
  return { id: `${role}-${seconds}`, role, content, timestamp: TIME + seconds * 1000, ...fields }
}

/**
 * The "e" in the id is the engine session id that the tests hand to the merge, which uses it to
 * tell the engine's ids from the app's.
 */
const engine = (role: Message['role'], content: string, seconds: number): Message =>
  message(role, content, seconds, { id: `orvan-e-${seconds}` })

/** With an id as the engine gives them today. */
const answer = (content: string, seconds: number): Message =>
  message('assistant', content, seconds, { id: `orvan-e-${randomUUID()}-0` })

/**
 * An image without text comes out as " [image]", with the leading space.
 */
const summarize = (messages: Message[]) =>
  messages.map(({ content, attachments }) => (attachments ? `${content} [image]` : content))

// Without a shared id, the highest score wins. "Go on" at 59 scores 500 + 400 + 99 = 999 with the
// message at 60, but 900 with the one at 0, which is more than 30 seconds away. The mention scores
// 400 by its normalized text alone, as 40 seconds earn nothing. The queued "Next" is moved from
// second 1 to 4, the end of the history, while the plan keeps its second 2.
test.each<[name: string, history: Message[], local: Message[], merged: string[]]>([
  [
    'an image joins its message',
    [engine('user', 'Look', 0), engine('assistant', 'Nice', 1)],
    [message('user', 'Look', 10, { attachments: [image] })],
    ['Look [image]', 'Nice'],
  ],
  [
    'of several equal messages it joins the nearest',
    [engine('user', 'Go on', 0), engine('user', 'Go on', 60)],
    [message('user', 'Go on', 59, { attachments: [image] })],
    ['Go on', 'Go on [image]'],
  ],
  [
    'what the engine never got keeps its place, however close another message is',
    [engine('user', 'First', 0), engine('user', 'Third', 20)],
    [message('user', 'Second', 10, { attachments: [image] })],
    ['First', 'Second [image]', 'Third'],
  ],
  [
    'a notice of the app does not disappear in one of the engine',
    [engine('assistant', 'Done', 0), engine('info', 'Response interrupted', 10)],
    [message('info', 'Compacted', 1)],
    ['Done', 'Compacted', 'Response interrupted'],
  ],
  [
    'a stop of which the engine says nothing stays under its question, which was recorded later',
    [
      message('user', 'One', 3, { id: '1' }),
      message('user', 'Two', 4, { id: '2' }),
      engine('info', 'Response interrupted', 5),
    ],
    [message('user', 'One', 1, { id: '1' }), message('info', 'Response interrupted', 2)],
    ['One', 'Response interrupted', 'Two', 'Response interrupted'],
  ],
  [
    'an image without a text joins by its time',
    [engine('user', '[Attached file: i.png]', 0)],
    [message('user', '', 1, { attachments: [image] })],
    ['[Attached file: i.png] [image]'],
  ],
  [
    'a mention is recognised in the form that the engine got',
    [engine('user', '@report for May', 0)],
    [message('user', '[skill:ws:report] for  May', 40)],
    ['@report for May'],
  ],
  [
    'an id alone says which message is meant',
    [
      message('user', 'Go on', 0),
      message('user', '[Attached file: i.png]', 1, { id: 'picture' }),
      message('user', 'Look', 2),
    ],
    [
      message('user', '', 1, { id: 'picture', attachments: [image] }),
      message('user', 'Go on', 3, { isQueued: true }),
    ],
    ['Go on', ' [image]', 'Look', 'Go on'],
  ],
  [
    'what the engine recorded late still stands before what was said after it',
    [message('user', 'First', 5)],
    [message('user', 'First', 5), message('user', 'Second', 1)],
    ['First', 'Second'],
  ],
  [
    'a plan that was made while a message waited stays before its approval',
    [message('user', 'Draw', 0), message('user', 'Approved', 3), message('assistant', 'Drawn', 4)],
    [message('user', 'Next', 1, { isQueued: true }), message('plan', 'The plan', 2)],
    ['Draw', 'The plan', 'Approved', 'Drawn', 'Next'],
  ],
  [
    'a picture in an answer comes back',
    [engine('assistant', 'Here is the chart', 0)],
    [message('assistant', `Here is the chart\n\n${preview}`, 0)],
    [`Here is the chart\n\n${preview}`],
  ],
])('%s', (_name, history, local, merged) => {
  // Timestamps and ids aren't compared, so a row shows a moved message by its place alone.
  expect(summarize(mergeLocalMessages(history, local, 'e'))).toEqual(merged)
})

test.each(['exited (code=1)', 'is not running'])(
  'the file keeps what an engine that %s cannot give back, and that returns around the history',
  (end) => {
    const death = `Orvan ACP process ${end}`
    const context = createTestContext()
    const managed = context.addSession('s', { sdkSessionId: 'e', engineHistoryStart: TIME })
    // The order of the seconds is the order of the list. The half answer is only 2.7 seconds after
    // the full one, near enough to match by time if their ids didn't keep them apart.
    managed.messages = [
      message('user', 'Question of the parent', -20),
      message('assistant', 'Answer of the parent', -10),
      message('user', 'Answered', 0, { id: 'answered' }),
      message('user', 'Never heard', 0.5),
      message('assistant', 'Answer', 1),
      message('status', 'Thinking', 2),
      message('user', 'Never answered', 3),
      message('info', 'Response interrupted', 3.5),
      answer('Half an answer', 3.7),
      message('error', death, 4),
    ]
    // Stands for the engine having confirmed this question. "Never heard" gets no such mark and so
    // has to be kept.
    managed.recordedMessageIds.add('answered')
    const own = selectOwnMessages(managed)
    // Three of the ten are left out: the confirmed question, its answer and the status.
    expect(summarize(own)).toEqual([
      'Question of the parent',
      'Answer of the parent',
      'Never heard',
      'Never answered',
      'Response interrupted',
      'Half an answer',
      death,
    ])

    // From here on the session holds only what was kept, so "Answered" and "Answer" can come back
    // from the engine's history alone.
    managed.messages = own
    const messages = [engine('user', 'Answered', 0), answer('Answer', 1)]
    applyEngineHistory(context, managed, { messages }, 'test')
    expect(summarize(managed.messages)).toEqual([
      'Question of the parent',
      'Answer of the parent',
      'Answered',
      'Never heard',
      'Answer',
      'Never answered',
      'Response interrupted',
      'Half an answer',
      death,
    ])
    // Merging must not change what is kept, or a second round would lose or double messages.
    expect(summarize(selectOwnMessages(managed))).toEqual(summarize(own))

    managed.messages.push(message('user', 'Go on', 5))
    // Matched as a whole list: one message more or less fails, while further fields of a message
    // are allowed. The new question "Go on" is not among them.
    const lost = [
      { type: 'user', content: 'Never answered' },
      { type: 'assistant', content: 'Half an answer' },
    ]
    expect(getUnknownMessages(managed)).toMatchObject(lost)
    const summary = [message('user', '/compact', 4.2), message('info', 'Compacted', 4.4)]
    // Goes in before the last message, so "Go on" stays the newest question. A compaction in
    // between must not hide what the engine lost.
    managed.messages.splice(-1, 0, ...summary)
    expect(getUnknownMessages(managed)).toMatchObject(lost)
  },
)

test.each(['info: Response interrupted', 'error: No space left on device'])(
  'an answer that ended with "%s" stays ahead of that, whether the engine recorded it later or never',
  (end) => {
    const context = createTestContext()
    const question = message('user', 'Begin', 0)
    const cut = answer('Half an', 1)
    const managed = context.addSession('s', { sdkSessionId: 'e', recordedMessageIds: new Set([question.id]) })
    const [role, note] = end.split(': ') as ['info' | 'error', string]
    managed.messages = [question, cut, message(role, note, 2)]
    const own = selectOwnMessages(managed)
    // The same id with a longer text, at second 6 instead of 1. The note from second 2 is lifted
    // to 6 as well and, being added after the history, stays behind the answer when sorted.
    const recorded = { ...cut, content: 'Half an answer', timestamp: cut.timestamp + 5000 }
    for (const messages of [[question, recorded], [question]]) {
      // applyEngineHistory replaces the list, so the second round has to start from the kept
      // messages again.
      managed.messages = own
      applyEngineHistory(context, managed, { messages }, 'test')
      expect(summarize(managed.messages)).toEqual(['Begin', (messages[1] ?? cut).content, note])
    }
  },
)

test('an image whose record is lost joins a message of an older version, and no other', () => {
  const context = createTestContext()
  const managed = context.addSession('s', { sdkSessionId: 'e' })
  const folder = getSessionAttachmentsPath(managed.workspace.rootPath, 's')
  mkdirSync(folder, { recursive: true })
  // The file's time of change is now, and that alone links it to a message. The content is never
  // decoded.
  writeFileSync(join(folder, 'photo.jpg'), 'x')
  const seconds = (Date.now() - TIME) / 1000
  // "New" is nearer in time, but its id is not one of the engine's, so the image goes to "Old", 60
  // seconds away and within the five minutes allowed.
  const messages = [engine('user', 'Old', seconds - 60), message('user', 'New', seconds)]
  applyEngineHistory(context, managed, { messages }, 'test')
  expect(summarize(managed.messages)).toEqual(['Old [image]', 'New'])
})
