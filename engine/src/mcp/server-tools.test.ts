/*
 * Calls tools through callServerTool, listServerTools and endFormerServers on real servers: HTTP
 * ones on a free local port, and programs started with the Node that runs the tests. Connections
 * and programs outlive the call that opened them, and much of what is checked is who shares one,
 * who gets a new one and when the old one ends. Call counts, process ids and lock directories make
 * that visible. What a test leaves running is ended through onTestFinished, so also when an
 * expectation fails.
 */
import { isUnanswered } from '@lumet/shared/mcp/mcp-requests'
import { McpServer as Server } from '@modelcontextprotocol/sdk/server/mcp.js'
import { StreamableHTTPServerTransport } from '@modelcontextprotocol/sdk/server/streamableHttp.js'
import { randomInt, randomUUID } from 'node:crypto'
import { mkdtempSync, readFileSync } from 'node:fs'
import { createServer, type IncomingMessage, type RequestListener, type ServerResponse } from 'node:http'
import type { AddressInfo } from 'node:net'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { json } from 'node:stream/consumers'
import { fileURLToPath } from 'node:url'
import { expect, onTestFinished, test, vi } from 'vitest'
import { leaveServers } from '@lumet/shared/mcp/connections/connections'
import { killPrograms } from '@lumet/shared/mcp/stdio-transport'
import type { McpServer } from './mcp-server'
import { callServerTool, endFormerServers, listServerTools } from './server-tools'

/**
 * By default two servers describe the tool with different numbers. The first test relies on this:
 * a description that differs in its number alone still has to count as the same tool.
 */
async function startServer(
  description = `Tells the time, now ${randomInt(1e9)}`,
): Promise<StreamableHTTPServerTransport> {
  const server = new Server({ name: 'clock', version: '1.0.0' })
  server.registerTool('tell_time', { description }, () => ({ content: [{ type: 'text', text: 'Noon' }] }))
  // With a session id generator the transport remembers its client and refuses requests under an
  // id it did not give out. Putting a new transport in its place therefore looks like a restart.
  const transport = new StreamableHTTPServerTransport({ sessionIdGenerator: randomUUID })
  await server.connect(transport)
  return transport
}

async function listen(answer: RequestListener): Promise<string> {
  const http = createServer(answer)
  await new Promise<void>((resolve) => http.listen(0, '127.0.0.1', resolve))
  // Closing alone would wait for connections that are still open, such as event streams or
  // requests left without an answer.
  onTestFinished(() => {
    http.closeAllConnections()
    http.close()
  })
  return `http://127.0.0.1:${(http.address() as AddressInfo).port}/mcp`
}

test('a server that was started anew is greeted again, and called only for the tool that was meant', async () => {
  let running = await startServer()
  // `running` is read anew for each request, so assigning to it swaps the server behind an
  // unchanged address.
  const url = await listen((request, response) => void running.handleRequest(request, response))
  const clock = { name: 'clock', transport: 'http', url } as const
  const [meant] = await listServerTools(clock)
  const ask = () => callServerTool(clock, 'tell_time', {}, { meant })
  await ask()
  running = await startServer()
  expect(await ask()).toMatchObject({ content: [{ text: 'Noon' }] })
  // This description is that of another tool, so requireSameTool throws before callTool is
  // reached. It notes the connection just after a successful comparison, which is why the second
  // try is refused as well.
  running = await startServer('Sets the time')
  // Also the second time, when the new server is known.
  for (const _time of [1, 2]) await expect(ask()).rejects.toThrow('Nothing was done')
})

test('a call that a server refuses after some work is not made twice', async () => {
  const running = await startServer()
  let calls = 0
  const answer = async (request: IncomingMessage, response: ServerResponse) => {
    // Reading the body here uses up the request, so the parsed message has to be handed on to
    // handleRequest. Requests other than POST are passed on unread.
    const sent = request.method === 'POST' ? ((await json(request)) as { method: string }) : undefined
    if (sent?.method !== 'tools/call') return running.handleRequest(request, response, sent)
    calls++
    response.writeHead(400).end('The second of two orders was refused')
  }
  const url = await listen((request, response) => void answer(request, response))
  const ask = () => callServerTool({ name: 'clock', transport: 'http', url }, 'tell_time', {})
  await expect(ask()).rejects.toThrow('The second of two orders')
  expect(calls).toBe(1)
})

test('calls share a program until another proxy is chosen', async () => {
  const args = [fileURLToPath(new URL('../../../tests/mcp-server.mjs', import.meta.url))]
  const server = { name: 'test', transport: 'stdio', command: process.execPath, args } as const
  // The answer differs from program to program, so equal answers mean that the same process was
  // asked.
  const ask = () => callServerTool(server, 'execute_select_sql', {})
  onTestFinished(() => {
    vi.unstubAllEnvs()
    killPrograms()
  })
  const first = await ask()
  expect(await ask()).toEqual(first)
  vi.stubEnv('HTTPS_PROXY', 'http://127.0.0.1:9')
  expect(await ask()).not.toEqual(first)
})

test('each session that calls has a program of its own, where the server can run more than once', async () => {
  const args = [fileURLToPath(new URL('../../../tests/mcp-server.mjs', import.meta.url))]
  const cwd = mkdtempSync(join(tmpdir(), 'server-'))
  // Making a directory that exists throws, so a second program in this folder ends before it can
  // serve.
  const runsOnce = `require('fs').mkdirSync('lock'); import(${JSON.stringify(args[0])})`
  onTestFinished(killPrograms)
  for (const isOnce of [false, true]) {
    const server: McpServer = {
      name: 'test',
      transport: 'stdio',
      command: process.execPath,
      args: isOnce ? ['-e', runsOnce] : args,
      cwd,
    }
    const [tool] = await listServerTools(server, 'one')
    const ask = async (session: string) => {
      // `meant` was listed for session 'one'. Over another connection requireSameTool has to list
      // the tools again and compare before it lets the call through.
      const { content } = await callServerTool(server, tool!.name, {}, { session, meant: tool })
      return JSON.stringify(content)
    }
    const one = await ask('one')
    const two = await ask('two')
    expect(two === one).toBe(isOnce)
    expect([await ask('one'), await ask('two')]).toEqual([one, two])
    const others = await Promise.all(['three', 'four', 'five'].map(ask))
    expect(new Set([one, two, ...others]).size).toBe(isOnce ? 1 : 5)
    // Where the program is shared, the leaving of 'one' must not end it under 'two', which has to
    // get the same process id or mark as before.
    void leaveServers('one')
    expect(await ask('two')).toBe(two)
  }
})

test("a browser is one session's until that lets it rest, and no call of a script is made twice", async () => {
  const cwd = mkdtempSync(join(tmpdir(), 'server-'))
  // A small server that notes each call in the file `calls`. The first process to make the
  // directory `profile` holds it until it exits, which it does once its input closes; others
  // answer that the browser is in use. A path ending in .db is refused by whichever process is
  // asked.
  const code = `
    const fs = require('fs')
    process.on('exit', () => globalThis.isMine && fs.rmdirSync('profile'))
    const call = ({ do: what }) => {
      fs.appendFileSync('calls', what + ' ')
      if (what.endsWith('.db')) return 'Error: Could not set lock on file "' + what + '"'
      try { globalThis.isMine ||= !fs.mkdirSync('profile') } catch {
        return 'Browser is already in use for /profile, use --isolated to run multiple instances' }
    }
    require('readline').createInterface({ input: process.stdin }).on('line', (line) => {
      const { id, method, params } = JSON.parse(line)
      const error = method === 'tools/call' && call(params.arguments)
      const result = method === 'initialize'
        ? { protocolVersion: '2025-06-18', capabilities: { tools: {} }, serverInfo: { name: 'x', version: '1' } }
        : { isError: !!error, content: [{ type: 'text', text: error || String(process.pid) }] }
      if (id !== undefined) console.log(JSON.stringify({ jsonrpc: '2.0', id, result }))
    }).on('close', () => process.exit())`
  const server: McpServer = {
    name: 'test',
    transport: 'stdio',
    command: process.execPath,
    args: ['-e', code],
    cwd,
  }
  onTestFinished(() => {
    vi.useRealTimers()
    killPrograms()
  })
  const ask = (session: string, what: string) => callServerTool(server, 'work', { do: what }, { session })
  const first = await ask('one', 'browse')
  expect(await ask('two', 'browse')).toMatchObject({ isError: true })
  expect(await ask('one', 'browse')).toEqual(first)
  await ask('two', '/shop.db')
  // Four calls were made and four words stand here. A refused call that was tried again in another
  // program would have added one.
  expect(readFileSync(join(cwd, 'calls'), 'utf8')).toBe('browse browse browse /shop.db ')
  // Just the date is faked, so that timers and the programs themselves go on in real time. Two
  // minutes later 'two' gets the browser, which takes the exit of the program of 'one', as that
  // removes `profile`. Then 'one' is the one refused.
  vi.useFakeTimers({ toFake: ['Date'], now: Date.now() + 120_000 })
  expect(await ask('two', 'browse')).toMatchObject({ isError: false })
  expect(await ask('one', 'browse')).toMatchObject({ isError: true })
})

test('a server lets go of its files before it is started anew, for other settings or another session', async () => {
  const args = [fileURLToPath(new URL('../../../tests/mcp-server.mjs', import.meta.url))]
  const cwd = mkdtempSync(join(tmpdir(), 'server-'))
  const lock = `const fs = require('fs'); fs.mkdirSync('lock'); process.on('exit', () => fs.rmdirSync('lock'))`
  // Keeps the program, and with it `lock`, for another 300 ms after its input has ended. A
  // successor that is started without waiting for the exit fails on the directory.
  const endSlowly = `process.stdin.on('end', () => setTimeout(() => {}, 300))`
  const code = `${lock}; ${endSlowly}; import(${JSON.stringify(args[0])})`
  onTestFinished(killPrograms)
  for (const LEVEL of ['1', '2']) {
    const server: McpServer = {
      name: 'test',
      transport: 'stdio',
      command: process.execPath,
      args: ['-e', code],
      cwd,
      env: { LEVEL },
    }
    // In the second round name and folder are the same and just LEVEL differs, so the program that
    // session 'two' left running has to go first.
    await endFormerServers(cwd, [server])
    for (const session of ['one', 'two']) {
      await callServerTool(server, 'execute_select_sql', {}, { session })
      if (session === 'one') void leaveServers(session)
    }
  }
})

test('a call whose server could not be started is not told as one that may have been done', async () => {
  // This program ends without answering the greeting, so the call itself was not sent.
  const server: McpServer = { name: 'test', transport: 'stdio', command: process.execPath, args: ['-e', ''] }
  const error: unknown = await callServerTool(server, 'drop_table', {}).catch((reason: unknown) => reason)
  expect(error).toBeInstanceOf(Error)
  expect(isUnanswered(error)).toBe(false)
})

test('where only the last connection is answered, sessions share it', async () => {
  const transports: StreamableHTTPServerTransport[] = []
  const url = await listen((request, response) => {
    const id = request.headers['mcp-session-id']
    void (async () => {
      if (!id) transports.push(await startServer())
      const newest = transports.at(-1)!
      // A request under an older id gets no answer at all, not even a refusal. Once 'two' has
      // connected, 'one' has to find out that its own connection is dead and move to the newer
      // one, and 'three' must not open a third.
      if (!id || id === newest.sessionId) await newest.handleRequest(request, response)
    })()
  })
  const ask = (session: string) =>
    callServerTool({ name: 'clock', transport: 'http', url }, 'tell_time', {}, { session })
  await ask('one')
  await ask('two')
  await vi.waitFor(() => ask('one'), 20_000)
  await ask('three')
  expect(transports).toHaveLength(2)
})

test('where only the first connection is greeted, sessions share it, also after its own was deleted', async () => {
  const running = await startServer()
  // One transport serves all three sessions and accepts a single greeting, so 'two' and 'three'
  // depend on what 'one' opened, although 'one' has left by then.
  const url = await listen((request, response) => void running.handleRequest(request, response))
  for (const session of ['one', 'two', 'three']) {
    await callServerTool({ name: 'clock', transport: 'http', url }, 'tell_time', {}, { session })
    void leaveServers(session)
  }
})

test('a server that repeats what it was sent gives away no key', async () => {
  const url = await listen((request, response) =>
    response.writeHead(500).end(`No such key: ${request.headers.authorization}`),
  )
  const log = vi.spyOn(console, 'error').mockReturnValue()
  onTestFinished(() => log.mockRestore())
  const headers = { Authorization: 'Bearer sk-0123456789abcdef' }
  const answer = callServerTool({ name: 'shop', transport: 'http', url, headers }, 'tell_time', {})
  const error = await answer.catch(String)
  // The mask follows the colon directly, so the whole header value is hidden, "Bearer" included.
  expect(error).toContain('No such key: ***')
  expect(log.mock.calls.join()).not.toContain('sk-')
})
