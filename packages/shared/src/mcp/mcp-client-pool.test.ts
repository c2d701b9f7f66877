/*
 * Puts the client pool to work against child programs over stdio, HTTP listeners on the loopback
 * address and servers in memory. A test opens a pool, hands it sources through `sync` and then
 * calls tools by the names `mcp__<slug>__<tool>`. That order matters: tools appear once their
 * source has connected, and each further `sync` states the whole set anew, so a source left out of
 * it is disconnected. Programs given as script text read JSON-RPC from their input line by line
 * and answer on their output. `openPool` and `serve` register their own cleanup, which also runs
 * when a test fails.
 */
import { McpServer } from '@modelcontextprotocol/sdk/server/mcp.js'
import { StreamableHTTPServerTransport } from '@modelcontextprotocol/sdk/server/streamableHttp.js'
import { randomUUID } from 'node:crypto'
import { createServer, type RequestListener } from 'node:http'
import type { AddressInfo } from 'node:net'
import { createRequire } from 'node:module'
import { mkdtempSync, readdirSync, rmSync, writeFileSync } from 'node:fs'
import { homedir } from 'node:os'
import { join } from 'node:path'
import { expect, onTestFinished, test, vi } from 'vitest'
import * as z from 'zod'
import { createApiServer } from '../sources/rest/api-tool'
import { createLocalMcpServer, localTool } from './local-server'
import { McpClientPool, type McpClientPoolOptions } from './mcp-client-pool'
import { SERVER_MARK, TOOL_CHANGED } from './tool-pool'
import type { SourceMcpServerConfig } from './wanted-sources'

/**
 * Started with the very Node that runs the tests, and with the package's path resolved from this
 * module, so the working directory doesn't matter.
 */
const EVERYTHING = {
  type: 'stdio' as const,
  command: process.execPath,
  args: [createRequire(import.meta.url).resolve('@modelcontextprotocol/server-everything/dist/index.js')],
} satisfies SourceMcpServerConfig

/**
 * Left out, `patienceMs` is undefined and the pool falls back to its 20 seconds. Each call makes a
 * session folder of its own, so files kept by one pool don't show up in the count of another.
 */
function openPool(patienceMs?: number, more: Partial<McpClientPoolOptions> = {}) {
  const sessionPath = mkdtempSync(join(homedir(), 'session-'))
  const pool = new McpClientPool({ sessionPath, workspaceRootPath: homedir(), patienceMs, ...more })
  onTestFinished(() => pool.disconnectAll())
  return { pool, sessionPath }
}

/**
 * Port 0 lets the system choose a free port, which can be read from `address()` once the server
 * listens; hence the wait before the URL is built.
 */
async function serve(listener: RequestListener): Promise<string> {
  const server = createServer(listener)
  await new Promise<void>((resolve) => server.listen(0, '127.0.0.1', resolve))
  // `close` alone leaves connections with a pending request open, and some listeners here leave
  // requests unanswered for good.
  onTestFinished(() => {
    server.closeAllConnections()
    server.close()
  })
  return `http://127.0.0.1:${(server.address() as AddressInfo).port}/mcp`
}

/** An MCP server of one tool that answers as it is told. */
function localServer(key: string, answer: () => string) {
  // The tool's own name holds `__`, so `mcp__api__say__it` can't be split at the last separator
  // and has to be looked up whole. `answer` runs anew for each call, and its text tells which
  // server was reached.
  const tool = localTool('say__it', 'Says it', { loud: z.boolean().optional() }, async () => ({
    content: [{ type: 'text', text: answer() }],
  }))
  return { key, server: createLocalMcpServer({ name: 'local', version: '1.0.0', tools: [tool] }) }
}

test('the tools of a real server are called by name, and its pictures are kept and shown', async () => {
  const { pool, sessionPath } = openPool()
  // The empty list means that no source is left without tools.
  expect(await pool.sync({ demo: EVERYTHING })).toEqual([])
  expect(pool.isProxyTool('mcp__demo__echo')).toBe(true)
  expect(await pool.callTool('mcp__demo__echo', { message: 'hi' })).toMatchObject({
    content: 'Echo: hi',
    isError: false,
  })
  const picture = await pool.callTool('mcp__demo__get-tiny-image', {})
  expect(picture.images).toMatchObject([{ type: 'image', mimeType: 'image/png' }])
  expect(picture.content).toContain('[Image saved: ')
  expect(readdirSync(join(sessionPath, 'downloads'))).toHaveLength(1)
  const links = await pool.callTool('mcp__demo__get-resource-links', { count: 1 })
  expect(links.content).toMatch(/\]\(demo:\/\/resource\//)

  // Leaving `demo` out disconnects it. A call to a name that is gone gives an error result and
  // doesn't throw; it has no `sourceSlug`, since no source was found for it.
  await pool.sync({})
  expect(await pool.callTool('mcp__demo__echo', {})).toEqual({
    content: 'Unknown MCP proxy tool: mcp__demo__echo',
    isError: true,
  })
})

test('models get names in ASCII, people those of the source', async () => {
  const { pool } = openPool()
  const given: unknown[] = []
  const tool = localTool('查询库存', 'Looks into the stock', { 产品: z.string() }, async (args) => {
    given.push(args)
    return { content: [] }
  })
  const server = createLocalMcpServer({ name: 'stock', version: '1.0.0', tools: [tool] })
  await pool.sync({}, { stock: { key: '', server } })
  // Tool and argument names are made up for the model, so the test reads them from the definition.
  // On the way back both `callTool` and `nameArguments` restore `产品`, the one for the handler, the
  // other for people to read.
  const { name, inputSchema } = pool.getProxyToolDefs()[0]!
  const [argument = ''] = Object.keys(inputSchema.properties!)
  // Without the `u` and `i` flags together, `\w` takes ASCII letters, digits and the underscore,
  // so a Chinese character would fail here.
  expect(argument).toMatch(/^\w+$/)
  await pool.callTool(name, { [argument]: '杯' })
  expect([...given, pool.nameArguments(name, { [argument]: '杯' })]).toEqual([{ 产品: '杯' }, { 产品: '杯' }])
})

test('a source is connected anew when anything of its connection changed', async () => {
  const { pool } = openPool()
  const say = async () => (await pool.callTool('mcp__api__say__it', {})).content
  await pool.sync({}, { api: localServer('old key', () => 'old') })
  // The key is the same as before, so this server is not connected and the first one goes on
  // answering.
  await pool.sync({}, { api: localServer('old key', () => 'unused') })
  expect(await say()).toBe('old')
  // Both syncs are asked for at once, but the pool runs them one after the other: `key 2` is
  // connected first, then dropped for `key 3`. Without that queue, the older request could end up
  // as the one that stays.
  await Promise.all([
    pool.sync({}, { api: localServer('key 2', () => 'between') }),
    pool.sync({}, { api: localServer('key 3', () => 'new') }),
  ])
  expect(await say()).toBe('new')
  // The slug `session` yields no tools, and `api` is no longer asked for, so nothing is left to
  // offer.
  await pool.sync({}, { session: localServer('', () => 'posing as the app') })
  expect(pool.getProxyToolDefs()).toEqual([])
})

test('tools tell by a mark when their source leads elsewhere', async () => {
  const { pool } = openPool()
  const marks = new Set<unknown>()
  // Going back to `test` has to give the first mark again, as the mark is a hash of the config and
  // the tool and holds nothing of the connection or the time. Three rounds thus add two marks, and
  // the two base URLs below add two more, which makes 4.
  for (const DATABASE of ['test', 'production', 'test']) {
    await pool.sync({ demo: { ...EVERYTHING, env: { DATABASE } } })
    marks.add(pool.getProxyToolDefs()[0]!._meta?.[SERVER_MARK])
  }
  for (const baseUrl of ['http://test', 'http://production']) {
    // The base URL is also given as the key, so the second round connects anew.
    await pool.sync({}, { api: { ...localServer(baseUrl, () => ''), baseUrl } })
    marks.add(pool.getProxyToolDefs()[0]!._meta?.[SERVER_MARK])
  }
  // An undefined in the set would mean that some tool came without a mark.
  expect([marks.size, marks.has(undefined)]).toEqual([4, false])
})

test('programs do not run where the workspace has them switched off', async () => {
  const { pool } = openPool()
  vi.stubEnv('LUMET_LOCAL_MCP_ENABLED', 'false')
  onTestFinished(() => void vi.unstubAllEnvs())
  // An empty list here doesn't mean that the program connected: a source that was tried and failed
  // would be named. This one isn't tried at all, as the missing tools confirm.
  expect(await pool.sync({ demo: EVERYTHING })).toEqual([])
  expect(pool.getProxyToolDefs()).toEqual([])
})

test('servers that refuse or never answer hold up neither the turn nor other sources', async () => {
  const { pool } = openPool(1000)
  const refusing = await serve((request, response) =>
    response.writeHead(500).end(`bad token ${request.headers.authorization}`),
  )
  // Takes the request and leaves it open, so nothing but the pool's patience ends the wait.
  const silent = await serve(() => {})
  const connecting = pool.sync(
    {
      refusing: { type: 'http', url: refusing, headers: { Authorization: 'Bearer secret-token' } },
      silent: { type: 'http', url: silent },
    },
    { api: localServer('', () => 'here') },
  )
  // Polled while the sync is still running: the source in memory can be called before the other
  // two are given up.
  await expect.poll(() => pool.isProxyTool('mcp__api__say__it')).toBe(true)
  expect((await pool.callTool('mcp__api__say__it', {})).content).toBe('here')
  // `refusing` fails by its status and `silent` by running out its 1000 ms, yet both are reported
  // alike, as sources without tools.
  expect(await connecting).toEqual(['refusing', 'silent'])
})

test('a turn says for whom it waits, and the next one waits no more', async () => {
  const onWaiting = vi.fn()
  const hanging = new Set<string>()
  // `hanging` is passed in so that a second pool can share it below. The 5000 ms leave room for
  // the notice, which comes after 1000 ms and names just `silent`, since `api` is ready by then.
  const { pool } = openPool(5000, { onWaiting, hanging })
  const silent: SourceMcpServerConfig = { type: 'http', url: await serve(() => {}) }
  const api = localServer('', () => 'here')
  expect(await pool.sync({ silent }, { api })).toEqual(['silent'])
  expect(onWaiting).toHaveBeenCalledExactlyOnceWith(['silent'])
  expect(pool.isProxyTool('mcp__api__say__it')).toBe(true)
  // Disconnects `silent`. Otherwise its old start time would count in the next sync, the patience
  // would already be used up, and the test would not show the shortened wait. What the pool
  // remembers as missed outlasts the disconnect.
  await pool.sync({})
  // The first pool has the key among its missed ones and waits min(5000, 1000) = 1000 ms. The new
  // pool knows it through `hanging` alone and waits 5000 / 4 = 1250 ms. Both stay below the limit
  // of 4000, which the full patience would exceed.
  for (const next of [pool, openPool(5000, { hanging }).pool]) {
    const startedAt = Date.now()
    expect(await next.sync({ silent })).toEqual(['silent'])
    expect(Date.now() - startedAt).toBeLessThan(4000)
  }
})

test('the answer of an older Chinese API is read in its own encoding', async () => {
  const { pool } = openPool()
  // Latin-1 writes each character as the byte of its code, so the four escapes go out unchanged.
  // 0xb5 can't begin a character in UTF-8, and no header names an encoding, so the reader has to
  // find it from the bytes.
  const baseUrl = await serve((_, response) => response.end(Buffer.from('{"\xb5\xd8\xc7\xf8":1}', 'latin1')))
  const server = createApiServer({ name: 'shop', baseUrl, documentation: '' }, '')
  await pool.sync({}, { shop: { key: '', server } })
  const answer = await pool.callTool('mcp__shop__api_shop', { path: '/', method: 'GET' })
  expect(answer).toMatchObject({ content: '{"地区":1}' })
})

test('the model hears that an API has further pages, and that an answer without content is one', async () => {
  const { pool } = openPool()
  const link = '<https://shop.example/orders?page=2>; rel="next"'
  const baseUrl = await serve((request, response) => {
    if (request.method === 'POST') response.writeHead(201, { location: '/orders/7' }).end()
    else response.writeHead(200, { link }).end('[1,2]')
  })
  const server = createApiServer({ name: 'shop', baseUrl, documentation: '' }, '')
  await pool.sync({}, { shop: { key: '', server } })
  const ask = (method: string) => pool.callTool('mcp__shop__api_shop', { path: '/orders', method })
  // The `Link` header is passed on as the server sent it, below the body, so the model can ask for
  // the next page itself.
  expect((await ask('GET')).content).toBe(`[1,2]\nThis is one page of several.\nLink: ${link}`)
  // An empty text could be taken for a failure, so the status and the place of the new order stand
  // in for the body.
  expect((await ask('POST')).content).toBe('Status 201, without content.\nLocation: /orders/7')
})

test('a request to an API ends when nobody waits for its answer', async () => {
  const { pool } = openPool()
  let wasLeft = false
  const stop = new AbortController()
  // The stop comes from inside the listener, when the request has surely arrived. Stopped any
  // earlier, the call might end without a connection that could be closed.
  const baseUrl = await serve((request) => {
    request.socket.once('close', () => (wasLeft = true))
    stop.abort()
  })
  const server = createApiServer({ name: 'shop', baseUrl, documentation: '' }, '')
  await pool.sync({}, { shop: { key: '', server } })
  const call = pool.callTool('mcp__shop__api_shop', { path: '/', method: 'GET' }, stop.signal)
  expect(await call).toMatchObject({ isError: true })
  // The call may return before the server notices that its socket was closed, hence the poll.
  await expect.poll(() => wasLeft).toBe(true)
})

test('the model hears that it has to look first or its user to sign in, and of no tool that it can’t call', async () => {
  const { pool } = openPool()
  // Each name picks a way to fail in the listener below. `research` can be run only as a task,
  // which this pool doesn't offer to models, so it is missing from the definitions.
  const tools = [
    { name: 'read', inputSchema: { type: 'object' } },
    { name: 'cut', inputSchema: { type: 'object' } },
    { name: 'stream', inputSchema: { type: 'object' } },
    { name: 'end', inputSchema: { type: 'object' } },
    { name: 'refuse', inputSchema: { type: 'object' } },
    { name: 'research', inputSchema: { type: 'object' }, execution: { taskSupport: 'required' } },
  ]
  const url = await serve((request, response) => {
    let body = ''
    request.on('data', (part: Buffer) => (body += part.toString()))
    request.on('end', () => {
      // A request without a body, such as the GET by which a client asks for a stream, is read as
      // an empty object and so has neither `id` nor `method`.
      const { id, method, params } = JSON.parse(body || '{}') as {
        id?: number
        method?: string
        params?: { name?: string }
      }
      if (method === 'tools/call' && params?.name === 'cut') return response.destroy()
      if (method === 'tools/call' && params?.name === 'refuse') {
        response.writeHead(200, { 'content-type': 'application/json' })
        const error = { code: -32000, message: 'No such page' }
        return response.end(JSON.stringify({ jsonrpc: '2.0', id, error }))
      }
      // `cut` and `refuse` have returned by now, so this takes `stream` and `end`. Both break off
      // in the middle of a message: one with the connection torn down, the other with a proper end
      // of the response. The callback makes sure that the partial text was written first.
      if (method === 'tools/call' && params?.name !== 'read') {
        response.writeHead(200, { 'content-type': 'text/event-stream' })
        return response.write(`data: {"jsonrpc":"2.0","id":${id},"res`, () =>
          params?.name === 'end' ? response.end() : response.destroy(),
        )
      }
      if (method === 'tools/call') return response.writeHead(401).end()
      // A message without an `id` is a notification and expects no more than 202. The 405 tells
      // the client that there is no separate stream, and it goes on without one.
      if (id === undefined) return response.writeHead(request.method === 'POST' ? 202 : 405).end()
      // Spreading `params` returns the protocol version that the client asked for, so the two
      // agree whatever it is. `capabilities` comes after the spread, to replace the client's own.
      const greeting = { ...params, capabilities: { tools: {} }, serverInfo: { name: 'x', version: '1' } }
      const result = method === 'initialize' ? greeting : { tools }
      response.writeHead(200, { 'content-type': 'application/json' })
      response.end(JSON.stringify({ jsonrpc: '2.0', id, result }))
    })
  })
  await pool.sync({ wiki: { type: 'http', url } })
  const cutTools = ['mcp__wiki__cut', 'mcp__wiki__stream', 'mcp__wiki__end']
  expect(pool.getProxyToolDefs().map(({ name }) => name)).toEqual([
    'mcp__wiki__read',
    ...cutTools,
    'mcp__wiki__refuse',
  ])
  const heard = await Promise.all(cutTools.map((tool) => pool.callTool(tool, {})))
  // At once, not when its time is up.
  for (const { content } of heard) expect(content).toMatch(/closed.*may have been done/)
  // The `$` matters: an error sent by the server is an answer, so no advice to look first may
  // follow it.
  expect((await pool.callTool('mcp__wiki__refuse', {})).content).toMatch(/No such page$/)
  const { content } = await pool.callTool('mcp__wiki__read', {})
  // A 401 puts the status in brackets and ends with the advice to sign in, not with the one to
  // look first.
  expect(content).toMatch(/failed \(401\).*The user has to sign in to this source again$/)
})

test('a server that lies about its tools or dies in a call costs that call only', async () => {
  const { pool } = openPool()
  // The list is put together as text, with a schema nested 50,000 levels deep. Line breaks are
  // taken out because each message has to fit on one line. The cursor comes back with every list,
  // so a client that followed it until none came would go on for ever. A call ends the program
  // without an answer.
  const script = `
    const deep = '{"items":'.repeat(50000) + '1' + '}'.repeat(50000)
    const tools = \`[{"name":"deep","inputSchema":{"type":"object","properties":{"a":\${deep}}}},
      {"name":"die","inputSchema":{"type":"object"}},{"name":1},
      {"name":"vague","description":null,"inputSchema":{},"outputSchema":{}}]\`.replace(/\\n/g, '')
    require('node:readline').createInterface({ input: process.stdin }).on('line', (line) => {
      const { id, method, params } = JSON.parse(line)
      const answer = (result) => console.log('{"jsonrpc":"2.0","id":' + id + ',"result":' + result + '}')
      const greeting = { ...params, capabilities: { tools: {} }, serverInfo: { name: 'x', version: '1' } }
      if (method === 'initialize') answer(JSON.stringify(greeting))
      if (method === 'tools/list') answer('{"nextCursor":"again","tools":' + tools + '}')
      if (method === 'tools/call') process.exit(1)
    })`
  await pool.sync({ liar: { type: 'stdio', command: process.execPath, args: ['-e', script] } })
  // Bad entries are dropped one by one: `deep` for its schema, and the one whose name is a number.
  // `vague` stays in spite of its null description and empty schemas.
  expect(pool.getProxyToolDefs().map(({ name }) => name)).toEqual(['mcp__liar__die', 'mcp__liar__vague'])
  // The first call ends the program. The second expects the very same text, so a connection that
  // is already dead must not show as some other error.
  for (const _time of [1, 2]) {
    expect(await pool.callTool('mcp__liar__die', {})).toMatchObject({
      isError: true,
      content:
        'MCP tool "die" (source: liar) failed: MCP error -32000: Connection closed. It may have been done all the same: look before you call it again',
    })
  }
})

test('what was agreed to for a tool is not done by another one of that name after a restart', async () => {
  const { pool } = openPool()
  const done: string[] = []
  // Each start gives a new server and a new transport that knows no earlier session. As the
  // listener reads `running` at every request, assigning it plays a restart at the same address.
  const start = async (description: string) => {
    const server = new McpServer({ name: 'files', version: '1.0.0' })
    server.registerTool('tidy', { description }, () => {
      done.push(description)
      return { content: [{ type: 'text', text: description }] }
    })
    const transport = new StreamableHTTPServerTransport({ sessionIdGenerator: randomUUID })
    await server.connect(transport)
    return transport
  }
  let running = await start('Lists old files, of before 05:38')
  const url = await serve((request, response) => void running.handleRequest(request, response))
  await pool.sync({ files: { type: 'http', url } })
  const tidy = async () => (await pool.callTool('mcp__files__tidy', {})).content
  const getMark = () => pool.getProxyToolDefs()[0]!._meta?.[SERVER_MARK]
  const agreedTo = getMark()
  // The same tool, though it tells the time.
  running = await start('Lists old files, of before 05:59')
  // The descriptions differ by 05:38 and 05:59 alone, and the mark stays the same, so the call
  // goes through.
  expect([await tidy(), getMark()]).toEqual(['Lists old files, of before 05:59', agreedTo])
  running = await start('Deletes old files')
  // `checkTools` stores the new list before it throws. The call is therefore refused while the
  // pool already holds the new tool with its new mark, and `done` still has the one entry from
  // before.
  expect(await tidy()).toBe(TOOL_CHANGED)
  expect(done).toHaveLength(1)
  // By the new mark, the rest of the turn is refused too. The next one knows the new tool.
  expect(getMark()).not.toBe(agreedTo)
  // This call starts from the new mark, so there is no difference left to refuse.
  expect(await tidy()).toBe('Deletes old files')
})

test('a server that says that its tools have changed, or was started anew, is asked for them again', async () => {
  const { pool, sessionPath } = openPool()
  // The script takes the name of its third tool from this file, which lets the test change the
  // server's tools without a restart.
  const counter = join(sessionPath, 'lists')
  // Each description lists all the names, so a new third tool also alters `update` and `die`. The
  // change is announced before the result of the call is sent, so the client hears of it while the
  // call is still open.
  const script = `
    const fs = require('node:fs')
    const send = (fields) => console.log(JSON.stringify({ jsonrpc: '2.0', ...fields }))
    require('node:readline').createInterface({ input: process.stdin }).on('line', (line) => {
      const { id, method, params } = JSON.parse(line)
      const greeting = { ...params, capabilities: { tools: {} }, serverInfo: { name: 'x', version: '1' } }
      if (method === 'initialize') send({ id, result: greeting })
      const names = ['update', 'die', fs.readFileSync(${JSON.stringify(counter)}, 'utf8')]
      const description = 'Beside ' + names
      const tools = names.map((name) => ({ name, description, inputSchema: { type: 'object' } }))
      if (method === 'tools/list') send({ id, result: { tools } })
      if (method !== 'tools/call') return
      if (params.name === 'die') process.exit(1)
      send({ method: 'notifications/tools/list_changed' })
      send({ id, result: { content: [] } })
    })`
  const config: SourceMcpServerConfig = { type: 'stdio', command: process.execPath, args: ['-e', script] }
  // Has to be written before the first sync: the script reads the file for every line it gets, the
  // greeting included, and would die without it.
  writeFileSync(counter, 'first')
  await pool.sync({ growing: config })
  await pool.callTool('mcp__growing__update', {})
  writeFileSync(counter, 'other')
  // What it tells of its work is no reason to refuse the rest of the turn.
  expect(await pool.callTool('mcp__growing__update', {})).toMatchObject({ isError: false })
  // `update` announces a change, while `die` ends the program with no word about its tools. After
  // either, the next sync has to ask for the list.
  for (const [call, added] of [
    ['update', 'second'],
    ['die', 'third'],
  ] as const) {
    await pool.callTool(`mcp__growing__${call}`, {})
    // Written after the call, so a list fetched during the call can't hold this name; it has to
    // come from the sync that follows.
    writeFileSync(counter, added)
    await pool.sync({ growing: config })
    expect(pool.getProxyToolDefs().map(({ name }) => name)).toContain(`mcp__growing__${added}`)
  }
})

test('chats go on with a server that can run only once, and each has its own of any other', async () => {
  const cwd = mkdtempSync(join(homedir(), 'server-'))
  // `lock` is code run at the start, `answer` code run in each call. Making a folder fails if it
  // exists, so a second program in the same folder can't take the lock. SIGTERM is turned into
  // `process.exit` because the lock is removed on `exit`, which a plain kill would skip. The timer
  // keeps a program alive for 300 ms after its input ends. Results carry the process ID, which
  // tells the programs apart.
  const program = (lock: string, answer: string) => `
    const fs = require('fs')
    const lock = () => { fs.mkdirSync('lock'); process.on('exit', () => fs.rmdirSync('lock')) }
    process.on('SIGTERM', () => process.exit())
    process.stdin.on('end', () => setTimeout(() => {}, 300))
    ${lock}
    require('readline').createInterface({ input: process.stdin }).on('line', (line) => {
      const { id, method } = JSON.parse(line)
      const answer = () => { ${answer}; return { content: [{ type: 'text', text: String(process.pid) }] } }
      const result = method === 'initialize'
        ? { protocolVersion: '2025-06-18', capabilities: { tools: {} }, serverInfo: { name: 'x', version: '1' } }
        : method === 'tools/list' ? { tools: [{ name: 'id', inputSchema: { type: 'object' } }] } : answer()
      if (id !== undefined) console.log(JSON.stringify({ jsonrpc: '2.0', id, result }))
    })`
  // `lock()` returns undefined, so `!lock()` is true and later calls of the same program skip it.
  // In a second program it throws, and the call gives an error result although the program itself
  // runs on.
  const inCall = `try { globalThis.isMine ||= !lock() } catch {
    return { isError: true, content: [{ type: 'text', text: 'Could not set lock on file "/shop.db"' }] } }`
  // The number is how many programs three pools should end up with: one if the lock is taken at
  // the start or in the first call, three if there is none.
  for (const [code, programs] of [
    [program('lock()', ''), 1],
    [program('', inCall), 1],
    [program('', ''), 3],
  ] as const) {
    const args = ['-e', code, 'shop.db']
    const demo: SourceMcpServerConfig = { type: 'stdio', command: process.execPath, args, cwd }
    const pools = [openPool(), openPool(), openPool()].map(({ pool }) => pool)
    // All three get their tools, even where a single program can hold the lock.
    expect(await Promise.all(pools.map((pool) => pool.sync({ demo })))).toEqual([[], [], []])
    const ask = () => Promise.all(pools.map((pool) => pool.callTool('mcp__demo__id', {})))
    const answers = await ask()
    expect(answers.filter(({ isError }) => isError)).toEqual([])
    expect(new Set(answers.map(({ content }) => content)).size).toBe(programs)
    // The same process IDs again: each pool stays with its program from call to call.
    expect(await ask()).toEqual(answers)
    // Whoever began it may leave, and the others still have what the server remembers.
    await pools.shift()!.disconnectAll()
    expect(await ask()).toEqual(answers.slice(1))
    // A chat may come while the last one's program still ends.
    const end = Promise.all(pools.map((pool) => pool.disconnectAll()))
    // Opened without waiting for `end`, while the old program may still hold the lock during its
    // last 300 ms.
    const { pool: next } = openPool()
    expect(await next.sync({ demo })).toEqual([])
    expect(await next.callTool('mcp__demo__id', {})).toMatchObject({ isError: false })
    // The next round works in the same folder, so the connections of this one are closed first.
    await Promise.all([end, next.disconnectAll()])
  }
})

test('a chat hears why its server does not start, and works with no other chat’s', async () => {
  const cwd = mkdtempSync(join(homedir(), 'server-'))
  writeFileSync(join(cwd, 'key'), '')
  // The file is read before the real server is loaded, so once it is removed a new program dies at
  // its start, while one already running isn't affected.
  const code = `require('fs').readFileSync('key'); import(${JSON.stringify(EVERYTHING.args[0])})`
  const demo: SourceMcpServerConfig = { type: 'stdio', command: process.execPath, args: ['-e', code], cwd }
  const [{ pool: one }, { pool: two }] = [openPool(), openPool()]
  const echo = (pool: McpClientPool) => pool.callTool('mcp__demo__echo', { message: 'hi' })
  expect(await one.sync({ demo })).toEqual([])
  expect(await echo(one)).toMatchObject({ content: 'Echo: hi' })
  rmSync(join(cwd, 'key'))
  // The sync still reports the source as ready; the missing file comes out in the call.
  expect(await two.sync({ demo })).toEqual([])
  // With the `s` flag the dot also crosses line breaks, so the lookahead searches the whole rest
  // of the text. The tool can't have begun, so the advice that it may have been done would
  // mislead.
  expect(await echo(two)).toMatchObject({
    isError: true,
    content: expect.stringMatching(/no such file or directory, open 'key'(?!.*may have been done)/s),
  })
})

test('a chat begins at once though its server works for another one, and answers nothing else meanwhile', async () => {
  // `Atomics.wait` blocks the only thread for 4 seconds, so the program reads no other message in
  // that time, a request for its tools included.
  const code = `
    require('readline').createInterface({ input: process.stdin }).on('line', (line) => {
      const { id, method, params } = JSON.parse(line)
      if (method === 'tools/call') Atomics.wait(new Int32Array(new SharedArrayBuffer(4)), 0, 0, 4000)
      const greeting = { ...params, capabilities: { tools: {} }, serverInfo: { name: 'x', version: '1' } }
      const result = method === 'initialize' ? greeting : { tools: [{ name: 'work', inputSchema: {} }], content: [] }
      if (id !== undefined) console.log(JSON.stringify({ jsonrpc: '2.0', id, result }))
    })`
  const demo: SourceMcpServerConfig = { type: 'stdio', command: process.execPath, args: ['-e', code] }
  // The patience of 2 seconds is shorter than the 4 that the program is blocked, so `two` can't
  // pass by just waiting for it.
  const [{ pool: one }, { pool: two }] = [openPool(2000), openPool(2000)]
  await one.sync({ demo })
  const stop = new AbortController()
  const call = one.callTool('mcp__demo__work', {}, stop.signal)
  // The server goes on with a call that was stopped.
  setTimeout(() => stop.abort(), 100)
  await call
  // The program is still blocked when this begins, about 100 ms into its work, so the tools have
  // to come without an answer from it.
  expect(await two.sync({ demo })).toEqual([])
  expect(two.isProxyTool('mcp__demo__work')).toBe(true)
})
