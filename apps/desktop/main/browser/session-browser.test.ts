/*
 * Checks which browser page a chat session gets, what is shown while its agent has control, and
 * how the user's own clicks and text fit in with that. Each test starts with a new fake desktop
 * and a browser on it, and works through `sessions`, the side that agents use, or through
 * `browser.instances` behind it. The pages share one fake pane, so calls recorded on it carry over
 * from one test to the next. Tests of user input catch the handlers that `answerPanePages`
 * registers and call `pane:input` directly.
 */
import { beforeEach, expect, test, vi } from 'vitest'
import type { BrowserPaneManager } from '@lumet/server-core/sessions/browser/browser-pane-manager'
import type { Pane, PaneInput, Shell, Win, WindowHandler } from '../../shell/shell-types'
import { createFakeShell, type FakeShell } from '../fixtures/fake-shell'
import { WindowManager } from '../windows/window-manager'
import { answerPanePages } from './answer-pane-pages'
import { createBuiltInBrowser, type BuiltInBrowser } from './built-in-browser'

/**
 * Holds the listener that was registered last, since the instances share one pane: a `Page.close`
 * reaches that listener and no earlier one.
 */
let onClosed = () => {}

/** A page that never answers, but closes. */
const pane = {
  pictureUrl: '',
  frameIds: [],
  // The promise never settles, so whatever waits for an answer of the page stays waiting.
  // `Page.close` has its effect before the promise is even returned.
  protocol: (method: string) => {
    if (method === 'Page.close') onClosed()
    return new Promise(() => {})
  },
  onProtocolEvent: () => () => {},
  onClosed: (listener: () => void) => {
    onClosed = listener
  },
  resize: () => {},
  input: async () => {},
  close: () => {},
} as unknown as Pane

let desktop: FakeShell
let browser: BuiltInBrowser
let sessions: BrowserPaneManager

beforeEach(() => {
  desktop = createFakeShell()
  Object.assign(desktop.shell, { openPane: () => Promise.resolve(pane) })
  const windows = new WindowManager(desktop.shell)
  browser = createBuiltInBrowser(desktop.shell, windows, () => {})
  sessions = browser.forSessions
})

test('a session keeps its page, then takes its own, then a free one, and never another’s', () => {
  const first = sessions.createForSession('a')
  expect(sessions.createForSession('a')).toBe(first)
  sessions.unbindAllForSession('a')
  expect(sessions.listInstances()).toMatchObject([
    { boundSessionId: null, ownerSessionId: 'a', ownerType: 'manual' },
  ])
  // The page of `a` is unbound by now but still owned by `a`, so `b` has to get a new one.
  const second = sessions.createForSession('b')
  expect(second).not.toBe(first)
  expect(sessions.createForSession('a')).toBe(first)
  // Without an owner, a window or an address this page counts as unused, and `c` takes it instead
  // of opening another.
  const free = browser.instances.create().info.id
  expect(sessions.createForSession('c')).toBe(free)
  sessions.renameSession('c', 'c2')
  expect(sessions.createForSession('c2')).toBe(free)
  sessions.destroyForSession('b')
  expect(sessions.listInstances().map(({ id }) => id)).toEqual([first, free])
})

test('a page that the user has opened is left to them, also while another chat hides it', () => {
  const docked = browser.instances.create({ id: 'built-in-browser', presentation: 'docked' })
  browser.instances.change(docked, { isVisible: true })
  expect(sessions.createForSession('a')).not.toBe('built-in-browser')
  // Being hidden does not make a page free while it has an address. Once the address is empty
  // again, `c` gets it.
  browser.instances.change(docked, { url: 'https://shop.example/order' })
  browser.instances.hide(docked)
  expect(sessions.createForSession('b')).not.toBe('built-in-browser')
  browser.instances.change(docked, { url: '' })
  expect(sessions.createForSession('c')).toBe('built-in-browser')
})

test('a session works in the page that it was given last', () => {
  const first = sessions.createForSession('a')
  const second = browser.instances.create().info.id
  sessions.setDadudControl('a', { displayName: 'Browser' })
  // Control moves along with the binding: the first page is let go and loses its label, and the
  // second takes it over from what is noted for the session.
  sessions.bindSession(second, 'a')
  expect(sessions.createForSession('a')).toBe(second)
  expect(sessions.listInstances()).toMatchObject([
    { id: first, boundSessionId: null, ownerSessionId: 'a', dadudControlActive: false },
    { id: second, boundSessionId: 'a', dadudControlActive: true },
  ])
  sessions.unbindAllForSession('a')
  expect(sessions.createForSession('a')).toBe(second)
  sessions.bindSession(first, 'a')
  expect(sessions.createForSession('a')).toBe(first)
  // The two pages so far are both owned by `a`, so `b` gets a third. That one stays owned by `b`
  // when it is bound to `a`, and `a` still returns to it, because the page used last counts before
  // the owned ones.
  const ofAnother = sessions.createForSession('b')
  sessions.unbindAllForSession('b')
  sessions.bindSession(ofAnother, 'a')
  sessions.unbindAllForSession('a')
  expect(sessions.createForSession('a')).toBe(ofAnother)
})

test('an agent whose call is refused opens no page; else the page that it opens shows what it does', () => {
  sessions.setDadudControl('a', { displayName: 'Browser' })
  // Without a page, control is merely noted for the session. The label reaches the page when
  // `createForSession` binds it.
  expect(sessions.listInstances()).toEqual([])
  sessions.createForSession('a')
  expect(sessions.listInstances()).toMatchObject([{ dadudControlLabel: 'Browser' }])
})

test('control is shown in the session’s pages alone, and released by it alone', () => {
  const [mine, other] = [sessions.createForSession('a'), sessions.createForSession('b')]
  sessions.setDadudControl('a', { displayName: 'Browser', intent: 'Look up prices' })
  expect(sessions.listInstances().map(({ dadudControlLabel }) => dadudControlLabel)).toEqual([
    'Browser: Look up prices',
    undefined,
  ])
  // Three outcomes in turn: the page is locked to another session, the session's own page has no
  // control to release, and the session that has control releases it.
  expect(sessions.clearDadudControlForInstance(mine, 'b').reason).toContain('is locked to session a.')
  expect(sessions.clearDadudControlForInstance(other, 'b').reason).toContain('No active agent overlay')
  expect(sessions.clearDadudControlForInstance(mine, 'a')).toEqual({ released: true })
})

test('a page that is shown has a window, which takes it along when the user closes it', async () => {
  const id = sessions.focusBoundForSession('a')
  await Promise.resolve()
  expect(desktop.windows).toMatchObject([{ options: { page: 'browser.html', query: { instanceId: id } } }])
  // Hiding closes the window but keeps the page, so `focus` can give the same page a second
  // window.
  sessions.hide(id)
  await expect.poll(() => desktop.windows[0]!.alive).toBe(false)
  expect(sessions.getInstance(id)?.isVisible).toBe(false)
  sessions.focus(id)
  await expect.poll(() => desktop.windows.length).toBe(2)
  await new Promise((resolve) => setTimeout(resolve))
  desktop.windows[1]!.destroy()
  await expect.poll(() => sessions.getInstance(id), { timeout: 3000 }).toBeUndefined()
  // The lookup of the id happens inside an async function, so a page that is gone gives a rejected
  // promise and not a direct throw.
  await expect(sessions.typeText(id, 'x')).rejects.toThrow(`Browser instance not found: ${id}`)
})

test('who types elsewhere while an agent shows a page does not type into it', async () => {
  const input = vi.spyOn(pane, 'input')
  const handlers = new Map<string, WindowHandler>()
  const shell = { handle: (name: string, answer: WindowHandler) => handlers.set(name, answer) }
  answerPanePages(shell as unknown as Shell, browser)
  const id = sessions.focusBoundForSession('a')
  const send = (event: PaneInput) => handlers.get('pane:input')!({} as Win, id, event)
  // Showing the page has begun a short time in which typed text is held back. A press in the page
  // shows that the user means it, and the text after it goes through.
  await send({ insert: 'stray' })
  expect(input).not.toHaveBeenCalled()
  const { refs } = browser.instances.get(id)
  expect(refs.isOutdated).toBe(false)
  await send({ type: 'mousePressed', x: 1, y: 1, button: 'left' })
  // An agent that comes back has to look at what the user has done there.
  expect(refs.isOutdated).toBe(true)
  await send({ insert: 'meant' })
  expect(input).toHaveBeenLastCalledWith({ insert: 'meant' })
})

test('what the user holds when an agent comes is let go by them, and the agent waits for that', async () => {
  // The pane outlives each test, so calls that an earlier test left on this spy have to be cleared
  // before they are counted.
  const input = vi.spyOn(pane, 'input').mockClear()
  const handlers = new Map<string, WindowHandler>()
  const shell = { handle: (name: string, answer: WindowHandler) => handlers.set(name, answer) }
  answerPanePages(shell as unknown as Shell, browser)
  const id = sessions.createForSession('a')
  const send = (type: 'mousePressed' | 'mouseMoved' | 'mouseReleased', x: number) =>
    handlers.get('pane:input')!({} as Win, id, { type, x, y: 1, button: 'left' })
  await send('mousePressed', 1)
  sessions.setDadudControl('a', { displayName: 'Browser' })
  // Not awaited yet, since the agent has to wait while the button is held. The 50 ms after the
  // move give it time to cut in, should it fail to wait.
  const typed = sessions.typeText(id, 'x').catch(() => {})
  await send('mouseMoved', 2)
  await new Promise((resolve) => setTimeout(resolve, 50))
  await send('mouseReleased', 2)
  await typed
  // A new press continues nothing that was held before the agent came, so it is dropped, unlike
  // the move and the release.
  await send('mousePressed', 3)
  // Events without `x` are the agent's typing. One among the first three would show that the agent
  // did not wait for the release.
  const seen = input.mock.calls.map(([event]) => ('x' in event ? `${event.type} ${event.x}` : 'agent'))
  expect(seen.slice(0, 3)).toEqual(['mousePressed 1', 'mouseMoved 2', 'mouseReleased 2'])
  expect(seen).not.toContain('mousePressed 3')
})
