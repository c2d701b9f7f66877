/*
 * Runs a RoutedClient against two real WebSocket servers on this machine, one as the window's own
 * and one as the server of a remote workspace. Handlers on both note in `calls` which server was
 * reached and with which arguments, so a test can read the route off that list. `moveAway` and
 * `moveHome` set `answer` and then invoke the switch, which is what makes the client exchange its
 * connection. All of this state is made afresh before each test.
 */
import { WsRpcServer } from '@lumet/server-core/transport/rpc-server'
import { push } from '@lumet/shared/protocol/contract'
import { createNodeRpcClient } from '@lumet/server-core/transport/node-rpc-client'
import type { WsRpcClient } from '@lumet/server-core/transport/rpc-client'
import type { TransportConnectionState } from '@lumet/shared/protocol/connection-state'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { RoutedClient } from './routed-client'

/**
 * The factory below ignores the address and the token; only the remote workspace id has an effect
 * here, as the second half of the id mapping.
 */
const AWAY = { url: 'away', token: '', remoteWorkspaceId: 'remote-1' }

const EVENT = push<[string]>('session:event')

let servers: Record<'home' | 'away', WsRpcServer>
let calls: [server: string, channel: string, ...args: unknown[]][]
let made: WsRpcClient[]
let routed: RoutedClient
/** What the local server answers to the next switch. */
let answer: unknown

beforeEach(async () => {
  servers = { home: new WsRpcServer(), away: new WsRpcServer() }
  calls = []
  made = []
  for (const [name, server] of Object.entries(servers)) {
    for (const channel of ['sessions:get', 'skills:get', 'window:getWorkspace']) {
      server.handle(channel, (_ctx, ...args: unknown[]) => void calls.push([name, channel, ...args]))
    }
    await server.listen()
  }
  // Reads `answer` at the time of the call, so it has to be set before the switch is invoked.
  servers.home.handle('window:switchWorkspace', () => answer)
  const connectTo = (server: WsRpcServer, mode: 'local' | 'remote') => {
    const client = createNodeRpcClient(`ws://127.0.0.1:${server.port}`, {
      mode,
      clientCapabilities: ['client:openPath'],
    })
    made.push(client)
    return client
  }
  const local = connectTo(servers.home, 'local')
  // The same client in both roles: the window starts in a workspace of the local server.
  routed = new RoutedClient(local, local)
  routed.setClientFactory(() => connectTo(servers.away, 'remote'))
})
afterEach(() => {
  // A client that was swapped out is already destroyed by then, so `destroy` has to bear a second
  // call.
  for (const client of made) client.destroy()
  servers.home.close()
  servers.away.close()
})

const moveAway = () => {
  answer = { workspaceId: 'here-1', remoteServer: AWAY }
  return routed.invoke('window:switchWorkspace', 'here-1')
}
const moveHome = () => {
  answer = { workspaceId: 'here-2', remoteServer: null }
  return routed.invoke('window:switchWorkspace', 'here-2')
}

test('calls follow the workspace to its server, which knows it by another id', async () => {
  await routed.invoke('sessions:get')
  expect(await moveAway()).toEqual(answer)
  // Only an argument that is itself the id, or its own `workspaceId` field, is translated:
  // `here-1` becomes `remote-1`, while the nested object and the array keep `here-1`.
  const filter = { workspaceId: 'here-1', nested: { workspaceId: 'here-1' } }
  await routed.invoke('skills:get', 'here-1', filter, ['here-1'])
  await routed.invoke('window:getWorkspace', 'here-1')
  await moveHome()
  await routed.invoke('skills:get', 'here-1')
  expect(calls).toEqual([
    ['home', 'sessions:get'],
    ['away', 'skills:get', 'remote-1', { ...filter, workspaceId: 'remote-1' }, ['here-1']],
    ['home', 'window:getWorkspace', 'here-1'],
    ['home', 'skills:get', 'here-1'],
  ])
  // The translation works on a copy; the caller's object keeps its own id.
  expect(filter.workspaceId).toBe('here-1')
})

test('listeners follow too, once each, and learn that they missed what happened there', async () => {
  const heard: unknown[] = []
  const ended: unknown[] = []
  routed.on('session:event', (event) => heard.push(event))
  const end = routed.on('session:event', (event) => ended.push(event))
  routed.on('__transport:reconnected', (isStale) => heard.push({ isStale }))
  await routed.invoke('sessions:get')
  await moveAway()
  await routed.invoke('sessions:get')
  // Ended after the move, so this has to reach the subscription on the new client, not the one
  // made at first.
  end()
  servers.home.push(EVENT, { to: 'all' }, 'from home')
  servers.away.push(EVENT, { to: 'all' }, 'from away')
  // The remote id comes back to the listener as `here-1`, the id by which the page knows the
  // workspace.
  servers.away.push(EVENT, { to: 'all' }, 'remote-1')
  await vi.waitFor(() => expect(heard).toEqual([{ isStale: true }, 'from away', 'here-1']))
  await moveHome()
  servers.home.push(EVENT, { to: 'all' }, 'home again')
  await vi.waitFor(() => expect(heard.at(-1)).toBe('home again'))
  // The first three entries are from the time away. The stale notice comes before any event of the
  // server returned to.
  expect(heard.slice(3)).toEqual([{ isStale: true }, 'home again'])
  expect(ended).toEqual([])
})

test('whoever watches sees the connection of the present workspace only', async () => {
  const states: TransportConnectionState[] = []
  routed.onConnectionStateChanged((state) => states.push(state))
  await routed.invoke('sessions:get')
  // Drops what the local client reported while it connected, so that only the effects of the two
  // moves are compared.
  states.length = 0
  await moveAway()
  await routed.invoke('sessions:get')
  await moveHome()
  expect(states.map(({ mode, status }) => `${mode} ${status}`)).toEqual([
    'remote connecting',
    'remote connected',
    'local connected',
  ])
  // The local client outlives the moves; the remote one is destroyed on the way home.
  expect(made.map((client) => client.isConnected)).toEqual([true, false])
})

test('both servers may ask the window', async () => {
  const answer = (word: string) => (path: unknown) => ({ error: `${word} ${String(path)}` })
  // Registered before the move, so the remote client can have it only from the swap. The first
  // handler answers the local server, the second the remote one.
  routed.handleCapability('client:openPath', answer('not'), answer('never'))
  const ids: string[] = []
  for (const server of Object.values(servers)) server.handle('id', ({ clientId }) => void ids.push(clientId))
  await routed.invoke('id')
  await moveAway()
  await routed.invoke('id')
  // The window is away by now, yet the local server can still ask it.
  expect(await servers.home.invokeClient(ids[0]!, 'client:openPath', 'a')).toEqual({ error: 'not a' })
  expect(await servers.away.invokeClient(ids[1]!, 'client:openPath', 'b')).toEqual({ error: 'never b' })
})
