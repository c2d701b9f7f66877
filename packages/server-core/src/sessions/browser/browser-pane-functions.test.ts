import { beforeEach, describe, expect, test, vi } from 'vitest'
import { createBrowserPaneFns } from './browser-pane-functions'
import type { BrowserInstanceInfo } from '@lumet/shared/protocol/contracts/browser-pane'
import type { BrowserPaneManager } from './browser-pane-manager'

let windows: BrowserInstanceInfo[]
const panes = {
  listInstances: () => windows,
  getInstance: vi.fn(),
  createForSession: vi.fn(() => 'own'),
  navigate: vi.fn(async (_id: string, url: string) => ({ url, title: 'Page' })),
  bindSession: vi.fn(),
  focus: vi.fn(),
  destroyInstance: vi.fn(),
  hide: vi.fn(),
  clearDadudControl: vi.fn(),
} satisfies Partial<BrowserPaneManager>
const session = { id: 'one' }
const fns = createBrowserPaneFns(panes as unknown as BrowserPaneManager, session, { info: vi.fn() })

function addWindow(id: string, fields: Partial<BrowserInstanceInfo>): void {
  const window = { id, title: id, url: 'about:blank', isVisible: true, ownerType: 'session', ...fields }
  windows.push(window as BrowserInstanceInfo)
}

beforeEach(() => {
  vi.clearAllMocks()
  windows = []
})

test('page operations work in the session’s own window, whatever its id is now', async () => {
  expect(await fns.navigate('https://a.test')).toEqual({ url: 'https://a.test', title: 'Page' })
  expect(panes.navigate).toHaveBeenCalledWith('own', 'https://a.test')
  session.id = 'renamed'
  await fns.navigate('https://b.test')
  expect(panes.createForSession).toHaveBeenLastCalledWith('renamed', { show: false })
  session.id = 'one'
})

describe('a window command', () => {
  test('takes the locked window before an owned one', async () => {
    addWindow('owned', { ownerSessionId: 'one' })
    addWindow('bound', { boundSessionId: 'one' })
    expect(await fns.closeWindow()).toMatchObject({ action: 'closed', affectedIds: ['bound'] })
    expect(panes.destroyInstance).toHaveBeenCalledExactlyOnceWith('bound')
  })

  test.each([
    [{ boundSessionId: 'two' }, 'Browser window "w" is locked to session two.'],
    [{ ownerSessionId: 'two' }, 'Browser window "w" is currently owned by session two.'],
  ])('leaves other sessions’ windows alone: %j', async (fields, reason) => {
    addWindow('w', fields)
    expect(await fns.hideWindow('w')).toMatchObject({ action: 'noop', affectedIds: [], reason })
    expect(panes.hide).not.toHaveBeenCalled()
  })

  test('without a window says what to do', async () => {
    expect((await fns.releaseControl()).reason).toBe('No browser windows are available. Use "open" first.')
    addWindow('w', { ownerSessionId: 'two' })
    expect((await fns.releaseControl()).reason).toBe(
      'No release target is currently associated with this session. Use "windows", then "release <id>".',
    )
  })
})

test('release-all names the windows that it released, and no others', async () => {
  addWindow('mine', { boundSessionId: 'one', dadudControlActive: true })
  addWindow('theirs', { boundSessionId: 'two', dadudControlActive: true })
  panes.clearDadudControl.mockImplementationOnce(() => {
    windows = windows.map((window) => ({ ...window, dadudControlActive: window.id !== 'mine' }))
  })
  expect(await fns.releaseControl('all')).toMatchObject({ action: 'released', affectedIds: ['mine'] })
  expect(await fns.releaseControl('all')).toMatchObject({ action: 'noop', affectedIds: [] })
})

test('a window of another session can be focused until it is locked', async () => {
  await expect(fns.focusWindow()).rejects.toThrow('No browser windows available to focus')
  addWindow('w', { ownerSessionId: 'two' })
  expect(await fns.focusWindow('w')).toEqual({ instanceId: 'w', title: 'w', url: 'about:blank' })
  expect(panes.bindSession).toHaveBeenCalledWith('w', 'one')
  windows[0]!.boundSessionId = 'two'
  await expect(fns.focusWindow('w')).rejects.toThrow('is locked to session two')
})
