/*
 * Feeds agent events to the functions that change a session's messages, and compares the resulting
 * list with the events for the pages. Lists are handed from one call to the next, as in a real
 * turn, so a later step sees what an earlier one left. The shared rules for ending tools and for
 * background tasks are tested here too, because the outcome for a whole task depends on both
 * modules.
 */
import type { TypedError } from '@lumet/shared/dadud/backend-events'
import type { Message } from '@lumet/shared/sessions/message-types'
import {
  applyBackgroundEvent,
  endToolsOfLostProcess,
  finishTools,
} from '@lumet/shared/sessions/tool-result-rules'
import { expect, test } from 'vitest'
import {
  addAssistantText,
  addError,
  addNotice,
  addTypedError,
  errorOfRefusedRequest,
  finishTool,
  isAuthenticationError,
  isExpectedAbort,
  startTool,
  type AgentEvent,
  type MessageChange,
} from './messages-from-agent-events'

const at = { timestamp: 5 }

function start(toolUseId: string, fields: Partial<AgentEvent<'tool_start'>> = {}): AgentEvent<'tool_start'> {
  return { type: 'tool_start', toolName: 'Read', toolUseId, input: {}, ...fields }
}

function result(
  toolUseId: string,
  text: string,
  fields: Partial<AgentEvent<'tool_result'>> = {},
): AgentEvent<'tool_result'> {
  return { type: 'tool_result', toolUseId, result: text, isError: false, ...fields }
}

/** The tools as they are while a "Task" with two children runs. */
function runningTask(): Message[] {
  const task = startTool([], start('t', { toolName: 'Task' }), { input: { a: 1 }, ...at })
  const one = startTool(task.messages, start('c1', { parentToolUseId: 't' }), { input: {}, ...at })
  const two = startTool(one.messages, start('c2', { parentToolUseId: 't' }), { input: {}, ...at })
  // The second child fails although its flag says false, since its text begins with "Error:". It
  // is the one tool already ended before the tests go on.
  const { messages } = finishTool(two.messages, result('c2', 'Error: no'), at)
  // A text that belongs to the same parent, to show that ending the task's tools leaves other
  // kinds of messages alone.
  return addAssistantText(messages, { type: 'text_complete', text: 'In the task', parentToolUseId: 't' }, 6)
    .messages
}

/**
 * Status and result of the tools alone, in the order in which they were started.
 */
const statuses = (messages: Message[]): unknown[] =>
  messages
    .filter((message) => message.role === 'tool')
    .map(({ toolStatus, toolResult }) => [toolStatus, toolResult])

test('a text and what is pushed of it agree', () => {
  const event = {
    type: 'text_complete',
    text: 'Hi',
    isIntermediate: false,
    turnId: 'u',
    parentToolUseId: 'p',
  } as const
  const { message, events } = addAssistantText([], event, 5)
  const shared = { isIntermediate: false, turnId: 'u', parentToolUseId: 'p', timestamp: 5 }
  expect(message).toMatchObject({ role: 'assistant', content: 'Hi', ...shared })
  // Page and server must use the same id, or a later event that names the message would not find
  // it on the page.
  expect(events).toMatchObject([{ type: 'text_complete', text: 'Hi', messageId: message.id, ...shared }])
})

test('a tool that is started twice stays one message, pushed again only for its first input', () => {
  const first = startTool([], start('t', { intent: 'Look' }), { input: {}, timestamp: 5 })
  // The first start had an empty input, so this one is pushed. It keeps the intent "Look" and the
  // time 5 of the first start, not "Other" and 9.
  const second = startTool(first.messages, start('t', { intent: 'Other' }), {
    input: { path: 'a' },
    timestamp: 9,
  })
  // An input is already known, so pages hear nothing, though the stored message takes over `b`.
  const third = startTool(second.messages, start('t'), { input: { path: 'b' }, timestamp: 10 })
  expect(second.events).toMatchObject([{ toolInput: { path: 'a' }, toolIntent: 'Look', timestamp: 5 }])
  expect(third.events).toEqual([])
  expect(third.messages).toMatchObject([
    { toolInput: { path: 'b' }, toolIntent: 'Look', toolStatus: 'executing' },
  ])
})

// Text can make a failure of a result whose flag is false, but only at its beginning: leading
// spaces are skipped, while "Warning: Error: no" passes as completed.
test.each([
  ['File contents', undefined, 'completed'],
  ['Command failed', true, 'error'],
  ['  Error: no', false, 'error'],
  ['[ERROR] no', false, 'error'],
  ['Warning: Error: no', false, 'completed'],
])('the result %j with the flag %s is %s', (text, isError, toolStatus) => {
  // No start came before, so the result itself has to create the message.
  const { messages, events } = finishTool([], result('t', text, { isError }), at)
  const shared = { toolUseId: 't', isError: toolStatus === 'error', timestamp: 5 }
  expect(messages).toMatchObject([{ content: '', toolResult: text, toolStatus, ...shared }])
  expect(events).toMatchObject([{ type: 'tool_result', result: text, ...shared }])
})

test('a long result is cut, and a repeated one is not pushed again', () => {
  const limit = 200_000
  // Exactly 200,000 characters are still stored whole; one more brings the cut and the note.
  expect(finishTool([], result('t', 'x'.repeat(limit)), at).messages[0]?.toolResult).toHaveLength(limit)
  const long = result('t', 'x'.repeat(limit + 1))
  const first = finishTool([], long, at)
  const note = `\n\n[Truncated for storage: ${(limit + 1).toLocaleString()} chars total]`
  expect(first.messages[0]?.toolResult).toBe('x'.repeat(limit) + note)
  // The comparison is between texts already cut, so the same long result counts as repeated. A
  // different text for the same call is pushed.
  expect(finishTool(first.messages, long, at).events).toEqual([])
  expect(finishTool(first.messages, result('t', 'other'), at).events).toHaveLength(1)
})

test("a task's result ends the tools inside it, and nothing else", () => {
  const { messages, events } = finishTool(runningTask(), result('t', 'Done', { toolName: 'Task' }), at)
  // The parent gets its own result, the running child is completed with an empty one, and the
  // failed child keeps its error.
  expect(statuses(messages)).toEqual([
    ['completed', 'Done'],
    ['completed', ''],
    ['error', 'Error: no'],
  ])
  // Only the child that was still running gets an event; the failed one had its own before.
  expect(events).toMatchObject([{ toolUseId: 't' }, { toolUseId: 'c1', parentToolUseId: 't', result: '' }])
  expect(messages.at(-1)).not.toHaveProperty('toolStatus')
})

test('an error ends what ran', () => {
  const typed: TypedError = {
    code: 'network_error',
    title: 'Failed',
    message: 'No API',
    actions: [],
    canRetry: true,
  }
  // A typed error joins title and message with a colon, and leaves the colon out when the message
  // is empty.
  const changes: [MessageChange, string][] = [
    [addError(runningTask(), 'Broken', 7), 'Broken'],
    [addTypedError(runningTask(), typed, 7), 'Failed: No API'],
    [addTypedError(runningTask(), { ...typed, message: '' }, 7), 'Failed'],
  ]
  for (const [{ messages, events }, content] of changes) {
    expect(messages.at(-1)).toMatchObject({ role: 'error', content, timestamp: 7 })
    // Only the task and its first child were running; the second child had failed earlier with a
    // text of its own, so it is left out here.
    expect(statuses(messages).slice(0, 2)).toEqual([
      ['error', 'Error occurred'],
      ['error', 'Error occurred'],
    ])
    // One event for the error and none for the tools it ended.
    expect(events).toMatchObject([{ timestamp: 7 }])
  }
  expect(errorOfRefusedRequest('messages.1: image exceeds 5 MB')).toMatchObject({ code: 'image_too_large' })
})

test('an abort is expected only after a stop, and sign-in failures are told from others', () => {
  expect([isExpectedAbort('Request aborted', true), isExpectedAbort('Request aborted', false)]).toEqual([
    true,
    false,
  ])
  // "401" counts only together with "auth", which "Unauthorized" contains; either one alone is not
  // enough.
  const texts = ['Token is expired', 'HTTP 401 Unauthorized', 'HTTP 401', 'Unauthorized']
  expect(texts.map(isAuthenticationError)).toEqual([true, true, false, false])
})

test('only the end of a compaction stays among the messages', () => {
  // An ordinary notice is pushed to the pages but leaves the list empty.
  expect(addNotice([], 'Hello', 5)).toMatchObject({
    messages: [],
    events: [{ type: 'info', message: 'Hello' }],
  })
  const { messages } = addNotice([], 'Compacted 3 messages', 5)
  expect(messages).toMatchObject([{ role: 'info', statusType: 'compaction_complete' }])
})

test('a background task outlives its turn, but not its process', () => {
  const started = startTool([], start('t'), { input: {}, ...at }).messages
  const background = applyBackgroundEvent(started, { type: 'task_backgrounded', toolUseId: 't', taskId: 'b' })
  // Ending a turn's tools passes over one that runs in the background.
  expect(finishTools(background)).toMatchObject([
    { toolStatus: 'backgrounded', taskId: 'b', isBackground: true },
  ])
  // An event for an unknown call returns the very same array, hence `toBe`.
  expect(applyBackgroundEvent(background, { type: 'task_progress', toolUseId: 'x', elapsedSeconds: 1 })).toBe(
    background,
  )
  // Each case starts from the same `background` list. The task is found by its `taskId`, since its
  // end doesn't name the call.
  const ended = (status: 'completed' | 'failed' | 'stopped', summary?: string): unknown[] =>
    statuses(applyBackgroundEvent(background, { type: 'task_completed', taskId: 'b', status, summary }))
  expect(ended('completed', 'Found 3 files')).toEqual([['completed', 'Found 3 files']])
  expect(ended('failed')).toEqual([['error', 'Background task failed']])
  // An empty summary is replaced by a default text just like a missing one, and a stopped task
  // counts as completed, not as failed.
  expect(ended('stopped', '')).toEqual([['completed', 'Background task stopped']])
  // Once the process is gone, no result can come any more, so even the background task ends, as an
  // error.
  expect(statuses(endToolsOfLostProcess(background))).toEqual([['error', 'Interrupted']])
})
