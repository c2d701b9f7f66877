/*
 * Writes one session with thoughts, tool calls, an interruption, a slash command and a repeated
 * greeting, then reads it through `buildSessionHistory`, which gets the updates built from the
 * same records. The resulting messages must hold each item once and in reading order.
 */
import { buildSessionHistory } from '@lumet/shared/dadud/backend/history/session-history'
import { USER_INTERRUPT_TEXT } from '@lumet/shared/dadud/engine-transcript'
import { expect, test } from 'vitest'
import { buildHistoryUpdates } from './history-updates'
import { interruptionRecord, openFileTranscript } from './transcript'

test('the client reads each message of a session once, though it gets them as updates and as transcript', () => {
  const { append, records } = openFileTranscript('s1')
  const call = (id: string, name: string, args: object) => ({ functionCall: { id, name, args: { ...args } } })
  const result = (id: string, name: string, status: 'completed' | 'cancelled', text: string) =>
    append({
      type: 'tool_result',
      message: { parts: [{ functionResponse: { id, name, response: { output: text } } }] },
      toolCallResult: { callId: id, status, resultDisplay: text },
    })

  append({ type: 'user', message: { parts: [{ text: 'Hello' }] } })
  const todos = [{ content: 'Look', status: 'pending' }]
  append({
    type: 'assistant',
    message: {
      parts: [
        { text: 'Hm', thought: true },
        { text: 'Let me see.' },
        // Some models write a list as a text.
        call('c1', 'todo_write', { todos: JSON.stringify(todos) }),
        call('c2', 'run_shell_command', { command: 'ls', description: 'List' }),
      ],
    },
  })
  result('c1', 'todo_write', 'completed', 'Todo list updated')
  // Recorded between the second call and its result, yet expected after that result: a tool
  // message stands where its call was made, not where its result was recorded.
  append({ type: 'user', message: { parts: [{ text: 'Quick!' }] } })
  result('c2', 'run_shell_command', 'cancelled', USER_INTERRUPT_TEXT)
  append(interruptionRecord())
  // The result below names this record as its parent, so its `uuid` is kept.
  const invocation = append({
    type: 'system',
    subtype: 'slash_command',
    systemPayload: { rawCommand: '/compact', phase: 'invocation' },
  })
  append({
    type: 'system',
    subtype: 'slash_command',
    parentUuid: invocation.uuid,
    systemPayload: {
      rawCommand: '/compact',
      phase: 'result',
      outputHistoryItems: [{ type: 'info', text: 'Summed up.' }],
    },
  })
  // The same text as the first message on purpose. Whoever drops duplicates by comparing texts
  // would lose this one, and the expected list has both.
  append({ type: 'user', message: { parts: [{ text: 'Hello' }] } })
  append({ type: 'assistant', message: { parts: [{ text: 'Hello again.' }] } })

  const { messages } = buildSessionHistory({
    engineSessionId: 's1',
    updates: buildHistoryUpdates(records),
    isTurnRunning: false,
    // A text sent to `debug` fails the test, even if the messages come out right.
    debug: (text) => expect.fail(text),
  })
  // Tool messages are compared by their result, the others by their content.
  expect(messages.map(({ role, content, toolResult }) => [role, toolResult ?? content])).toEqual([
    ['user', 'Hello'],
    ['assistant', 'Hm'],
    ['assistant', 'Let me see.'],
    ['tool', 'Todo list updated'],
    ['tool', 'Interrupted'],
    ['user', 'Quick!'],
    ['info', 'Response interrupted'],
    ['user', '/compact'],
    ['assistant', 'Summed up.'],
    ['user', 'Hello'],
    ['assistant', 'Hello again.'],
  ])
  // The list that was recorded as a JSON text has to come back as an array.
  expect(messages[3]).toMatchObject({ toolInput: { todos }, toolIntent: undefined })
})
