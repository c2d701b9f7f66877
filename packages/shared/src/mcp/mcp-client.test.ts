/*
 * Runs `LumetMcpClient` and the two connection checks against real child processes and loopback
 * HTTP servers. `connectTo` and `startServer` register their cleanup with the running test, so
 * clients and servers end even after a failed assertion. Many tests get one answer, then end the
 * process, session or token behind it, and call again through the same client to see it recover.
 * Where recovery takes an unknown time, they poll. Checks for a living process read `/proc`, so
 * they only mean something on a system that has it.
 */
import { spawn } from 'node:child_process'
import { once } from 'node:events'
import { existsSync } from 'node:fs'
import { createServer } from 'node:http'
import { createRequire } from 'node:module'
import type { AddressInfo } from 'node:net'
import { setTimeout as sleep } from 'node:timers/promises'
import { SSEServerTransport } from '@modelcontextprotocol/sdk/server/sse.js'
import { expect, onTestFinished, test, vi } from 'vitest'
import { findFreePort } from '../../../../tests/free-port'
import { createLocalMcpServer, localTool } from './local-server'
import { LumetMcpClient } from './mcp-client'
import type { McpClientConfig } from './source-server'
import { validateMcpConnection } from './validate-mcp-connection'
import { validateStdioMcpConnection } from './validate-stdio-mcp-connection'

const SERVER = createRequire(import.meta.url).resolve('@modelcontextprotocol/server-everything/dist/index.js')

/**
 * Resolves as soon as any HTTP status comes back, a 404 included, since `fetch` rejects only
 * without a response. The function it gives kills the server and waits for its exit, so that a
 * test can start another one on the same port.
 */
async function startServer(kind: 'streamableHttp' | 'sse', port: number): Promise<() => Promise<unknown>> {
  const child = spawn(process.execPath, [SERVER, kind], {
    env: { ...process.env, PORT: String(port) },
    stdio: 'ignore',
  })
  // Listening from the start catches an exit that comes before `stop` is called. A second `stop`,
  // by the finish hook after the test's own, gets the same settled promise.
  const ended = new Promise((resolve) => child.once('exit', resolve))
  const stop = () => {
    child.kill('SIGKILL')
    return ended
  }
  // Registered before the polling, so that a server that never answers is killed, too.
  onTestFinished(() => void stop())
  await expect
    .poll(() =>
      fetch(`http://127.0.0.1:${port}/`).then(
        () => true,
        () => false,
      ),
    )
    .toBe(true)
  return stop
}

async function echo(client: LumetMcpClient): Promise<unknown> {
  const { content } = await client.callTool('echo', { message: 'hello' })
  return content
}

/**
 * Lists the tools first, because `listedBy` is not set by a plain `callTool`. Only a program's
 * transport has a `pid`; the SSE test compares nothing but the object's identity.
 */
async function getTransport(client: LumetMcpClient): Promise<{ pid: number }> {
  await client.listTools()
  return (client as unknown as { listedBy: { transport: { pid: number } } }).listedBy.transport
}

const ECHOED = [{ type: 'text', text: expect.stringContaining('hello') }]

function connectTo(config: McpClientConfig): LumetMcpClient {
  const client = new LumetMcpClient(config)
  onTestFinished(() => client.close())
  return client
}

test('a program is started anew after it has ended', async () => {
  const client = connectTo({ transport: 'stdio', command: process.execPath, args: [SERVER, 'stdio'] })
  expect((await client.listTools()).map(({ name }) => name)).toContain('echo')
  expect(await echo(client)).toEqual(ECHOED)
  process.kill((await getTransport(client)).pid, 'SIGKILL')
  // Nothing waits for the killed process to be gone, so the first calls may still meet it. Their
  // failure becomes `undefined`, and the poll asks again until a new process answers.
  await expect.poll(() => echo(client).catch(() => undefined)).toEqual(ECHOED)
})

test('a program that nobody asks for a while is ended, and started again for the next call', async () => {
  // Has to come before the client connects, as an interval made earlier would keep real time.
  // `setTimeout` stays real, so the exchange with the program goes on as usual.
  vi.useFakeTimers({ toFake: ['setInterval', 'Date'] })
  onTestFinished(() => void vi.useRealTimers())
  const client = connectTo({ transport: 'stdio', command: process.execPath, args: [SERVER, 'stdio'] })
  await echo(client)
  const { pid } = await getTransport(client)
  // 62 * 60,000 ms is 62 minutes. They pass at once, and the intervals due in them fire within
  // this call.
  vi.advanceTimersByTime(62 * 60_000)
  vi.useRealTimers()
  // Looks at `fd/0` rather than at the process's directory, which stays until the parent has
  // collected the exit status; the open files are gone by then.
  await expect.poll(() => existsSync(`/proc/${pid}/fd/0`)).toBe(false)
  expect(await echo(client)).toEqual(ECHOED)
})

test('a program may give a long answer, and one that is far too long is named so', async () => {
  // Answers each line that has an id; notifications have none. All three results are built for
  // each message, which works without arguments, too: `'x'.repeat(undefined)` is an empty string.
  const program = `require('readline').createInterface({ input: process.stdin }).on('line', (line) => {
    const { id, method, params } = JSON.parse(line)
    const results = {
      initialize: { protocolVersion: '2025-03-26', capabilities: {}, serverInfo: { name: 'x', version: '1' } },
      'tools/list': { tools: [] },
      'tools/call': { content: [{ type: 'text', text: 'x'.repeat(params?.arguments?.length) }] },
    }
    if (id !== undefined) console.log(JSON.stringify({ jsonrpc: '2.0', id, result: results[method] }))
  })`
  const client = connectTo({ transport: 'stdio', command: process.execPath, args: ['-e', program] })
  // The two sizes lie on either side of the limit: 12,000,000 characters have to arrive whole,
  // 110,000,000 have to fail by name instead of running into a timeout.
  const { content } = await client.callTool('export', { length: 12_000_000 })
  expect(content).toMatchObject([{ text: expect.toSatisfy((text: string) => text.length === 12_000_000) }])
  await expect(client.callTool('export', { length: 110_000_000 })).rejects.toThrow('too large')
})

test('what a program has started neither hides its death nor outlives its end', async () => {
  // The interval keeps the program alive when its input closes, so it has to be killed. On `die`
  // it leaves a `sleep` that holds the inherited output open for up to 20 seconds; whoever waits
  // for that pipe to close learns of the death too late.
  const script = `setInterval(() => {}, 1000)
  require('readline').createInterface({ input: process.stdin }).on('line', (line) => {
    const { id, method, params } = JSON.parse(line)
    if (params?.name === 'die') {
      require('child_process').spawn('sleep', ['20'], { stdio: 'inherit' })
      return process.exit(1)
    }
    const greeting = { ...params, capabilities: { tools: {} }, serverInfo: { name: 'x', version: '1' } }
    const content = [{ type: 'text', text: String(process.pid) }]
    const result = method === 'initialize' ? greeting : { tools: [], content }
    if (id !== undefined) console.log(JSON.stringify({ jsonrpc: '2.0', id, result }))
  })`
  // `$0` is the Node binary and `$1` the script. With `exit` after it, the shell can't replace
  // itself by Node, so the program is a grandchild here, and ending only the shell would leave it
  // running.
  const args = ['-c', '"$0" -e "$1"; exit', process.execPath, script]
  const client = connectTo({ transport: 'stdio', command: 'sh', args })
  await expect(client.callTool('die', {})).rejects.toThrow('Connection closed')
  const [answer] = (await client.callTool('tell', {})).content
  const isRunning = () => existsSync(`/proc/${(answer as { text: string }).text}/fd/0`)
  // Without this, a wrong path would make the later check for `false` pass at once.
  expect(isRunning()).toBe(true)
  await client.close()
  await expect.poll(isRunning).toBe(false)
})

test('a server that was started anew is greeted again, and tells the agent no token', async () => {
  const port = await findFreePort()
  const stop = await startServer('streamableHttp', port)
  const token = 'a-token-that-nobody-guesses'
  const headers = { Authorization: `Bearer ${token}` }
  const client = connectTo({ transport: 'http', url: `http://127.0.0.1:${port}/mcp`, headers })
  expect(await echo(client)).toEqual(ECHOED)
  // The server echoes the whole message, so the token would come back as `Echo: a-token-…`; the
  // client has to mask it in the result.
  expect((await client.callTool('echo', { message: token })).content).toEqual([
    { type: 'text', text: 'Echo: ***' },
  ])
  // Waiting for the exit frees the port. The next process knows no session of this one, so the
  // client can't just go on with the old one.
  await stop()
  await startServer('streamableHttp', port)
  await expect.poll(() => echo(client).catch(() => undefined)).toEqual(ECHOED)
})

test('a server of the older kind is reached, too, and over one connection', async () => {
  const port = await findFreePort()
  const stop = await startServer('sse', port)
  const client = connectTo({ transport: 'sse', url: `http://127.0.0.1:${port}/sse` })
  expect(await echo(client)).toEqual(ECHOED)
  const transport = await getTransport(client)
  expect(await echo(client)).toEqual(ECHOED)
  expect(await getTransport(client)).toBe(transport)
  // The call is asked to last far longer than the 300 ms after which the server is killed, so it
  // is certainly open then, and the loss has to reach the caller as an error.
  const unanswered = client.callTool('trigger-long-running-operation', { duration: 60 })
  setTimeout(() => void stop(), 300)
  await expect(unanswered).rejects.toThrow('Connection closed')
  await startServer('sse', port)
  // Not polled: once the loss was reported, the very next call has to connect by itself.
  expect(await echo(client)).toEqual(ECHOED)
})

test('a server of the older kind that takes the token or the session no more gets new ones', async () => {
  const open = new Map<string, SSEServerTransport>()
  // Read anew by the server's check, the tool's answer and `renewHeaders`. One assignment thus
  // makes the old token invalid and offers the next; the client's `headers` keep the value from
  // when it was made.
  let valid = 'Bearer first'
  const server = createServer((request, response) => {
    const { pathname, searchParams } = new URL(request.url ?? '/', 'http://127.0.0.1')
    if (request.headers.authorization !== valid) return void response.writeHead(401).end()
    if (pathname === '/messages') {
      const session = open.get(searchParams.get('sessionId') ?? '')
      // `handlePostMessage` gives a promise, so the 404 is sent only when the session is unknown.
      return void (session?.handlePostMessage(request, response) ?? response.writeHead(404).end())
    }
    if (request.method !== 'GET') return void response.writeHead(405).end()
    const session = new SSEServerTransport('/messages', response)
    open.set(session.sessionId, session)
    const say = localTool('say', 'Says it', {}, async () => ({ content: [{ type: 'text', text: valid }] }))
    void createLocalMcpServer({ name: 'old', version: '1.0.0', tools: [say] }).connect(session)
  })
  await once(server.listen(0, '127.0.0.1'), 'listening')
  onTestFinished(() => {
    server.closeAllConnections()
    server.close()
  })
  const client = connectTo({
    transport: 'sse',
    url: `http://127.0.0.1:${(server.address() as AddressInfo).port}/sse`,
    headers: { Authorization: valid },
    renewHeaders: async () => ({ Authorization: valid }),
  })
  const say = async () => (await client.callTool('say', {})).content
  expect(await say()).toMatchObject([{ text: 'Bearer first' }])
  valid = 'Bearer second'
  // The refusal with 401 makes the client ask `renewHeaders` and send the call once more, now with
  // the second token.
  expect(await say()).toMatchObject([{ text: 'Bearer second' }])
  // The streams stay open, but messages to their sessions now get 404. Two calls at once have to
  // recover from it side by side.
  open.clear()
  expect(await Promise.all([say(), say()])).toMatchObject(Array(2).fill([{ text: 'Bearer second' }]))
})

test.each([true, false])(
  'chats have connections of their own to a server of the older kind, if it answers them all: %s',
  async (answersAll) => {
    const open = new Map<string, SSEServerTransport>()
    const server = createServer((request, response) => {
      const { pathname, searchParams } = new URL(request.url ?? '/', 'http://127.0.0.1')
      if (pathname === '/messages') {
        // A `Map` keeps the order of insertion, so without `answersAll` each message goes to the
        // newest session, whoever sent it.
        const session = answersAll ? open.get(searchParams.get('sessionId')!) : [...open.values()].at(-1)
        return void session!.handlePostMessage(request, response)
      }
      if (request.method !== 'GET') return void response.writeHead(405).end()
      const session = new SSEServerTransport('/messages', response)
      open.set(session.sessionId, session)
      // The choice of the newest session and the later check of `open.size` both need closed
      // streams to leave the map.
      response.once('close', () => open.delete(session.sessionId))
      const content = [{ type: 'text' as const, text: session.sessionId }]
      // The answer is the session's id and so names the connection that served the call. The 500
      // ms keep the first call open when the second chat comes after 200 ms.
      const tools = [localTool('tell', 'Tells who calls', {}, () => sleep(500, { content }))]
      void createLocalMcpServer({ name: 'old', version: '1.0.0', tools }).connect(session)
    })
    await once(server.listen(0, '127.0.0.1'), 'listening')
    onTestFinished(() => {
      server.closeAllConnections()
      server.close()
    })
    const url = `http://127.0.0.1:${(server.address() as AddressInfo).port}/sse`
    const [one, two] = [connectTo({ transport: 'sse', url }), connectTo({ transport: 'sse', url })]
    const tell = async (client: LumetMcpClient) => (await client.callTool('tell', {})).content
    const telling = tell(one)
    // The other one comes during the call.
    await sleep(200)
    const [second, first] = [await tell(two), await telling]
    expect(second).not.toEqual(first)
    // With a server that answers all, the first chat keeps its session. Otherwise its messages
    // land at the second one's, and it has to end up with that id; failures on the way are retried
    // for up to 10 seconds.
    expect(await vi.waitFor(() => tell(one), 10_000)).toEqual(answersAll ? first : second)
    if (!answersAll) return

    // A chat whose line was lost, as in a computer's sleep, doesn't go on with what another has set.
    for (const session of open.values()) session.send = async () => {}
    // Connects after the loop above, so its session is the only one that still sends.
    const third = await tell(connectTo({ transport: 'sse', url }))
    // The silent connections have to be closed by the client's side, as the server never ends them
    // here.
    await vi.waitFor(() => expect(open.size).toBe(1), 10_000)
    expect(await tell(one)).not.toEqual(third)
  },
)

test('what a test of a connection says', async () => {
  const node = (script: string, timeout?: number) =>
    validateStdioMcpConnection({ command: process.execPath, args: ['-e', script], timeout })
  const good = await validateStdioMcpConnection({ command: process.execPath, args: [SERVER, 'stdio'] })
  expect(good).toMatchObject({ success: true, tools: expect.arrayContaining(['echo']) })
  expect(await validateStdioMcpConnection({ command: 'no-such-program' })).toEqual({
    success: false,
    errorType: 'failed',
    error: 'Command not found: "no-such-program". Install the required dependency and try again.',
  })
  // The program writes two lines, and only the first belongs in the message.
  expect(await node('console.error("no licence\\nat x"); process.exit(3)')).toMatchObject({
    error: 'Process error: no licence',
  })
  // Both values come from the environment, but only the token is masked: a path to a credentials
  // file stays readable, as it helps to find the mistake.
  const env = { SHOP_TOKEN: 'a-token-that-nobody-guesses', SHOP_CREDENTIALS: '/etc/shop/credentials.json' }
  const script = 'console.error(process.env.SHOP_TOKEN, process.env.SHOP_CREDENTIALS); process.exit(3)'
  const refused = { command: process.execPath, args: ['-e', script], env }
  expect((await validateStdioMcpConnection(refused)).error).toBe(
    'Process error: *** /etc/shop/credentials.json',
  )
  expect(await node('setInterval(() => {}, 1000)', 300)).toMatchObject({
    error: 'Server startup timeout. The process may be hanging or waiting for input.',
  })
  const unreachable = await validateMcpConnection({ mcpUrl: `http://127.0.0.1:${await findFreePort()}/mcp` })
  expect(unreachable).toEqual({
    success: false,
    errorType: 'failed',
    error: 'Server unreachable - check the URL and your network.',
  })
  // No header names the proxy, so the name in the message has to come from the page's text.
  const page = '<!doctype html><title>502 Bad Gateway</title><p>cloudflare'
  const proxy = createServer((_request, response) => response.writeHead(502).end(page)).listen(0, 'localhost')
  await once(proxy, 'listening')
  const { port } = proxy.address() as AddressInfo
  expect((await validateMcpConnection({ mcpUrl: `http://localhost:${port}` })).error).toMatch(
    /^Received an unexpected HTML error page \(HTTP 502, Cloudflare\) instead of a JSON API response\./,
  )
  proxy.close()
})
