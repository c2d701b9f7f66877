/*
 * Tests how a flat list of messages becomes the cards of a chat, and how one card is renewed while
 * its text grows. Small builders make the messages, and a shared counter gives each a later
 * timestamp in the order of building; grouping itself follows the order in the list. Finished
 * turns are remembered by message object, so some tests compare identity and not just content.
 */
import type { Message } from '@lumet/shared/sessions/message-types'
import { expect, it } from 'vitest'
import {
  getAssistantTurnUiKey,
  groupMessagesByTurn,
  updateGroupedTurnsForStreamingMessage,
} from './group-turns'
import type { AssistantTurn } from './turn-types'

let time = 0
const message = (role: Message['role'], content: string, fields: Partial<Message> = {}): Message => ({
  id: `${role}-${content}`,
  role,
  content,
  timestamp: ++time,
  ...fields,
})
/**
 * The tool use id is the content, too, so `tool('a')` gets the id `tool-a`, which the expectations
 * below rely on.
 */
const tool = (toolUseId: string, fields: Partial<Message> = {}) =>
  message('tool', toolUseId, {
    toolUseId,
    toolName: 'Read',
    toolStatus: 'completed',
    turnId: 't1',
    ...fields,
  })

const question = message('user', 'question')
const remark = message('assistant', 'remark', { isIntermediate: true, turnId: 't1' })
const answer = message('assistant', 'answer', { turnId: 't1' })
/**
 * An assistant turn becomes its activity ids and then the answer's text, which is `undefined`
 * without an answer.
 */
const outline = (messages: Message[]) =>
  groupMessagesByTurn(messages).map((turn) =>
    turn.type === 'assistant'
      ? [...turn.activities.map(({ id }) => id), turn.response?.text]
      : `${turn.type} ${turn.message.content}`,
  )

it('makes one card of the steps and the last answer of a turn', () => {
  const early = message('assistant', 'early', { turnId: 't1' })
  const info = message('info', 'mode changed')
  // The info message doesn't close the turn: `b` still finds `t1` open and joins the card placed
  // before the info. `early` isn't marked as intermediate, but becomes a step because a later text
  // is the answer.
  expect(outline([question, remark, early, tool('a'), info, tool('b'), answer])).toEqual([
    'user question',
    [remark.id, early.id, 'tool-a', 'tool-b', 'answer'],
    'system mode changed',
  ])
})

it('ends the bold text in which an answer was stopped', () => {
  const cut = message('assistant', 'It is **very', { turnId: 't1' })
  const stop = message('info', 'Response interrupted')
  expect(outline([question, cut])[1]).toEqual(['It is **very'])
  // The first message is the same object as in the call before, yet the remembered turn isn't
  // reused, because `isCut` differs.
  expect(outline([question, cut, stop])[1]).toEqual(['It is **very**'])
})

it('knows a turn by the last thing that was meant, which is never the search for a tool', () => {
  const search = tool('search', { toolName: 'tool_search', toolIntent: 'select:mcp__shop__count' })
  const intentOf = (...messages: Message[]) =>
    (groupMessagesByTurn([question, ...messages])[1] as AssistantTurn).intent
  // The search comes later than `run`, but its intent is passed over.
  expect(intentOf(tool('run', { toolIntent: 'Count' }), search, answer)).toBe('Count')
  expect(intentOf(search, tool('count'), answer)).toBeUndefined()
  // This intent only repeats the path of the input in its absolute form, so it doesn't count as
  // one.
  const read = tool('read', { toolInput: { path: './docs/guide.md' }, toolIntent: '/home/ann/docs/guide.md' })
  expect(intentOf(read, tool('count'), answer)).toBeUndefined()
})

it('begins anew after each message of the user, also a hidden one and under a repeated turn id', () => {
  const hidden = message('user', 'repair it', { isHidden: true })
  const again = message('assistant', 'again', { turnId: 't1' })
  // The hidden message gets no turn of its own but still closes the open ones, so the second `t1`
  // starts a new card. The keys differ by timestamp, since each card takes the time of the user
  // message before it.
  const turns = groupMessagesByTurn([question, answer, hidden, again]) as AssistantTurn[]
  expect(turns.slice(1).map(({ response }) => response?.text)).toEqual(['answer', 'again'])
  expect(new Set(turns.slice(1).map(getAssistantTurnUiKey)).size).toBe(2)
})

it('shows an answer that came at the second try below the failure of the first', () => {
  // Without turn ids a message joins the last open turn. The error closes that turn, so `Done`
  // can't run on from `The pri`.
  const stored = [
    message('assistant', 'The pri'),
    message('error', 'broke off'),
    message('assistant', 'Done'),
  ]
  expect(outline([question, ...stored])).toEqual(['user question', ['The pri'], 'system broke off', ['Done']])
})

it('leaves what a sub-agent says and does with its task, however late it comes', () => {
  const task = tool('task', { toolName: 'Task', toolStatus: 'backgrounded' })
  const report = message('assistant', 'report', { parentToolUseId: 'task', turnId: 't1' })
  const late = tool('late', { parentToolUseId: 'task', turnId: 't2' })
  // `late` follows the next question and has another turn id, but the parent's tool use id is
  // looked up first and leads back to the first card. The task still runs there although the turn
  // no longer streams.
  const [, turn] = groupMessagesByTurn([question, task, report, answer, message('user', 'next'), late])
  expect(turn).toMatchObject({
    response: { text: 'answer' },
    isStreaming: false,
    activities: [{ status: 'running' }, { depth: 1, parentId: 'task' }, { id: 'tool-late', depth: 1 }],
  })
})

it('shows a plan as the answer, and the latest list of things to do', () => {
  const todos = [{ content: 'one', status: 'pending' }]
  const list = tool('todos', { toolName: 'TodoWrite', toolInput: { todos } })
  const refused = tool('no', { toolName: 'TodoWrite', toolInput: { todos: [] }, toolStatus: 'error' })
  const plan = message('plan', 'the plan')
  const tooLate = message('assistant', 'The')
  const [turn] = groupMessagesByTurn([list, refused, remark, plan, tooLate])
  expect(turn).toMatchObject({ response: { isPlan: true, text: 'the plan' }, todos, isComplete: true })
})

it('changes only the turn whose text grows', () => {
  const streaming = message('assistant', 'Hel', { isStreaming: true, turnId: 't2' })
  const before = [question, tool('a'), answer, message('user', 'next'), streaming]
  const turns = groupMessagesByTurn(before)
  const after = [...before.slice(0, -1), { ...streaming, content: 'Hello' }]
  const updated = updateGroupedTurnsForStreamingMessage(before, after, turns)
  expect(updated?.at(-1)).toMatchObject({ response: { text: 'Hello', isStreaming: true } })
  // The shortcut must give the same as grouping everything anew.
  expect(updated).toEqual(groupMessagesByTurn(after))
  expect(updated?.slice(0, -1).every((turn, i) => turn === turns[i])).toBe(true)

  const finished = [...before.slice(0, -1), { ...streaming, content: 'Hello!', isStreaming: false }]
  // The last piece ends the streaming, which the shortcut declines, as it does a list of another
  // length; the caller then has to group in full.
  expect(updateGroupedTurnsForStreamingMessage(before, finished, turns)).toBeUndefined()
  expect(updateGroupedTurnsForStreamingMessage(before, [...after, answer], turns)).toBeUndefined()
  // Even full grouping returns the very same object for a turn whose messages are unchanged.
  expect(groupMessagesByTurn(finished)[1]).toBe(turns[1])
})
