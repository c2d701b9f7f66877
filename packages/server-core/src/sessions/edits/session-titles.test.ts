/*
 * Checks how a title is drawn from a message and which title wins when several compete. A table
 * covers the cleaning of the text; the other tests run setInitialTitle with an agent that can't be
 * had, or with one that answers only when the test lets it.
 */
import type { Agent } from '@lumet/shared/dadud/core/agent-types'
import { expect, test, vi } from 'vitest'
import { createTestContext } from '../fixtures/test-context'
import { renameSession } from './session-metadata'
import { sanitizeForTitle, setInitialTitle } from './session-titles'

test.each([
  ['[skill:My Workspace:commit] fix the bug', 'fix the bug'],
  ['use [skill:commit] and [source:github] to fix [file:/a.ts]', 'use and to fix'],
  ['[skill:commit] [source:github]', ''],
  ['see [a link](https://a.test)', 'see [a link](https://a.test)'],
  ['[[skill:ws:x]] test', '[] test'],
  ['<edit_request>\nall of it</edit_request>before <br/>\n\tafter', 'before after'],
])('the title text of %j is %j', (text, title) => {
  expect(sanitizeForTitle(text)).toBe(title)
})

test('a chat that was begun on a source’s page is named after the user’s words alone', async () => {
  // The missing agent makes the model's attempt fail, which is only logged, so the first title
  // stays.
  const context = createTestContext({
    syncExternalBackendTitleIfSupported: async () => {},
    getOrCreateDadud: () => Promise.reject(new Error('No agent')),
  })
  const request = '<edit_request>\n<label>Add a source</label>\n</edit_request>\n\n'
  const message = `${request}Add our wiki`
  const managed = context.addSession('one', {
    messages: [{ id: 'm1', role: 'user', content: message, timestamp: 1 }],
  })
  // The element spans the whole request and has a label. The request is cut out before labels are
  // put in, so "New source" must not turn up in the title. Its length serves as a byte offset
  // because the text is plain ASCII.
  const element = { byte_range: { start: 0, end: request.length }, placeholder: request, label: 'New source' }
  const textElements = [{ type: 'context', target: request, ...element }] as const
  await setInitialTitle(context, managed, { message, options: { textElements: [...textElements] } })
  expect(managed.name).toBe('Add our wiki')
})

test('the name that the user gives while the model finds one is the last that the engine hears', async () => {
  let answerOfModel = (_title: string) => {}
  let answerOfEngine = () => {}
  const model = new Promise<string>((resolve) => (answerOfModel = resolve))
  const engine = new Promise<void>((resolve) => (answerOfEngine = resolve))
  const told: string[] = []
  const context = createTestContext({
    saveSession: async () => {},
    getOrCreateDadud: async () => ({ generateTitle: () => model }) as Partial<Agent> as Agent,
    syncExternalBackendTitleIfSupported: async (_managed, title) => {
      told.push(title)
      await engine
    },
  })
  const managed = context.addSession('one', {
    messages: [{ id: 'm1', role: 'user', content: 'Sales by month', timestamp: 1 }],
  })
  // Returns with the first title stored and told to the engine, whose answer is still held back.
  await setInitialTitle(context, managed, { message: 'Sales by month' })
  const renamed = renameSession(context, 'one', 'Mine')
  answerOfModel('Monthly sales')
  // Lets waiting promise callbacks run, so that the model's title is weighed before the engine
  // answers.
  await new Promise(setImmediate)
  answerOfEngine()
  await renamed
  // Comparing the whole list also shows that "Monthly sales" was never passed on.
  await vi.waitFor(() => expect(told).toEqual(['Sales by month', 'Mine']))
  expect(managed.name).toBe('Mine')
})
