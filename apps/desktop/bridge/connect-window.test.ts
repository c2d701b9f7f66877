/*
 * Checks which server gets a window's calls, which addresses are refused a token, and how a failed
 * connection is put into words. Each test server notes the channel, the context and the arguments
 * of a call, so one comparison shows both where it went and what it carried.
 */
import { WsRpcServer } from '@lumet/server-core/transport/rpc-server'
import { afterAll, expect, test, vi } from 'vitest'
import { WebSocket } from 'ws'
import { connectWindow } from './connect-window'
import { formatTransportReason } from './transport-status'

// The client takes `WebSocket` from the global scope, so the one from `ws` is put there before any
// connection is made.
vi.stubGlobal('WebSocket', WebSocket)
const servers: WsRpcServer[] = []
afterAll(() => servers.forEach((server) => server.close()))

async function startServer(token: string) {
  const seen: unknown[] = []
  const server = new WsRpcServer({ requireAuth: true, validateToken: (given) => given === token })
  for (const channel of ['sessions:get', 'workspaces:get']) {
    server.handle(channel, ({ workspaceId, webContentsId }, ...args) => {
      seen.push([channel, workspaceId, webContentsId, ...(args as unknown[])])
    })
  }
  await server.listen()
  servers.push(server)
  return { port: server.port, seen }
}

test('a window on a workspace of another machine uses both servers', async () => {
  const [home, away] = await Promise.all([startServer('h'), startServer('a')])
  const url = `ws://127.0.0.1:${away.port}`
  const client = connectWindow(
    {
      kind: 'local',
      port: home.port,
      token: 'h',
      workspaceId: 'w',
      remoteServer: { url, token: 'a', remoteWorkspaceId: 'r' },
    },
    4,
  )
  await client.invoke('sessions:get', 'w')
  await client.invoke('workspaces:get', 'w')
  // The session call went to the other machine, and its argument `w` became `r`, the workspace's
  // name there. The list of workspaces stays at home, with `w` untouched.
  expect(away.seen).toEqual([['sessions:get', 'r', 4, 'r']])
  expect(home.seen).toEqual([['workspaces:get', 'w', 4, 'w']])
})

test('a thin client uses one server for everything', async () => {
  const { port, seen } = await startServer('t')
  const url = `ws://localhost:${port}`
  // An empty workspace counts as none, so the server sees null.
  const client = connectWindow({ kind: 'only', url, token: 't', workspaceId: '' }, 4)
  await client.invoke('sessions:get')
  await client.invoke('workspaces:get')
  expect(seen).toEqual([
    ['sessions:get', null, 4],
    ['workspaces:get', null, 4],
  ])
})

// The refusal is thrown at once, before a connection is opened; the last case fails because it
// can't be parsed as an address.
test.each(['ws://192.168.1.20:9100', 'http://server.example', 'no address'])(
  'a token is not sent to %s',
  (url) => expect(() => connectWindow({ kind: 'only', url, token: 't' }, 4)).toThrow(/Refusing|Invalid URL/),
)

// The code stands in brackets only when the error has one, and likewise the reason of a close.
test.each([
  [
    { lastError: { kind: 'timeout', code: 'LATE', message: 'Too late' } as const },
    'timeout [LATE]: Too late',
  ],
  [{ lastError: { kind: 'network', message: 'Gone' } as const }, 'network: Gone'],
  [{ lastClose: { code: 4005, reason: 'Invalid token' } }, 'close 4005 (Invalid token)'],
  [{ lastClose: { code: 1006 } }, 'close 1006'],
  [{}, 'no additional details'],
])('%j reads "%s"', (state, reason) => expect(formatTransportReason(state)).toBe(reason))
