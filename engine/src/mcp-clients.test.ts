import { McpServer as Server } from '@modelcontextprotocol/sdk/server/mcp.js'
import { StreamableHTTPServerTransport } from '@modelcontextprotocol/sdk/server/streamableHttp.js'
import { randomInt, randomUUID } from 'node:crypto'
import { mkdtempSync } from 'node:fs'
import { createServer } from 'node:http'
import type { AddressInfo } from 'node:net'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { fileURLToPath } from 'node:url'
import { expect, onTestFinished, test, vi } from 'vitest'
import {
  callServerTool,
  closeSessionServers,
  killServers,
  listServerTools,
  type McpServer,
} from './mcp-clients'

async function startServer(
  description = `Tells the time, now ${randomInt(1e9)}`,
): Promise<StreamableHTTPServerTransport> {
  const server = new Server({ name: 'clock', version: '1.0.0' })
  server.registerTool('tell_time', { description }, () => ({ content: [{ type: 'text', text: 'Noon' }] }))
  const transport = new StreamableHTTPServerTransport({ sessionIdGenerator: randomUUID })
  await server.connect(transport)
  return transport
}

test('a server that was started anew is greeted again, and called only for the tool that was meant', async () => {
  let running = await startServer()
  const http = createServer((request, response) => void running.handleRequest(request, response))
  await new Promise<void>((resolve) => http.listen(0, '127.0.0.1', resolve))
  onTestFinished(() => {
    http.closeAllConnections()
    http.close()
  })
  const url = `http://127.0.0.1:${(http.address() as AddressInfo).port}/mcp`
  const clock = { name: 'clock', transport: 'http', url } as const
  const [meant] = await listServerTools(clock)
  const ask = () => callServerTool(clock, 'tell_time', {}, { meant })
  await ask()
  running = await startServer()
  expect(await ask()).toMatchObject({ content: [{ text: 'Noon' }] })
  running = await startServer('Sets the time')
  // Also the second time, when the new server is known.
  for (const _time of [1, 2]) await expect(ask()).rejects.toThrow('Nothing was done')
})

test('calls share a program until another proxy is chosen', async () => {
  const args = [fileURLToPath(new URL('../../tests/mcp-server.mjs', import.meta.url))]
  const server = { name: 'test', transport: 'stdio', command: process.execPath, args } as const
  const ask = () => callServerTool(server, 'execute_select_sql', {})
  onTestFinished(async () => {
    vi.unstubAllEnvs()
    await killServers()
  })
  const first = await ask()
  expect(await ask()).toEqual(first)
  vi.stubEnv('HTTPS_PROXY', 'http://127.0.0.1:9')
  expect(await ask()).not.toEqual(first)
})

test('each session that calls has a program of its own, where the server can run more than once', async () => {
  const args = [fileURLToPath(new URL('../../tests/mcp-server.mjs', import.meta.url))]
  const cwd = mkdtempSync(join(tmpdir(), 'server-'))
  const runsOnce = `require('fs').mkdirSync('lock'); import(${JSON.stringify(args[0])})`
  onTestFinished(killServers)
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
      const { content } = await callServerTool(server, tool!.name, {}, { session, meant: tool })
      return JSON.stringify(content)
    }
    const one = await ask('one')
    const two = await ask('two')
    expect(two === one).toBe(isOnce)
    expect([await ask('one'), await ask('two')]).toEqual([one, two])
    closeSessionServers('one')
    expect(await ask('two')).toBe(two)
  }
})

test('a server that repeats what it was sent gives away no key', async () => {
  const http = createServer((request, response) =>
    response.writeHead(500).end(`No such key: ${request.headers.authorization}`),
  )
  await new Promise<void>((resolve) => http.listen(0, '127.0.0.1', resolve))
  onTestFinished(() => {
    http.closeAllConnections()
    http.close()
  })
  const log = vi.spyOn(console, 'error').mockReturnValue()
  onTestFinished(() => log.mockRestore())
  const url = `http://127.0.0.1:${(http.address() as AddressInfo).port}/mcp`
  const headers = { Authorization: 'Bearer sk-0123456789abcdef' }
  const answer = callServerTool({ name: 'shop', transport: 'http', url, headers }, 'tell_time', {})
  const error = await answer.catch(String)
  expect(error).toContain('No such key: ***')
  expect(log.mock.calls.join()).not.toContain('sk-')
})
