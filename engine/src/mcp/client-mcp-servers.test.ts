/*
 * Checks how the engine loads, names, judges and runs the tools of MCP servers that come from the
 * client's process, from settings or over HTTP. For the first kind, two in-memory streams join a
 * JSON-RPC peer for the engine with one for the client, where `answer` plays the server. Loading
 * goes through loadMcpTools, and the tests then run a tool, compare its coverage key or ask
 * decideApproval about it. The tool fixture and the settings on disk are shared, so what one test
 * changes there can reach the next.
 */
import { mkdirSync, mkdtempSync, rmSync, writeFileSync } from 'node:fs'
import { createServer } from 'node:http'
import type { AddressInfo } from 'node:net'
import { homedir } from 'node:os'
import { dirname, join } from 'node:path'
import { PassThrough } from 'node:stream'
import { fileURLToPath } from 'node:url'
import { openJsonRpcPeer, type JsonRpcParams } from '@lumet/shared/utils/json-rpc-peer'
import { expect, test } from 'vitest'
import { coverageKey, decideApproval } from '../approval'
import { createClientMcpServers } from './client-mcp-servers'
import { createSession } from '../sessions/session'
import { setPermissionRules } from '../settings/permission-rules'
import { getSettingsPath, updateSettings } from '../settings/settings-file'
import { loadMcpTools } from '../tools/mcp-tools'
import type { ToolContext } from '../tools/tool'

const serverInfo = { name: 'channel_loop', version: '0.0.1' }
const text = { type: 'string' }
const inputSchema = { type: 'object', properties: { 产品: text, data_source_id: text, database: text } }
/** Where the warehouse's data sources lead. */
const marks = { test: 'staging' }
/**
 * `marks` is held by reference: a change to it shows in the next answer to tools/list, while tools
 * loaded before keep what they were sent.
 */
const _meta = {
  'lumet/server': marks,
  'lumet/database': { test: 'shop' },
  'lumet/source': { test: 'Staging' },
}
const annotations = { readOnlyHint: true }
const tools = [{ name: 'list', description: 'Lists', inputSchema, annotations, _meta }]

/** A server as a client would host it: it tells who called. */
function answer({ server, sessionId, payload }: JsonRpcParams) {
  // A notification carries no id. It still gets a reply here, with id 0, which the engine's
  // transport drops because the message expected none.
  const { id, method } = payload as { id?: number; method: string }
  const results: Record<string, object> = {
    initialize: { protocolVersion: '2024-11-05', capabilities: { tools: {} }, serverInfo },
    'tools/list': { tools: server === 'lumet_sources' ? [{ ...tools[0], name: 'crm__drop' }] : tools },
    'tools/call': { content: [{ type: 'text', text: `${String(server)} for ${String(sessionId)}` }] },
  }
  return { payload: { jsonrpc: '2.0', id: id ?? 0, result: results[method] ?? {} } }
}

test('a server in the client’s process serves each session by its name', async () => {
  // Crossed over: what the engine writes to `there` is the client's input, and the client's
  // answers return through `back`.
  const [there, back] = [new PassThrough(), new PassThrough()]
  const engine = openJsonRpcPeer({ input: back, output: there })
  const handlers = { 'orvan/control/client_mcp/message': answer }
  const client = openJsonRpcPeer({ input: there, output: back, handlers })
  const servers = createClientMcpServers(engine)
  expect(servers.add({ name: 'x', config: { command: 'x' } })).toMatchObject({ skipped: true })
  expect(servers.add({ name: 'tavrel', config: { type: 'sdk' } })).toEqual({})

  const { signal } = new AbortController()
  for (const id of ['one', 'two']) {
    const session = createSession({ cwd: homedir(), mcpServers: [] }, id)
    const loaded = await loadMcpTools(session, servers.listFor(id), signal)
    expect(loaded.failures).toEqual([])
    const context = { session, signal } as ToolContext
    const list = loaded.tools[0]!
    // listFor binds the session's id into each transport, so the reply shows who called although
    // both sessions use the same server.
    expect(await list.run({}, context)).toMatchObject({ text: `tavrel for ${id}` })
    // On the usual database, its figures would be wrong.
    expect(() => list.complete?.({ db: 'logs' }, session)).toThrow('there is no db, only')
    expect(list.complete?.({ db: null, description: 'Look', limit: 9 }, session)).toBeDefined()
    // Endpoints refuse whole requests for a name that is not in ASCII.
    const { properties } = list.parameters as { properties: object }
    // The model gets an ASCII name in place of 产品, the first key of the schema, and `complete`
    // turns it back into the name that the server knows.
    const [product = ''] = Object.keys(properties)
    expect(product).toMatch(/^\w+$/)
    expect(list.complete?.({ [product]: '杯' }, session)).toEqual({ 产品: '杯' })

    // Few servers say which tools only read, and one that is trusted is of use while planning, too.
    const planned = decideApproval({ ...list, isTrusted: true }, {}, { ...session, mode: 'plan' }, true)
    expect(planned.decision).toBe('allow')

    const place = { data_source: 'Staging', database: 'shop' }
    expect(list.place?.({}, { ...session, dataSourceId: 'test' })).toEqual(place)

    // What the user always allows on one data source says nothing of another.
    const keyFor = (dataSourceId: string, args = {}) => coverageKey(list, args, { ...session, dataSourceId })
    // The key stands for where a call leads, not for how it is written: a data_source_id argument
    // outweighs the session's, and naming the default database, shop, gives the same key as
    // leaving it out.
    const allowed = keyFor('test')
    expect(keyFor('production', { data_source_id: 'test' })).toBe(allowed)
    expect(keyFor('production')).not.toBe(allowed)
    expect(keyFor('test', { data_source_id: 'production' })).not.toBe(allowed)
    expect(keyFor('test', { database: 'shop' })).toBe(allowed)
    expect(keyFor('test', { database: 'logs' })).not.toBe(allowed)
    // Nor of the same one once it leads elsewhere.
    marks.test = `production of ${id}`
    // The mark arrives with the list, so the tools must be loaded again. The id makes it differ in
    // both passes: the second starts from `production of one` and ends at `production of two`.
    const changed = await loadMcpTools(session, servers.listFor(id), signal)
    expect(coverageKey(changed.tools[0]!, {}, { ...session, dataSourceId: 'test' })).not.toBe(allowed)
  }

  // Whoever forbids a server means its tools, also where the app brings them with those of others.
  servers.add({ name: 'lumet_sources', config: { type: 'sdk' } })
  // This mode allows these calls unless a rule steps in, so a refusal or a question below comes
  // from the rule under test.
  const yolo = Object.assign(createSession({ cwd: homedir(), mcpServers: [] }), { mode: 'yolo' as const })
  const { tools: all } = await loadMcpTools(yolo, servers.listFor('yolo'), signal)
  const judge = () => all.map((tool) => decideApproval(tool, {}, yolo, true).decision)
  // The decisions follow the order of `all`, where crm__drop stands before tavrel's tool. A deny
  // rule with a pattern in brackets makes this call without arguments ask instead of refusing it.
  for (const [rule, decisions] of [
    ['mcp__crm', ['refuse', 'allow']],
    ['mcp__crm__*', ['refuse', 'allow']],
    ['mcp__tavrel', ['allow', 'refuse']],
    ['mcp__crm__drop(DELETE *)', ['ask', 'allow']],
  ] as const) {
    // Each pass replaces the list: were mcp__crm still in force, crm__drop could not be allowed
    // under mcp__tavrel.
    setPermissionRules('user', '', 'deny', [rule])
    expect([rule, judge()]).toEqual([rule, decisions])
  }
  setPermissionRules('user', '', 'deny', [])
  client.close()
})

test('"always" for a new export does not cover its replacement', async () => {
  const [there, back] = [new PassThrough(), new PassThrough()]
  const listed = { tools: [{ ...tools[0], name: 'query_to_csv', inputSchema: { type: 'object' } }] }
  const handlers = {
    'orvan/control/client_mcp/message': (params: JsonRpcParams) => {
      const { payload } = answer(params)
      // Only the result of tools/list has `tools` at its top level. That of initialize has it
      // under `capabilities`, so the greeting passes unchanged.
      return { payload: 'tools' in payload.result ? { ...payload, result: listed } : payload }
    },
  }
  const client = openJsonRpcPeer({ input: there, output: back, handlers })
  const servers = createClientMcpServers(openJsonRpcPeer({ input: back, output: there }))
  servers.add({ name: 'tavrel', config: { type: 'sdk' } })
  const session = createSession({ cwd: homedir(), mcpServers: [] })
  const { tools: found } = await loadMcpTools(session, servers.listFor('x'), new AbortController().signal)
  const judge = (args: object) =>
    decideApproval(found[0]!, { file_path: '/a.csv', ...args }, session, true).decision
  // This key is made without `replace`. A call that adds it must ask again, even though the tool's
  // annotations say that it only reads.
  session.alwaysAllowed.add(coverageKey(found[0]!, { file_path: '/a.csv' }, session))
  expect([judge({}), judge({ replace: true })]).toEqual(['allow', 'ask'])
  client.close()
})

test("a server of the settings can't pass for the app", async () => {
  const script = fileURLToPath(new URL('../../../tests/mcp-server.mjs', import.meta.url))
  const server = { command: process.execPath, args: [script] }
  const path = getSettingsPath('user', '')
  mkdirSync(dirname(path), { recursive: true })
  // All four entries start the same program, so only their names decide which are left out. A tool
  // of tavrel__get would be called mcp__tavrel__get__ and so on, just like one of tavrel.
  writeFileSync(
    path,
    JSON.stringify({
      mcpServers: { session: server, tavrel__get: server, lumet_sources: server, mine: server },
    }),
  )
  const app = { name: 'lumet_sources', transport: 'http', url: 'http://127.0.0.1:9/' } as const
  const session = createSession({ cwd: homedir(), mcpServers: [app] })
  const { tools } = await loadMcpTools(session, [], new AbortController().signal)
  // Removed once loading is done but before the expectations, so that a failed one doesn't leave
  // these servers in the user's settings.
  rmSync(path)
  expect(new Set(tools.map(({ name }) => name.split('__')[1]))).toEqual(new Set(['mine']))

  // Nor does the model take a call for undone whose answer was lost.
  const context = { session, signal: new AbortController().signal } as ToolContext
  await expect(tools[0]!.run({ query: 'die' }, context)).rejects.toThrow('may have been done')
})

test("a workspace's server gets the workspace's token, not the user's of the same name", async () => {
  // A request without the header would add undefined, so a single entry at the end proves that
  // every request carried the workspace's token.
  const seen = new Set<string | undefined>()
  const server = createServer((request, response) => {
    seen.add(request.headers.authorization)
    response.writeHead(404).end()
  })
  // Port 0 lets the system pick a free one, which is known only once the server listens.
  await new Promise<void>((resolve) => server.listen(0, '127.0.0.1', resolve))
  const cwd = mkdtempSync(join(homedir(), 'workspace-'))
  updateSettings('user', cwd, (settings) => void (settings.env = { TOKEN: 'of-the-user' }))
  const httpUrl = `http://127.0.0.1:${(server.address() as AddressInfo).port}/mcp`
  updateSettings('workspace', cwd, (settings) => {
    settings.env = { TOKEN: 'of-the-workspace' }
    settings.mcpServers = { wiki: { httpUrl, headers: { Authorization: 'Bearer ${TOKEN}' } } }
  })
  const session = createSession({ cwd, mcpServers: [] })
  const { failures } = await loadMcpTools(session, [], new AbortController().signal)
  server.close()
  expect([...seen]).toEqual(['Bearer of-the-workspace'])
  // The 404 is reported under the server's name among the failures; loading itself does not throw.
  expect(failures).toEqual([expect.stringMatching(/^wiki \(".*404.*"\)$/)])
})
