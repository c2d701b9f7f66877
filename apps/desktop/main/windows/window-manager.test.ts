/*
 * Runs the window manager on a fake shell, so that windows open, take the focus and close without
 * a desktop. Each test has a manager of its own, changes some windows and then checks what the
 * manager concludes.
 */
import { expect, test } from 'vitest'
import { createFakeShell } from '../fixtures/fake-shell'
import { WindowManager } from './window-manager'

test('a workspace is left with the last window that shows it', async () => {
  const { shell, windows } = createFakeShell()
  const manager = new WindowManager(shell)
  const left: string[] = []
  manager.onWorkspaceClosed = (id) => left.push(id)
  for (const workspaceId of ['a', 'a', 'b']) await manager.createWindow({ workspaceId })
  // The third window goes from `b` to `a` without closing, which reports nothing about `b`. All
  // three then show `a`, so only the last destroy reports it.
  manager.updateWindowWorkspace(windows[2]!.id, 'a')
  for (const window of windows) window.destroy()
  expect(left).toEqual(['a'])
})

test('the next start goes on in the workspace whose window was closed last', async () => {
  const manager = new WindowManager(createFakeShell().shell)
  const window = await manager.createWindow({ workspaceId: 'a' })
  manager.updateWindowWorkspace(window.id, 'b')
  window.destroy()
  expect(manager.getLastFocusedWorkspaceId()).toBe('b')
})

test('of two windows of a workspace, the one with the focus is meant', async () => {
  const manager = new WindowManager(createFakeShell().shell)
  await manager.createWindow({ workspaceId: 'a' })
  const second = await manager.createWindow({ workspaceId: 'a' })
  // Without the focus, the window created first would be given.
  second.focus()
  expect(await manager.focusOrCreateWindow('a')).toBe(second)
})

test('a client of another machine has no window here, whatever id its own has', async () => {
  const { shell } = createFakeShell()
  const manager = new WindowManager(shell)
  const { id } = await manager.createWindow({ workspaceId: 'a' })
  manager.clients.connected(id, 'here')
  // No window was opened under this second id, so its lookup fails. The last pair names a real
  // window, but that one belongs to the client `here`.
  manager.clients.connected(id + 1, 'elsewhere')
  const isOwn = (clientId: string, webContentsId: number) =>
    manager.isOwnWindow({ clientId, webContentsId, workspaceId: 'a' })
  expect([isOwn('here', id), isOwn('elsewhere', id + 1), isOwn('elsewhere', id)]).toEqual([
    true,
    false,
    false,
  ])
})
