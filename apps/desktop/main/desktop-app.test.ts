/*
 * Runs the desktop app on a fake shell, with its real server, and talks to it as the pages of its
 * windows would. `connectPage` makes a client for a window and notes the events it gets in
 * `heard`; `desktop.ask` puts questions to the main process directly. The tests share one running
 * app and have to run in order: a drag in one sets the place that the last one finds saved, and
 * the last one ends the app. Windows opened on the way are closed again, since later tests count
 * them.
 */
import { once } from 'node:events'
import { readFileSync } from 'node:fs'
import { createServer, type AddressInfo } from 'node:net'
import { join } from 'node:path'
import { afterAll, beforeAll, beforeEach, expect, test, vi } from 'vitest'
import { createNodeRpcClient } from '@lumet/server-core/transport/node-rpc-client'
import type { WsRpcClient } from '@lumet/server-core/transport/rpc-client'
import { addWorkspace, getWorkspaces } from '@lumet/shared/config/workspaces/workspace-registry'
import { getConfigDir } from '@lumet/shared/config/user-folder'
import type { Session } from '@lumet/shared/sessions/session-projection'
import type { LocalServer } from '../bridge/main-requests'
import type { TransferredSession } from '../transport/desktop-api'
import { startDesktopApp } from './desktop-app'
import { createFakeShell, type FakeShell, type FakeWindow } from './fixtures/fake-shell'

let desktop: FakeShell
let first: FakeWindow
let page: WsRpcClient
let server: LocalServer
const clients: WsRpcClient[] = []
/**
 * Each entry is the id of the window, then the channel, then the arguments of the event.
 */
const heard: unknown[][] = []

/** Connects as the page of the window does. */
async function connectPage(window: FakeWindow): Promise<WsRpcClient> {
  const setup = (await desktop.ask('window:getSetup', window)) as { server: LocalServer }
  // The setup of the first window is kept, so later clients use the same port, token and
  // workspace; what tells them apart is the id of their window.
  const { port, token, workspaceId } = (server ??= setup.server)
  const client = createNodeRpcClient(`ws://127.0.0.1:${port}`, {
    token,
    workspaceId,
    webContentsId: window.id,
  })
  clients.push(client)
  // A page ends with its window, and so does its client.
  window.on('closed', () => client.destroy())
  client.onAnyEvent((channel, ...args) => heard.push([window.id, channel, ...args]))
  // An answer proves that the connection stands, so events sent from here on are heard.
  await client.invoke('window:getFocusState')
  return client
}

/**
 * Closed windows stay in the list, so this is the window opened last, whether it is still alive or
 * not.
 */
const lastWindow = () => desktop.windows.at(-1)!

beforeAll(async () => {
  desktop = createFakeShell()
  // The tests depend on this start and on the first connection, which also fills `server`.
  expect(await startDesktopApp(desktop.shell, process.cwd())).toBe(true)
  first = desktop.windows[0]!
  page = await connectPage(first)
})

beforeEach(() => {
  // Emptied in place, because the listeners of the clients keep adding to this same array.
  heard.length = 0
})

afterAll(async () => {
  for (const client of clients) client.destroy()
  desktop.shell.quit()
  await desktop.ended
})

test('the first start makes a workspace and shows it in one window', () => {
  const [workspace] = getWorkspaces()
  expect(desktop.windows).toHaveLength(1)
  expect(first.options).toMatchObject({ query: { workspaceId: workspace!.id }, width: 1400, height: 900 })
  expect(server.workspaceId).toBe(workspace!.id)
})

test('a window is asked before the close key closes it, and goes when its page does not answer', async () => {
  // Opens a second window, so that closing it leaves the first one for the tests that follow.
  await page.invoke('window:openSessionInNewWindow', server.workspaceId, 's1')
  const window = lastWindow()
  expect(window.options).toMatchObject({ query: { focused: 'true' }, width: 900, height: 700 })
  const other = await connectPage(window)
  // The link was given before the page of the new window had connected, and it has to arrive all
  // the same.
  await vi.waitFor(() =>
    expect(heard).toContainEqual([window.id, 'deeplink:navigate', { view: 'allSessions/session/s1' }]),
  )

  window.emit('closeKey')
  const question = [window.id, 'window:closeRequested', { source: 'keyboard-shortcut' }]
  await vi.waitFor(() => expect(heard).toContainEqual(question))
  await other.invoke('window:cancelClose')
  // Only these two are replaced, so that the rest of the event loop goes on as usual. It has to be
  // done before the next close key, whose time limit then runs on the fake clock.
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] })
  vi.advanceTimersByTime(5000)
  expect(window.alive).toBe(true)
  window.emit('closeKey')
  // The page gives no answer this time. The window still lives after 2900 ms and is closed after
  // 3100 ms, so the limit lies in between.
  vi.advanceTimersByTime(2900)
  expect(window.alive).toBe(true)
  vi.advanceTimersByTime(200)
  vi.useRealTimers()
  expect(window.alive).toBe(false)
})

test("a page acts on its own window, and a stranger's on none", async () => {
  // Without a `webContentsId` the client belongs to no window: the menu calls are answered but do
  // nothing, and opening a workspace is refused.
  const stranger = createNodeRpcClient(`ws://127.0.0.1:${server.port}`, { token: server.token })
  for (const channel of ['menu:minimize', 'menu:quit', 'window:confirmClose']) await stranger.invoke(channel)
  await expect(stranger.invoke('window:openWorkspace', server.workspaceId)).rejects.toThrow('on the machine')
  expect(desktop.windows.filter(({ alive }) => alive)).toEqual([first])
  stranger.destroy()
  for (const channel of ['menu:cut', 'menu:zoomIn', 'menu:maximize', 'menu:maximize'])
    await page.invoke(channel)
  // The second `menu:maximize` undoes the first, hence `restore`.
  expect(first.done).toEqual(['edit cut', 'zoom 1', 'maximize', 'restore'])

  await page.invoke('window:beginDrag', 100, 100)
  // The pointer has moved by 30.4 and -10.5 since the drag began; the place of the window is
  // expected in whole numbers.
  await page.invoke('window:moveDrag', 130.4, 89.5)
  expect(first.place).toMatchObject({ x: 530, y: 290 })
  await page.invoke('window:endDrag')
  // After the end of the drag a move has no effect. The window stays at x 530, which the last test
  // finds in the saved state.
  await page.invoke('window:moveDrag', 0, 0)
  expect(first.place.x).toBe(530)
})

test('a click on a notification opens the session in its window, even in one that has to be opened', async () => {
  // This workspace has no window yet, so the click has to open one.
  const { id } = addWorkspace({ name: 'Sales', rootPath: join(getConfigDir(), 'sales') })
  await page.invoke('notification:show', 'Done', 'The answer is there', id, 's7')
  expect(desktop.notifications.at(-1)).toMatchObject({ title: 'Done', body: 'The answer is there' })
  desktop.notifications.at(-1)!.onClick()
  await vi.waitFor(() => expect(lastWindow().options.query).toEqual({ workspaceId: id }))
  const window = lastWindow()
  // The page connects after the click, so the navigation has to be kept until then, and must
  // arrive once and not twice.
  await connectPage(window)
  const navigation = [window.id, 'notification:navigate', { workspaceId: id, sessionId: 's7' }]
  await vi.waitFor(() => expect(heard).toContainEqual(navigation))
  expect(heard.filter(([, channel]) => channel === 'notification:navigate')).toHaveLength(1)
  window.destroy()
})

test('sessions go to a workspace of another server, and skills come from one to this machine', async () => {
  const folder = (name: string) => join(getConfigDir(), name)
  const away = addWorkspace({ name: 'Away', rootPath: folder('away') })
  // The server plays both parts: `Seen` reaches it by its address as if it were another one, and
  // stands for the workspace `Away` there.
  const url = `ws://127.0.0.1:${server.port}`
  const remoteServer = { url, token: server.token, remoteWorkspaceId: away.id }
  const seen = addWorkspace({ name: 'Seen', rootPath: folder('seen'), remoteServer })
  const { id } = (await page.invoke('sessions:create', server.workspaceId, { name: 'Mine' })) as Session
  const sent = await desktop.ask('session:transferToRemoteWorkspace', first, id, seen.id)
  const { sessionId } = sent as TransferredSession
  // Asked of `Away` and not of `Seen`, as this is where the session has to be in the end.
  expect(await page.invoke('sessions:getForWorkspace', away.id, { refreshExternal: false })).toMatchObject([
    { id: sessionId, name: 'Mine' },
  ])

  // A buffer, so that `length` counts bytes, as `size` in the bundle should.
  const skill = Buffer.from('---\nname: Report\ndescription: Reports\n---\nReport.')
  const files = [{ relativePath: 'SKILL.md', contentBase64: skill.toString('base64'), size: skill.length }]
  const bundle = { version: 1, exportedAt: 1, resources: { skills: [{ slug: 'report', files }] } }
  const result = await desktop.ask('resources:importHere', first, server.workspaceId, bundle)
  expect(result).toMatchObject({ skills: { imported: ['report'], failed: [] } })
})

test('links lead into the app or out of it, and never to a script or a file', async () => {
  // Stands for a second start of the app with a link among its arguments; the link goes to the
  // window that is already open.
  desktop.startAgain('node', 'app', 'rozavuvorar://settings/shortcuts')
  const navigation = [first.id, 'deeplink:navigate', { view: 'settings/shortcuts' }]
  await vi.waitFor(() => expect(heard).toContainEqual(navigation))
  // Of the three addresses, the web page alone is handed on to the system.
  for (const url of ['file:///etc/passwd', 'javascript:alert(1)', 'https://example.com/']) desktop.follow(url)
  expect(desktop.opened).toEqual(['https://example.com/'])
  await expect(desktop.ask('shell:openExternal', first, 'file:///etc/passwd')).rejects.toThrow('Refused')

  const before = desktop.windows.length
  // An unknown workspace is refused both with and without a window mode. The count of windows
  // further down also shows that neither link opened one.
  for (const mode of ['', '?window=focused']) {
    const link = `rozavuvorar://workspace/unknown/allSessions${mode}`
    await expect(desktop.ask('shell:openExternal', first, link)).rejects.toThrow('Invalid deep link URL')
  }
  // The link names no workspace, so the new window takes that of the active one, and `full` gives
  // it the normal width and not the 900 of a focused window.
  await desktop.ask('shell:openExternal', first, 'rozavuvorar://allSessions?window=full')
  await vi.waitFor(() => expect(desktop.windows).toHaveLength(before + 1))
  expect(lastWindow().options).toMatchObject({ query: first.options.query, width: 1400 })
  lastWindow().destroy()
})

test('the server settings are checked, and get a token that lasts', async () => {
  const store = (config: object) => page.invoke('settings:setServerConfig', config)
  // Each of the next calls breaks one rule and is expected to fail with its own message: port,
  // token, missing file, and a file that holds no certificate.
  await expect(store({ enabled: true, port: 80 })).rejects.toThrow(
    'Port must be between 1024 and 65535, got 80',
  )
  await expect(store({ enabled: true, port: 9100, token: 'short' })).rejects.toThrow('Weak server token')
  await expect(store({ enabled: true, port: 9100, tlsCertPath: '/none' })).rejects.toThrow('/none')
  // This file exists, so it passes the search for the file and fails when it is used as a
  // certificate.
  const noCertificate = join(getConfigDir(), 'config.json')
  const tls = { tlsCertPath: noCertificate, tlsKeyPath: noCertificate }
  await expect(store({ enabled: true, port: 9100, ...tls })).rejects.toThrow("can't be used")
  // None of the refused settings was stored, so no restart is needed.
  expect(await page.invoke('settings:getServerStatus')).toMatchObject({
    host: '127.0.0.1',
    needsRestart: false,
  })
  // Port 0 lets the system choose a free port, which is then taken for as long as this server
  // listens.
  const other = createServer().listen(0)
  await once(other, 'listening')
  const { port } = other.address() as AddressInfo
  await expect(store({ enabled: true, port })).rejects.toThrow(`Another program uses port ${port}`)
  other.close()
  // The port is free again only after this event; the same settings would be refused before it.
  await once(other, 'close')
  await store({ enabled: true, port })
  // The settings were stored without a token, so the server side has made one.
  expect(await page.invoke('settings:getServerConfig')).toMatchObject({ token: expect.any(String) as string })
  expect(await page.invoke('settings:getServerStatus')).toMatchObject({ needsRestart: true })
})

test('the end saves which windows were open, closes them and stops the server', async () => {
  // Makes this the window focused last, whose workspace the saved state has to name.
  first.focus()
  // Not awaited, as the app ends during the call; the rejection is caught so that it does not
  // count as an unhandled error.
  page.invoke('menu:quit').catch(() => {
    // Its window goes before the answer comes.
  })
  expect(await desktop.ended).toBe('quit')
  expect(first.alive).toBe(false)
  const state: unknown = JSON.parse(readFileSync(join(getConfigDir(), 'window-state.json'), 'utf8'))
  // The list must hold exactly one window, so those of earlier tests have to be gone.
  expect(state).toMatchObject({
    windows: [{ type: 'main', workspaceId: server.workspaceId, bounds: { x: 530 } }],
    lastFocusedWorkspaceId: server.workspaceId,
  })
  // Without reconnecting, the call fails when the server is gone, instead of waiting for it to
  // come back.
  const late = createNodeRpcClient(`ws://127.0.0.1:${server.port}`, {
    token: server.token,
    autoReconnect: false,
  })
  clients.push(late)
  await expect(late.invoke('window:getFocusState')).rejects.toThrow()
})
