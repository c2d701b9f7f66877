/*
 * Runs the functions made by createBrowserPaneFns against a stubbed pane manager, so no real
 * browser takes part. A test fills `windows`, which the stub lists afresh at every call, and then
 * checks both the results and what reached the stubs. The module that remembers seen pages is the
 * real one and is keyed by the session object, so steps within a test build on one another.
 * Binding is only recorded here: bindSession marks no window as bound, and a test that needs one
 * sets boundSessionId itself.
 */
import { beforeEach, describe, expect, test, vi } from 'vitest'
import { createBrowserPaneFns } from './browser-pane-functions'
import type { BrowserInstanceInfo } from '@lumet/shared/protocol/contracts/browser-pane'
import type { BrowserPaneManager } from './browser-pane-manager'

let windows: BrowserInstanceInfo[]
/**
 * `satisfies` checks the stubs against the manager's signatures but keeps their mock types, which
 * the tests need for calls such as mockReturnValue.
 */
const panes = {
  listInstances: () => windows,
  getInstance: vi.fn(),
  createForSession: vi.fn<() => string>(),
  navigate: vi.fn(async (_id: string, url: string) => ({ url, title: 'Page' })),
  typeText: vi.fn(),
  bindSession: vi.fn(),
  focus: vi.fn(),
  takeUserText: vi.fn(() => false),
  destroyInstance: vi.fn(),
  hide: vi.fn(),
  clearDadudControl: vi.fn(),
} satisfies Partial<BrowserPaneManager>
/**
 * Made anew for each test, because what an agent has seen is remembered by object. A shared one
 * would carry the last page of one test into the next.
 */
let session: { id: string }
let fns: ReturnType<typeof createBrowserPaneFns>

/**
 * Without further fields the window is neither bound nor owned, so no session is refused it.
 */
function addWindow(id: string, fields: Partial<BrowserInstanceInfo>): void {
  const window = { id, title: id, url: 'about:blank', isVisible: true, ownerType: 'session', ...fields }
  windows.push(window as BrowserInstanceInfo)
}

beforeEach(() => {
  // This empties the recorded calls but leaves return values in place, so those that a test may
  // replace are set again below.
  vi.clearAllMocks()
  panes.createForSession.mockReturnValue('own')
  panes.getInstance.mockReturnValue(undefined)
  windows = []
  session = { id: 'one' }
  fns = createBrowserPaneFns(panes as unknown as BrowserPaneManager, session, { info: vi.fn() })
})

test('page operations work in the session’s own window, whatever its id is now', async () => {
  expect(await fns.navigate('https://a.test')).toEqual({ url: 'https://a.test', title: 'Page' })
  expect(panes.navigate).toHaveBeenCalledWith('own', 'https://a.test')
  session.id = 'renamed'
  await fns.navigate('https://b.test')
  expect(panes.createForSession).toHaveBeenLastCalledWith('renamed', { show: false })
})

// The seen popup vanishes and the manager offers "shop" instead. Typing and an unnamed close are
// both refused, until navigating makes "shop" the seen page.
test('what was meant for a page that is gone happens in no other', async () => {
  for (const id of ['shop', 'popup']) addWindow(id, { ownerSessionId: 'one' })
  await fns.focusWindow('popup')
  panes.createForSession.mockReturnValue('shop')
  windows.pop()
  await expect(fns.type('secret')).rejects.toThrow('Nothing was done')
  expect(await fns.closeWindow()).toMatchObject({ action: 'noop' })
  expect([panes.typeText, panes.destroyInstance].map(({ mock }) => mock.calls)).toEqual([[], []])
  await fns.navigate('https://a.test')
  await fns.type('public')
  expect(panes.typeText).toHaveBeenCalledExactlyOnceWith('shop', 'public')
  // Between the agent's turns, the user goes on in the same window.
  panes.getInstance.mockReturnValue({ currentUrl: 'https://bank.test' })
  // The window is still "shop", but its address was undefined after the last operation and is now
  // another. As no window is bound, this counts as between turns.
  await expect(fns.type('secret')).rejects.toThrow('Nothing was done')
})

// "shop" comes first in the list and would be taken if the memory of "popup" didn't count.
test('a window command without a name is for the window that the agent saw last', async () => {
  for (const id of ['shop', 'popup']) addWindow(id, { ownerSessionId: 'one' })
  await fns.focusWindow('popup')
  expect(await fns.closeWindow()).toMatchObject({ affectedIds: ['popup'] })
})

describe('a window command', () => {
  test('takes the locked window before an owned one', async () => {
    addWindow('owned', { ownerSessionId: 'one' })
    addWindow('bound', { boundSessionId: 'one' })
    expect(await fns.closeWindow()).toMatchObject({ action: 'closed', affectedIds: ['bound'] })
    expect(panes.destroyInstance).toHaveBeenCalledExactlyOnceWith('bound')
  })

  // The stub says true once and then false, so the same command repeated gets through.
  test('closes what its user has typed in only once the agent knows of it', async () => {
    addWindow('own', { ownerSessionId: 'one' })
    panes.takeUserText.mockReturnValueOnce(true)
    expect(await fns.closeWindow()).toMatchObject({
      action: 'noop',
      reason: expect.stringContaining('typed'),
    })
    expect(panes.destroyInstance).not.toHaveBeenCalled()
    expect(await fns.closeWindow()).toMatchObject({ action: 'closed' })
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
  // Only "mine" loses its overlay. The lists go from mine and theirs to theirs, which leaves
  // "mine" as released. The second call finds this stub used up, so nothing changes.
  panes.clearDadudControl.mockImplementationOnce(() => {
    windows = windows.map((window) => ({ ...window, dadudControlActive: window.id !== 'mine' }))
  })
  expect(await fns.releaseControl('all')).toMatchObject({ action: 'released', affectedIds: ['mine'] })
  expect(await fns.releaseControl('all')).toMatchObject({ action: 'noop', affectedIds: [] })
})

// Focusing looks at the lock alone. Another session's ownership is no hindrance, unlike for
// release, close and hide.
test('a window of another session can be focused until it is locked', async () => {
  await expect(fns.focusWindow()).rejects.toThrow('No browser windows available to focus')
  addWindow('w', { ownerSessionId: 'two' })
  expect(await fns.focusWindow('w')).toEqual({ instanceId: 'w', title: 'w', url: 'about:blank' })
  expect(panes.bindSession).toHaveBeenCalledWith('w', 'one')
  windows[0]!.boundSessionId = 'two'
  await expect(fns.focusWindow('w')).rejects.toThrow('is locked to session two')
})
