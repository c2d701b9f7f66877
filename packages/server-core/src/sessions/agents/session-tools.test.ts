/*
 * Runs session tools through a session server whose model follows a script. A request that offers
 * tools belongs to an agent's turn and takes the next answer from a shared queue; one without
 * tools gets a title, delayed by a minute if it contains "Think long". Answers therefore have to
 * be queued before the message that needs them, and a turn has to be over before answers for the
 * next one are added.
 */
import { getSessionPlansPath } from '@lumet/shared/sessions/session-folders'
import { writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { afterAll, beforeAll, expect, test, vi } from 'vitest'
import type { ScriptedAnswer } from '../../../../../tests/model-endpoint/model-endpoint'
import { startSessionServer, type SessionServer } from '../fixtures/session-server'

let server: SessionServer
/**
 * Once the queue is empty, a turn is answered with 'Fine.', which ends it without a tool call.
 */
const answers: ScriptedAnswer[] = []

beforeAll(async () => {
  server = await startSessionServer(({ tools, messages }) => {
    if (tools) return answers.shift() ?? { text: 'Fine.' }
    return { text: 'A title', delay: JSON.stringify(messages).includes('Think long') ? 60_000 : 0 }
  })
})
afterAll(() => server.close())

const callTool = (name: string, args: Record<string, unknown>): ScriptedAnswer => ({
  toolCalls: [{ name: `mcp__session__${name}`, arguments: args }],
})

test('an agent labels its own session, writes to another one, and hands over a plan', async () => {
  const { manager, workspace, events } = server
  const open = async (name: string) => {
    const { id } = await manager.createSession(workspace.id, { name, permissionMode: 'allow-all' })
    return manager.context.sessions.get(id)!
  }
  const [own, other] = [await open('Own'), await open('Other')]
  answers.push({ text: 'Hello' })
  await manager.sendMessage(own.id, 'Hi')
  // The session has taken the engine's id by now, and its folders with it.
  const planPath = join(getSessionPlansPath(workspace.rootPath, own.id), 'plan.md')
  writeFileSync(planPath, '# The plan')
  // The other session first asks the model after the second call, when the queue is empty, so
  // neither session can take an answer meant for the other.
  answers.push(
    callTool('set_session_labels', { labels: ['Bug'] }),
    callTool('send_dadud_message', { sessionId: other.id, message: 'Help me' }),
  )
  // Not awaited, since the test watches for the effects in both sessions.
  void manager.sendMessage(own.id, 'Label yourself, ask the other one, and plan')
  await vi.waitFor(() => expect(other.messages).toHaveLength(2))
  expect(own.labels).toEqual(['bug'])
  expect(other.messages[0]!.content).toContain(`[Message from session "${own.id}" (Own)]`)
  // The answers queued next could otherwise be taken by the turn that is still running.
  await vi.waitFor(() => expect(own.isProcessing).toBe(false))

  const [submit] = callTool('SubmitPlan', { planPath }).toolCalls!
  // A second call in the same answer, to see that the turn stops at the plan even when the plan
  // isn't the sole call.
  const beside = { name: 'list_directory', arguments: {} }
  answers.push({ toolCalls: [submit!, beside] }, { text: 'This comes too late.' })
  // Marked as read first, so that the unread state checked below must come from the plan.
  await manager.markSessionRead(own.id)
  await manager.sendMessage(own.id, 'Now the plan')
  await vi.waitFor(() => expect(events.some(({ type }) => type === 'plan_submitted')).toBe(true))
  // Had the turn gone on after the plan, the text queued behind it would stand last.
  const { role, content } = own.messages.at(-1)!
  expect({ role, content }).toEqual({ role: 'plan', content: '# The plan' })
  expect([own.isProcessing, own.hasUnread]).toEqual([false, true])

  await manager.sendMessage(own.id, 'Go on')
  // The last request with tools is that of the new turn, and requests for titles are passed over.
  // Its history must not tell the model that the plan's turn was broken off.
  const heard = server.model.requests
    .findLast(({ tools }) => tools)!
    .messages.map((message) => message.content)
  expect(JSON.stringify(heard)).not.toContain('interrupted')
})

test('questions to other models run at the same time, and end with a stop', async () => {
  const { manager, workspace, model } = server
  const { id } = await manager.createSession(workspace.id, { name: 'Asking', permissionMode: 'allow-all' })
  const ask = { name: 'mcp__session__call_llm', arguments: { prompt: 'Think long' } }
  answers.push({ toolCalls: [ask, ask] })
  void manager.sendMessage(id, 'Ask twice')
  // The agent's own request offers tools and is left out, so what is counted are the questions
  // themselves.
  const questions = () =>
    model.requests.filter(({ tools, messages }) => !tools && JSON.stringify(messages).includes('Think long'))
  // Each question waits a minute for its answer, so two open ones at this point mean that the
  // second didn't wait for the first.
  await vi.waitFor(() => expect(questions()).toHaveLength(2))
  await manager.cancelProcessing(id)
  await vi.waitFor(() => expect(questions().map(({ aborted }) => aborted)).toEqual([true, true]))
})
