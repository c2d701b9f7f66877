/*
 * Runs the folder and connection edits against a test context and checks what a session may still
 * change once it holds a message. The context is built anew before each test, with save and load
 * operations that do nothing, so the results are read from the managed session's fields and the
 * gathered events.
 */
import { mkdirSync } from 'node:fs'
import { join } from 'node:path'
import { beforeEach, expect, test } from 'vitest'
import { createTestContext, type TestContext } from '../fixtures/test-context'
import { setSessionConnection, updateWorkingDirectory } from './session-settings'

let context: TestContext

beforeEach(() => {
  context = createTestContext({
    saveSession: async () => {},
    ensureMessagesLoaded: async () => {},
  })
})

test('the engine’s folder follows the working folder only before the first message', async () => {
  const managed = context.addSession('one', { sdkCwd: '/start' })
  const [first, second] = ['first', 'second'].map((name) => join(managed.workspace.rootPath, name)) as [
    string,
    string,
  ]
  // The folder isn't on disk yet: the call resolves and reports the error as an event.
  await updateWorkingDirectory(context, 'one', first)
  expect(context.events).toEqual([
    { type: 'working_directory_error', sessionId: 'one', error: `Directory not found: ${first}` },
  ])
  for (const folder of [first, second]) mkdirSync(folder)
  await updateWorkingDirectory(context, 'one', first)
  expect(managed).toMatchObject({ workingDirectory: first, sdkCwd: first })
  // With a message the session no longer counts as new, so only workingDirectory moves on to the
  // second folder.
  managed.messages = [{ id: 'm1', role: 'user', content: 'Hello', timestamp: 1 }]
  await updateWorkingDirectory(context, 'one', second)
  expect(managed).toMatchObject({ workingDirectory: second, sdkCwd: first })
})

test('a session that has begun keeps its connection', async () => {
  const managed = context.addSession('one')
  await expect(setSessionConnection(context, 'one', 'nope')).rejects.toThrow(
    'LLM connection "nope" not found',
  )
  managed.messages = [{ id: 'm1', role: 'user', content: 'Hello', timestamp: 1 }]
  // The check for messages comes before the lookup of the slug, so this connection needn't exist.
  await expect(setSessionConnection(context, 'one', 'orvan-code')).rejects.toThrow(
    'Cannot change connection after session has started',
  )
  expect(managed.llmConnection).toBeUndefined()
})
