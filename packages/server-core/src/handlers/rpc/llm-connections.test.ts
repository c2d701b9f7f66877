/*
 * Drives the connection handlers against a freshly built engine program and a local model
 * endpoint, from the first start of a new user to the removal of the last model. The first two
 * tests share their handlers and the files in the home directory, and the second needs the
 * provider that the first connected, so their order matters. The tables at the end check how
 * engine reports are judged and how connection errors are worded.
 */
import { readFileSync, writeFileSync } from 'node:fs'
import { createServer } from 'node:http'
import type { AddressInfo } from 'node:net'
import { homedir } from 'node:os'
import { join } from 'node:path'
import { setSetupDeferred } from '@lumet/shared/config/app-settings'
import { createEmptyConfig, saveConfig } from '@lumet/shared/config/global-config'
import type { LlmConnectionWithStatus } from '@lumet/shared/config/config-types'
import type { OrvanProviderCatalog } from '@lumet/shared/dadud/core/engine-settings-types'
import { onStorageProblem, type StorageProblem } from '@lumet/shared/utils/storage-problems'
import { afterAll, beforeAll, expect, test, vi } from 'vitest'
import { buildEngineProgram } from '../../../../../tests/engine-program'
import { startModelEndpoint, type ModelEndpoint } from '../../../../../tests/model-endpoint/model-endpoint'
import { createHandlerCalls } from '../fixtures/handler-calls'
import { parseTestConnectionError } from './connection-test-error'
import { preflightSetupSignal } from './setup-needs'

const reinitializeAuth = vi.fn()
const { call, push } = createHandlerCalls({ reinitializeAuth })
let engine: Awaited<ReturnType<typeof buildEngineProgram>>
let model: ModelEndpoint

beforeAll(async () => {
  // The first test expects a user who has set up nothing, so an empty config is written before
  // anything else.
  saveConfig(createEmptyConfig())
  ;[engine, model] = await Promise.all([
    buildEngineProgram(),
    startModelEndpoint({ apiKey: 'a-key', models: ['one', 'two'] }),
  ])
  vi.stubEnv('ORVAN_CODE_CLI', engine.cliPath)
})

afterAll(async () => {
  await model.close()
  engine.remove()
})

/**
 * This and the next helper ask through the handlers, so the tests see what a client would see.
 */
const isConfigured = async () =>
  (await call<{ setupNeeds: { isFullyConfigured: boolean } }>('onboarding:getAuthState')).setupNeeds
    .isFullyConfigured
const connections = () => call<LlmConnectionWithStatus[]>('LLM_Connection:listWithStatus')

test('a new user connects a provider and works with its models', async () => {
  expect(await isConfigured()).toBe(false)
  // Putting off the set-up counts as configured, although no provider is there yet.
  await call('onboarding:deferSetup')
  expect(await isConfigured()).toBe(true)

  const endpoint = { baseUrl: model.url, apiKey: 'a-key' }
  const check = (change: object) => call('settings:testOrvanProviderEndpoint', { ...endpoint, ...change })
  // The second key has characters that an HTTP header cannot carry as they are. It must be
  // reported as a bad key too, not as a network failure.
  for (const apiKey of ['another', '密钥：key'])
    expect(await check({ apiKey })).toEqual({ success: false, error: 'invalidApiKey' })
  expect(await check({ baseUrl: 'http://127.0.0.1:1' })).toEqual({ success: false, error: 'networkError' })
  // This server redirects whatever it is asked to the model list elsewhere. The check must not
  // count that as a success but name the new base address, which is the target without its /models
  // ending.
  const front = createServer((_request, response) =>
    response.writeHead(301, { location: `${model.url}/models` }).end(),
  )
  // Port 0 lets the system choose a free port, which is known only once the server listens.
  await new Promise<void>((resolve) => front.listen(0, '127.0.0.1', resolve))
  const frontUrl = `http://127.0.0.1:${(front.address() as AddressInfo).port}/v1`
  expect(await check({ baseUrl: frontUrl })).toEqual({ success: false, error: `moved:${model.url}` })
  front.close()
  expect(await check({})).toEqual({ success: true, modelIds: ['one', 'two'] })

  const connect = (modelIds: string[]) =>
    call('settings:connectOrvanProvider', { providerId: 'tavrel-ai-gateway', modelIds, ...endpoint })
  // A connect without models must fail and leave no connection behind.
  expect(await connect([])).toMatchObject({ success: false })
  expect(await connections()).toEqual([])
  expect(await connect(['one', 'two'])).toMatchObject({ success: true, providerId: 'tavrel-ai-gateway' })
  // Both spies are expected to have exactly one call in all, so the refused connect above must
  // have reached neither the sessions nor the windows.
  expect(reinitializeAuth).toHaveBeenCalledExactlyOnceWith('orvan-code')
  expect(push).toHaveBeenCalledExactlyOnceWith('LLM_Connection:changed', { to: 'all' })
  expect(await isConfigured()).toBe(true)
  expect(await connections()).toMatchObject([
    { slug: 'orvan-code', isDefault: true, models: [{ id: 'one' }, { id: 'two' }] },
  ])
  // The models came back through the handlers just now, yet the app's own config must hold no copy
  // of them.
  expect(readFileSync(join(homedir(), '.lumet-dadud', 'config.json'), 'utf8')).not.toContain('"models"')

  const catalog = await call<OrvanProviderCatalog>('settings:listOrvanProviders')
  const { existingConfig } = catalog.providers.find(({ id }) => id === 'tavrel-ai-gateway')!
  expect(existingConfig).toMatchObject({ apiKey: '••••', modelIds: ['one', 'two'] })
})

test('a model that the user removes takes its key along once no other model needs it', async () => {
  const settings = () => readFileSync(join(homedir(), '.orvan', 'settings.json'), 'utf8')
  // Both models use the same key, so it has to stay while 'two' is left and go with it. The later
  // call names 'one' again, which must not keep 'two' from being removed.
  expect(await call('llm:remove-model-provider', 'one')).toEqual({ success: true })
  expect(await call('llm:get-model-providers')).toMatchObject({ openai: [{ id: 'two' }] })
  expect(await connections()).toMatchObject([{ models: [{ id: 'two' }] }])
  expect(settings()).toContain('a-key')
  await call('llm:remove-model-provider', 'one', 'two')
  expect(settings()).not.toContain('a-key')
  // Whoever offers them next is not who their chats knew.
  const { host } = new URL(model.url)
  expect(JSON.parse(settings())).toMatchObject({ formerModels: { one: host, two: host } })

  // The JSON breaks off after the colon, so it cannot be parsed. The answer is an empty list with
  // an error that names the file.
  writeFileSync(join(homedir(), '.orvan', 'settings.json'), '{ "modelProviders": ')
  expect(await call('llm:get-model-providers')).toEqual({
    openai: [],
    error: expect.stringContaining('settings.json'),
  })
  // That is no first start.
  const problems: StorageProblem[] = []
  const stop = onStorageProblem((problem) => problems.push(problem))
  // With the deferral withdrawn, the unreadable settings have to decide, and they must count as
  // configured. The problem itself is to be reported exactly once.
  setSetupDeferred(false)
  expect(await isConfigured()).toBe(true)
  stop()
  expect(problems).toEqual([{ kind: 'unreadable', path: join(homedir(), '.orvan', 'settings.json') }])
})

test('an engine that does not start fails the test and shows the set-up', async () => {
  vi.stubEnv('ORVAN_CODE_CLI', join(homedir(), 'nothing.js'))
  vi.stubEnv('LUMET_APP_ROOT', homedir())
  // These handlers are made after the variables have changed, and their call hides the shared one.
  const { call } = createHandlerCalls()
  expect(await call('settings:testLlmConnectionSetup', {})).toMatchObject({ success: false })
  expect(await call('LLM_Connection:test', 'gone')).toEqual({ success: false, error: 'Connection not found' })
})

// The kind of lack decides: a source of 'none' requires the set-up, a missing token only suggests
// it, and a warning without detail changes nothing. For providers the count decides: with the same
// error status, 0 requires the set-up and 2 does not.
test.each([
  [[], 'complete'],
  [[{ kind: 'auth', detail: { source: 'none' } }], 'required'],
  [[{ kind: 'auth', status: 'warning', detail: { hasToken: false } }], 'maybe-required'],
  [[{ kind: 'auth', status: 'warning' }], 'complete'],
  [[{ kind: 'providers', status: 'error', detail: { count: 0 } }], 'required'],
  [[{ kind: 'providers', status: 'error', detail: { count: 2 } }], 'complete'],
])('the engine reports %j: set-up is %s', (cells, signal) => {
  expect(preflightSetupSignal({ cells })).toBe(signal)
})

// The first two are recognised by a part of their text. The third matches nothing and comes back
// unchanged, capitals included.
test.each([
  ['403 authentication failed', 'Invalid API key'],
  ['model xyz: 404', 'Model not found. Check the model name and try again.'],
  ['Something Else', 'Something Else'],
])('"%s" reads "%s"', (message, text) => {
  expect(parseTestConnectionError(message)).toBe(text)
})
