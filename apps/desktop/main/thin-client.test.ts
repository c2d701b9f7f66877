import { beforeEach, expect, test, vi } from 'vitest'
import { startDesktopApp } from './desktop-app'
import { createFakeShell } from './fixtures/fake-shell'

beforeEach(() => {
  vi.stubEnv('LUMET_SERVER_TOKEN', 'its-token')
  return () => vi.unstubAllEnvs()
})

test.each([
  ['server.example:9100', 'It must be an address such as wss://'],
  ['https://server.example', 'It must be an address such as wss://'],
  ['wss://0.0.0.0:9100', 'write its name in place of 0.0.0.0'],
  ['ws://server.example:9100', 'ssh -N -L 9100:127.0.0.1:9100 server.example'],
])('%s is no address of a server, which is said before a window opens', async (url, reason) => {
  vi.stubEnv('LUMET_SERVER_URL', url)
  const desktop = createFakeShell()
  await expect(startDesktopApp(desktop.shell, process.cwd())).rejects.toThrow(reason)
  expect(desktop.windows).toEqual([])
})

test('with a server of its own elsewhere, the app starts none and lets the user choose a workspace there', async () => {
  vi.stubEnv('LUMET_SERVER_URL', 'wss://server.example:9100')
  const desktop = createFakeShell()
  await startDesktopApp(desktop.shell, process.cwd())
  const [window] = desktop.windows
  expect(window!.options.query).toEqual({ workspaceId: '' })
  expect(await desktop.ask('window:getSetup', window!)).toMatchObject({
    server: { kind: 'only', url: 'wss://server.example:9100', token: 'its-token', workspaceId: '' },
  })
  const invoke = (channel: string, ...args: unknown[]) =>
    desktop.ask('window:invoke', window!, channel, ...args)
  desktop.ask('window:showsWorkspace', window!, 'away')
  await invoke('menu:minimize')
  await invoke('menu:copy')
  expect(window!.done).toEqual(['minimize', 'edit copy'])
  await invoke('menu:newWindow')
  const second = desktop.windows[1]!
  expect(second.options.query).toEqual({ workspaceId: 'away' })
  // All windows of this user take the look that one of them got, and nobody else's.
  await invoke('theme:broadcastPreferences', { mode: 'dark' })
  expect(second.done).toEqual(['send window:push'])
  // Also on a machine on which the app has never had a server.
  await invoke('notification:setEnabled', false)
  expect(await invoke('notification:getEnabled')).toBe(false)
  // Both windows hear of it, and one of them tells. Who looks at the workspace needs no notice.
  const news = ['notification:show', 'Chat', 'It is done', 'away', 's']
  for (const each of [window!, second]) await desktop.ask('window:invoke', each, ...news)
  second.isFocused = true
  await desktop.ask('window:invoke', window!, ...news)
  expect(desktop.notifications).toHaveLength(1)
  // Both have looked at a workspace that none of them shows, where two agents were done.
  const elsewhere = ['notification:show', 'Chat', 'It is done', 'not shown']
  for (const each of [window!, second])
    for (const id of ['s2', 's3']) await desktop.ask('window:invoke', each, ...elsewhere, id)
  expect(desktop.notifications).toHaveLength(3)
  desktop.notifications[0]!.onClick()
  await vi.waitFor(() => expect(window!.done.at(-1)).toBe('send window:push'))
  second.destroy()
  // The last window takes the app with it.
  window!.destroy()
  expect(await desktop.ended).toBe('quit')
  const next = createFakeShell()
  await startDesktopApp(next.shell, process.cwd())
  expect(next.windows[0]!.options.query).toEqual({ workspaceId: 'away' })
})
