/*
 * Tests the settings calls against a built engine program, and the pure helpers with plain data.
 * The program is built once before all tests and found through ORVAN_CODE_CLI, so the tests that
 * start the engine depend on that setup having run. The later tests use tables and fake calls and
 * need no process.
 */
import { homedir } from 'node:os'
import { join } from 'node:path'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { buildEngineProgram, writeEngineSettings } from '../../../../../../tests/engine-program'
import { createBackendFromConnection, fetchBackendModels, resolveBackendContext } from '../backend-factory'
import { selectUserModels } from './engine-model-list'
import { callTavrelMcpToolViaAcp, orvanSettingsViaAcp } from './engine-settings-client'
import { createEngineSettings } from './engine-settings'
import { buildAcpMcpServers } from './mcp-server-list'

let program: Awaited<ReturnType<typeof buildEngineProgram>>
const hostRuntime = { appRootPath: '/nowhere', isPackaged: true, nodeRuntimePath: process.execPath }

beforeAll(async () => {
  program = await buildEngineProgram()
  process.env.ORVAN_CODE_CLI = program.cliPath
  writeEngineSettings('http://127.0.0.1:9/v1')
})
afterAll(() => {
  delete process.env.ORVAN_CODE_CLI
  program.remove()
})

test('settings, models and tools are reached without a session', async () => {
  const settings = orvanSettingsViaAcp({ hostRuntime })
  // The change itself answers with the merged snapshot, so the new value is visible without a
  // second read.
  const { merged } = await settings.setCoreSetting('user', 'tools.approvalMode', 'plan')
  expect(merged.values['tools.approvalMode']).toBe('plan')
  expect(await settings.getMemoryPaths()).toMatchObject({
    userMemoryFile: join(homedir(), '.orvan/ORVAN.md'),
  })
  expect((await settings.listProviders()).providers.length).toBeGreaterThan(0)
  expect((await fetchBackendModels({ hostRuntime })).models).toMatchObject([{ id: 'scripted-model' }])

  // This command cannot be started. The call must still resolve, with `success: false` and an
  // error that mentions the command, rather than reject.
  const server = { transport: 'stdio', command: join(homedir(), 'missing') }
  const call = await callTavrelMcpToolViaAcp({ hostRuntime }, 'tavrel', server, 'list', {}, 5000)
  expect(call).toMatchObject({ success: false, error: expect.stringContaining('missing') as unknown })
})

test('an agent takes the model of its session, else of its connection', () => {
  // A slug that no longer names a connection falls back to the `orvan-code` one with an empty
  // model instead of failing.
  expect(resolveBackendContext({ sessionConnectionSlug: 'deleted' })).toMatchObject({
    connection: { slug: 'orvan-code', createdAt: 0 },
    resolvedModel: '',
  })
  const workspace = { id: 'w', name: 'W', slug: 'w', rootPath: homedir(), createdAt: 0 }
  const agent = createBackendFromConnection('deleted', { workspace, model: 'm' }, hostRuntime)
  expect(agent.getModel()).toBe('m')
  agent.destroy()
})

const provider = (baseUrl: string, ...ids: string[]) => ({
  baseUrl,
  models: ids.map((modelId) => ({ modelId })),
})
/**
 * Stands for a model read from the user's settings. It is returned only when nothing in the
 * engine's list fits.
 */
const own = { id: 'mine', name: 'Mine', shortName: 'Mine', description: '', provider: 'orvan' as const }

test.each([
  ['no provider of the user', { ids: [], baseUrls: [] }, [provider('a', 'x')], []],
  [
    "the user's endpoint",
    { ids: ['m'], baseUrls: ['b'] },
    [provider('a', 'm1'), provider('b', 'm2', 'm2')],
    ['m2'],
  ],
  [
    'an unknown endpoint',
    { ids: ['m-large-plus'], baseUrls: ['c'] },
    [provider('a', 'm-large', 'x')],
    ['m-large'],
  ],
  ['no known model', { ids: ['mine'], baseUrls: [] }, [provider('a', 'x')], ['mine']],
])('the model list with %s', (_name, user, providers, ids) => {
  // With endpoint 'b' only the second provider is read, so 'm1' is left out although it contains
  // 'm', and the doubled 'm2' appears once. Endpoint 'c' matches no provider, so all are searched:
  // 'm-large' stays because 'm-large-plus' contains it, and 'x' goes.
  const { models } = selectUserModels({ providers }, { ...user, models: [own] })
  expect(models.map((model) => model.id)).toEqual(ids)
})

test("a skill's fields are found where the engine puts them", async () => {
  const answer = { skill: { slug: 'sql-2', installed_path: '/s' } }
  const calls: unknown[] = []
  const settings = createEngineSettings(async (_method, params) => {
    calls.push(params)
    return answer
  })
  // The slug nested in the answer wins over the requested 'sql', and an answer that says nothing
  // of `installed` counts as installed.
  expect(await settings.installSkill({ slug: 'sql' })).toMatchObject({
    slug: 'sql-2',
    installed: true,
    installedPath: '/s',
  })
  // The fake answer has no `enabled`, so the requested false is what comes back.
  expect(await settings.setSkillEnabled({ slug: 'sql', enabled: false, scope: 'user' })).toMatchObject({
    enabled: false,
  })
  // The first request named no scope and was sent as 'global'; the second kept its own 'user'.
  expect(calls).toMatchObject([{ skill: { scope: 'global' } }, { skill: { scope: 'user' } }])
})

test('the engine gets the pool, or else each source with its secrets filled in', () => {
  process.env.TEST_TOKEN = 'secret'
  const extra = [{ name: 'warehouse', command: 'uv', args: [], env: [] }]
  const sources = {
    files: { command: 'npx', env: { A: '1' }, envVars: ['TEST_TOKEN', 'TEST_UNSET'] },
    crm: { type: 'sse', url: 'http://crm', bearerTokenEnvVar: 'TEST_TOKEN' },
  }
  // With a pool address the sources are not listed one by one, but the extra servers still follow.
  expect(buildAcpMcpServers('http://pool', sources, extra)).toEqual([
    { type: 'http', name: 'lumet_sources', url: 'http://pool', headers: [] },
    ...extra,
  ])
  // TEST_UNSET has no value in the environment and must vanish from the list, not appear as an
  // empty entry.
  expect(buildAcpMcpServers(undefined, sources, [])).toEqual([
    {
      name: 'files',
      command: 'npx',
      args: [],
      env: [
        { name: 'A', value: '1' },
        { name: 'TEST_TOKEN', value: 'secret' },
      ],
    },
    {
      type: 'sse',
      name: 'crm',
      url: 'http://crm',
      headers: [{ name: 'Authorization', value: 'Bearer secret' }],
    },
  ])
  delete process.env.TEST_TOKEN
})
