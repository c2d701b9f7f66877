import { createServer, type IncomingHttpHeaders } from 'node:http'
import type { AddressInfo } from 'node:net'
import { afterAll, beforeAll, beforeEach, expect, test } from 'vitest'
import { runHook } from './hooks/run-hook'
import { toMcpServer } from './mcp/mcp-server'
import { listServerTools } from './mcp/server-tools'

const received: IncomingHttpHeaders[] = []
const other = createServer(({ headers }, response) => {
  received.push(headers)
  response.writeHead(500).end('no')
})
const portOf = (server: typeof other) => (server.address() as AddressInfo).port
const own = createServer((_request, response) =>
  response.writeHead(307, { location: `http://127.0.0.1:${portOf(other)}/` }).end(),
)

beforeAll(() =>
  Promise.all([own, other].map((server) => new Promise((resolve) => server.listen(0, () => resolve(0))))),
)
afterAll(() => [own, other].forEach((server) => server.close()))
beforeEach(() => void received.splice(0))

const signal = new AbortController().signal
const headers = { 'X-Api-Key': 's3cret' }

test.each([
  [
    'hook',
    (url: string) => runHook({ hook: { type: 'http', url, headers }, event: {} as never, cwd: '/', signal }),
  ],
  ['MCP server', (url: string) => listServerTools(toMcpServer('shop', { httpUrl: url, headers }))],
])('the key of a %s stays with its address when that one redirects', async (_kind, call) => {
  await expect(call(`http://127.0.0.1:${portOf(own)}/`)).rejects.toThrow()
  expect(received).not.toEqual([])
  expect(JSON.stringify(received)).not.toContain('s3cret')
})
