/*
 * Checks which model answers a chat, judged by the requests that reach a scripted server, and what
 * the chat and its events say about it. Connecting rewrites the engine's settings, which is how
 * models come and go here; say sends a message, waits for the turn to end and gives the model that
 * was asked. Each test starts with 'first' and 'second' connected, but the server and its list of
 * events are shared.
 */
import type { EngineModel } from '@lumet/shared/dadud/core/agent-types'
import { readFileSync } from 'node:fs'
import { homedir } from 'node:os'
import { join } from 'node:path'
import { afterAll, beforeAll, beforeEach, expect, test, vi } from 'vitest'
import { writeEngineSettings } from '../../../../../tests/engine-program'
import { startSessionServer, type SessionServer } from '../fixtures/session-server'

let server: SessionServer

beforeAll(async () => {
  server = await startSessionServer(() => ({ text: 'Fine' }))
})
afterAll(() => server.close())

function connect(...ids: string[]): void {
  // All models lead to the same server, so only the name in a request tells them apart.
  const openai = ids.map((id) => ({ id, name: id, baseUrl: server.model.url, envKey: 'SCRIPTED_KEY' }))
  // The default stays 'second' whatever ids are given, so each call has to include it.
  writeEngineSettings(server.model.url, { modelProviders: { openai }, model: { name: 'second' } })
}

beforeEach(() => {
  connect('first', 'second')
  // Requests of an earlier chat would otherwise count in the title test, which compares the models
  // of all of them.
  server.model.requests.length = 0
})

async function say(id: string, text: string): Promise<string> {
  await server.manager.sendMessage(id, text)
  await vi.waitFor(() => expect(server.manager.context.sessions.get(id)?.isProcessing).toBe(false))
  // The request for a title has no tools and may come after the answer, so it is passed over.
  return server.model.requests.findLast(({ tools }) => tools)!.model
}

test('a chat names the model that answers, also where nobody chose one', async () => {
  const { manager, workspace } = server
  const { id } = await manager.createSession(workspace.id)
  const answering = await say(id, 'Hello')
  expect(answering).toBe('second')
  expect(await manager.getSession(id)).toMatchObject({ model: answering })
  expect(server.events).toContainEqual(
    expect.objectContaining({ type: 'session_model_changed', model: answering }),
  )
})

test('a chat’s title is asked from the model that was chosen for the chat', async () => {
  const { manager, workspace, model } = server
  const created = await manager.createSession(workspace.id, { model: 'first' })
  // The window that made it hears of no change.
  expect(created.model).toBe('first')
  const { id } = created
  await say(id, 'Secret numbers')
  // Without this wait the comparison below could pass on the chat's own request, before the title
  // was asked for.
  await vi.waitFor(() => expect(model.requests.some(({ tools }) => !tools)).toBe(true))
  expect(new Set(model.requests.map((request) => request.model))).toEqual(new Set(['first']))
})

test('a model that is connected while a chat runs can be chosen in it', async () => {
  const { manager, workspace } = server
  const { id } = await manager.createSession(workspace.id)
  await say(id, 'Hello')
  // Comes after the first answer, so the engine is already running with the two models it knew.
  connect('first', 'second', 'third')
  const models = [{ id: 'third', name: 'third' }] as EngineModel[]
  // Tells the app of 'third' and makes refreshing do nothing, so that no real list replaces it. It
  // stays in place for the tests that follow.
  manager.context.connectionModels = {
    getRuntimeModelState: () => ({ models }),
    setRuntimeModelState: () => false,
    refreshNow: () => Promise.resolve(),
  }
  manager.reinitializeAuth('orvan-code')
  await manager.updateSessionModel(id, workspace.id, 'third')
  expect(await say(id, 'And now?')).toBe('third')
})

test('a chat says so when its model was taken away and another one answers', async () => {
  const { manager, workspace } = server
  const { id } = await manager.createSession(workspace.id, { model: 'first' })
  expect(await say(id, 'Hello')).toBe('first')
  // Takes 'first' away between two messages. The default is what is left to answer.
  connect('second')
  expect(await say(id, 'And now?')).toBe('second')
  expect(await manager.getSession(id)).toMatchObject({ model: 'second' })
  // The message has to name both models, the lost one before the one that took over.
  const message = expect.stringMatching(/first .* second/) as string
  expect(server.events).toContainEqual(expect.objectContaining({ type: 'info', message }))
})

test('the model chosen for a new chat is that of the next one', async () => {
  const { manager, workspace } = server
  await manager.updateSessionModel('__new_session_draft__', workspace.id, 'first')
  // Read without waiting, so the choice must be stored by the time updateSessionModel resolves.
  const settings = JSON.parse(readFileSync(join(homedir(), '.orvan/settings.json'), 'utf8')) as object
  expect(settings).toMatchObject({ model: { name: 'first' } })
})
