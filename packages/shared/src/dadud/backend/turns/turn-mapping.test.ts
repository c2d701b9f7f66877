/*
 * Runs made-up engine updates through the mapping and compares the events that come out. `map`
 * feeds them in order into a single turn and then ends it, so text that is still pending shows up
 * last. The table checks order and ownership by one-line digests of the events; the tests after it
 * look at the fields themselves.
 */
import { expect, test, vi } from 'vitest'
import type { DadudBackendEvent } from '../../backend-events'
import { completePendingText, createTurnMapping, mapSessionUpdate } from './turn-mapping'

const say = (text: string, more = {}) => ({
  sessionUpdate: 'dadud_message_chunk',
  content: { type: 'text', text },
  ...more,
})
const think = (text: string) => ({ ...say(text), sessionUpdate: 'dadud_thought_chunk' })
const call = (toolCallId: string, toolName: string) => ({
  sessionUpdate: 'tool_call',
  toolCallId,
  title: toolName,
  _meta: { toolName },
})
const result = (toolCallId?: string, more = {}) => ({
  sessionUpdate: 'tool_call_update',
  toolCallId,
  ...more,
})

function map(updates: object[], isSlashCommand = false): DadudBackendEvent[] {
  // One turn serves all the updates, since pending text and running tasks have to carry over from
  // one to the next.
  const turn = createTurnMapping('t', isSlashCommand)
  const events = updates.flatMap((update) => mapSessionUpdate(turn, { ...update }, 8000))
  return [...events, ...completePendingText(turn)]
}

/** One line an event, for what the cases below tell apart. */
function brief(event: DadudBackendEvent): string {
  // Looks for the key itself, which works because the mapping leaves it out when there is no
  // parent.
  const by = 'parentToolUseId' in event ? ` by ${event.parentToolUseId}` : ''
  switch (event.type) {
    case 'text_delta':
      return `${event.intermediateKind ?? ''}+${event.text}${by}`
    case 'text_complete':
      return `${event.intermediateKind ?? 'answer'}: ${event.text}${by}`
    case 'tool_start':
    case 'tool_result':
      return `${event.type} ${event.toolName} ${event.toolUseId}${by}`
    default:
      return event.type
  }
}

// In the second case call 2 starts while task 1 runs and so is `by 1`; the result of 1 ends the
// task, and C, which comes later, has no parent. Call 2 gets no result in these updates, and none
// is made up for it.
test.each([
  [
    'thinking and answer become commentary when more follows',
    [think('Hm'), say('A'), say('B'), call('1', 'grep'), result('1'), say('C')],
    [
      'thought+Hm',
      'thought: Hm',
      '+A',
      '+B',
      'commentary: AB',
      'tool_start Grep 1',
      'tool_result Grep 1',
      '+C',
      'answer: C',
    ],
  ],
  [
    'what happens during a task belongs to it, until its first result',
    [say('A'), call('1', 'task'), say('B'), call('2', 'grep'), result('1'), say('C')],
    [
      '+A',
      'commentary: A',
      'tool_start task 1',
      '+B by 1',
      'commentary: B by 1',
      'tool_start Grep 2 by 1',
      'tool_result task 1',
      '+C',
      'answer: C',
    ],
  ],
  [
    'a change of speaker completes the text',
    [call('1', 'task'), call('2', 'task'), say('A'), say('B', { parentToolCallId: '2' })],
    ['tool_start task 1', 'tool_start task 2 by 1', '+A', 'commentary: A', '+B by 2', 'answer: B by 2'],
  ],
  [
    'usage comes before the event that it rides on; empty text is none',
    [
      say('', { _meta: { usage: { inputTokens: 5 } } }),
      say('A', { usage: {} }),
      { sessionUpdate: 'user_message_chunk' },
    ],
    ['usage_update', '+A', 'answer: A'],
  ],
])('%s', (_name, updates, lines) => {
  expect(map(updates).map(brief)).toEqual(lines)
})

test('a result whose start was not seen is named by what it says itself', () => {
  // No call came before, so no name or input is remembered: `execute` gives `Bash`, and the event
  // has no `input`.
  expect(map([result('9', { kind: 'execute', status: 'failed' })])).toEqual([
    {
      type: 'tool_result',
      toolUseId: '9',
      toolName: 'Bash',
      result: 'Tool failed',
      isError: true,
      turnId: 't',
    },
  ])
})

test('a plan is shown as a to-do list', () => {
  const [start, end] = map([{ sessionUpdate: 'plan', entries: [{ content: 'Load', status: 'done' }] }])
  const input = { todos: [{ content: 'Load', status: 'completed', activeForm: 'Load' }] }
  expect(start).toMatchObject({
    type: 'tool_start',
    toolName: 'TodoWrite',
    displayName: 'Todo List Updated',
    input,
  })
  expect(end).toMatchObject({ type: 'tool_result', result: 'Todo list updated', isError: false, input })
})

test('a to-do list is never taken for one from before a restart', async () => {
  const update = { sessionUpdate: 'plan', entries: [{ content: 'Load' }] }
  const [before] = map([update]) as { toolUseId: string }[]
  // A fresh copy of the module starts with fresh module state, as after a restart. Ids from a
  // counter kept there would begin anew, and the same one would come twice.
  vi.resetModules()
  const restarted = await import('./turn-mapping')
  const [after] = restarted.mapSessionUpdate(restarted.createTurnMapping('t'), update, 8000)
  expect(after).not.toMatchObject({ toolUseId: before!.toolUseId })
})

test('the answer of a slash command is shown as code when it is JSON', () => {
  // The last event is the completed text; the delta before it carries the JSON as it came.
  expect(map([say('{"a":1}')], true).at(-1)).toMatchObject({ text: '```json\n{\n  "a": 1\n}\n```' })
  expect(map([say('{"a":1}')]).at(-1)).toMatchObject({ text: '{"a":1}' })
})
