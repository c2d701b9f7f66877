/*
 * Runs a real server with its engine against two model endpoints, one for the provider chosen for
 * a chat and one for the other provider. The tests rewrite the engine settings to take the chosen
 * one away at different moments, then compare the chat's messages and the requests each endpoint
 * recorded. Server, client and endpoints are shared, so the tests build on the state that earlier
 * ones left.
 */
import type { LlmConnection } from '@lumet/shared/config/config-types'
import type { Session } from '@lumet/shared/sessions/session-projection'
import { beforeAll, expect, test, vi } from 'vitest'
import { writeEngineSettings } from '../../../../../tests/engine-program'
import { startModelEndpoint, type ModelEndpoint } from '../../../../../tests/model-endpoint/model-endpoint'
import { createWorkspace, startServerWithEngine } from '../../../../../tests/running-server'
import { createNodeRpcClient } from '../../transport/node-rpc-client'

let chosen: ModelEndpoint
let other: ModelEndpoint
let running: Awaited<ReturnType<typeof startServerWithEngine>>
let client: ReturnType<typeof createNodeRpcClient>
let workspaceId: string

/**
 * The client is bound to the address and token of the running server, so it has to be made anew
 * after a restart.
 */
function openLine(): void {
  client = createNodeRpcClient(running.server.url, { token: running.server.token, workspaceId })
}

beforeAll(async () => {
  running = await startServerWithEngine()
  chosen = running.model
  other = await startModelEndpoint()
  workspaceId = await createWorkspace(running.server, 'Sales')
  openLine()
  // Vitest runs the returned function once the tests are over. The server ends before the second
  // endpoint closes.
  return async () => {
    await running.end()
    await other.close()
  }
})

const provider = (id: string, { url }: ModelEndpoint) => ({ id, baseUrl: url, envKey: id })
/** The other provider is the default, and has the small model. */
const connect = (...more: object[]) =>
  writeEngineSettings('', { modelProviders: { openai: [provider('other-flash', other), ...more] } })

/**
 * Connects both providers again before creating the chat, so a test may begin another chat after
 * the chosen one was taken away. Messages are read as one string each, such as "user: Look".
 */
async function begin(): Promise<{ say: (text: string) => Promise<unknown>; read: () => Promise<string[]> }> {
  connect(provider('chosen', chosen))
  const options = { name: 'Chat', model: 'chosen' }
  const { id } = (await client.invoke('sessions:create', workspaceId, options)) as Session
  return {
    say: (text) => client.invoke('sessions:sendMessage', id, text),
    read: async () => {
      const { messages } = (await client.invoke('sessions:getMessages', id)) as Session
      return messages.map(({ role, content }) => `${role}: ${content}`)
    },
  }
}

/**
 * Without an argument the model key is left out entirely, so the tool has to pick a model itself.
 */
const ask = (model?: string) => ({
  toolCalls: [{ name: 'mcp__session__call_llm', arguments: { prompt: 'Sum up', ...(model && { model }) } }],
})
const question = ask()

test('only the provider that was chosen for a chat reads of it, also when it is taken away', async () => {
  const asked = await begin()
  chosen.answers = [question, { text: 'A sum' }, ask('other-flash'), { text: 'Ready' }]
  await asked.say('Look')
  await vi.waitFor(async () => expect(await asked.read()).toContain('assistant: Ready'))
  // The four are the tool call, the question it puts to the model, the next step with the call
  // that names other-flash, and the last step. That second call reaches neither endpoint: here it
  // would make a fifth request, and the other one must have none at the end.
  expect(chosen.requests).toHaveLength(4)

  const { say, read } = await begin()
  // The settings change while the endpoint is answering, so the provider vanishes in the middle of
  // a turn, before the tool's question is sent.
  chosen.fallback = () => {
    connect()
    return question
  }
  await say('Look')
  const failure = 'error: The model chosen is no longer connected'
  await vi.waitFor(async () => expect((await read()).at(-1)).toBe(failure))

  const waiting = await begin()
  // Both messages are sent from within the answer, so they queue behind the running turn, and
  // their model is gone when their turn comes. Each must fail by itself.
  chosen.fallback = async () => {
    // Behind a command, since the running turn would take in a message.
    await Promise.all([waiting.say('/compact'), waiting.say('Go on')])
    connect()
    return { text: 'Ready' }
  }
  await waiting.say('Look')
  // The first two messages, the question and its answer, are skipped.
  await vi.waitFor(async () =>
    expect((await waiting.read()).slice(2)).toEqual(['user: /compact', failure, 'user: Go on', failure]),
  )
  // Has to come before the next message, which the other provider may answer.
  expect(other.requests).toEqual([])

  // Who speaks now, sees which model answers.
  await waiting.say('Then you')
  await vi.waitFor(async () => expect((await waiting.read()).at(-1)).toBe('assistant: Done.'))
  const note = 'info: chosen is no longer connected. From here on, other-flash answers.'
  expect(await waiting.read()).toContain(note)
  client.destroy()
  await running.server.end('SIGTERM')
  // Reading through a new server shows that the chat was stored, with the note in it exactly once.
  running.server = await running.restart()
  openLine()
  const after = await waiting.read()
  expect([after.filter((text) => text === note).length, after.at(-1)]).toEqual([1, 'assistant: Done.'])
})

test("the user's default goes on with a chat whose model is gone", async () => {
  const { say, read } = await begin()
  chosen.fallback = () => ({ text: 'Ready' })
  await say('Look')
  await vi.waitFor(async () => expect((await read()).at(-1)).toBe('assistant: Ready'))
  // The chosen provider is left out, and the other endpoint now serves both other-flash and
  // default. The note must name the saved default.
  connect(provider('default', other))
  const [connection] = (await client.invoke('LLM_Connection:list')) as LlmConnection[]
  const save = (defaultModel: string) => client.invoke('LLM_Connection:save', { ...connection, defaultModel })
  await save('default')
  await say('Go on')
  const note = 'info: chosen is no longer connected. From here on, default answers.'
  await vi.waitFor(async () =>
    expect(await read()).toEqual(expect.arrayContaining([note, 'assistant: Done.'])),
  )
  await save('')
})

test('an automation whose model is gone asks no other', async () => {
  connect()
  // Earlier tests left requests here; emptied, the list shows what this run alone causes.
  other.requests.length = 0
  const run = (model?: string) =>
    client.invoke('automations:test', { workspaceId, actions: [{ type: 'prompt', prompt: 'Look', model }] })
  expect(await run('chosen')).toMatchObject({
    actions: [{ stderr: 'The model chosen is no longer connected' }],
  })
  expect(other.requests).toEqual([])
  // Without a model the automation may run on what is connected, so this follows the check for no
  // requests.
  expect(await run()).toMatchObject({ actions: [{ success: true }] })
})
