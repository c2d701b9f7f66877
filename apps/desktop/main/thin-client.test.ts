import { expect, test, vi } from 'vitest'
import { startDesktopApp } from './desktop-app'
import { createFakeShell } from './fixtures/fake-shell'

test('with a server of its own elsewhere, the app starts none and lets the user choose a workspace there', async () => {
  vi.stubEnv('LUMET_SERVER_URL', 'wss://server.example:9100')
  vi.stubEnv('LUMET_SERVER_TOKEN', 'its-token')
  const desktop = createFakeShell()
  await startDesktopApp(desktop.shell, process.cwd())
  const [window] = desktop.windows
  expect(window!.options.query).toEqual({ workspaceId: '' })
  expect(await desktop.ask('window:getSetup', window!)).toMatchObject({
    server: { kind: 'only', url: 'wss://server.example:9100', token: 'its-token', workspaceId: '' },
  })
  // The last window takes the app with it.
  window!.destroy()
  expect(await desktop.ended).toBe('quit')
})
