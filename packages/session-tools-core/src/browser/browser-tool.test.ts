import type { ConsoleEntry, PageElement } from '@lumet/shared/protocol/browser-page'
import type { BrowserInstanceInfo } from '@lumet/shared/protocol/contracts/browser-pane'
import { mkdtempSync, readFileSync } from 'node:fs'
import { homedir } from 'node:os'
import { join } from 'node:path'
import { beforeEach, expect, test, vi } from 'vitest'
import {
  mergeSessionScopedToolCallbacks,
  unregisterSessionScopedToolCallbacks,
} from '../session-tool-callbacks'
import { createSessionToolPool } from '../session-tool-pool'
import type { BrowserPaneFns } from './browser-pane-fns'

const elements: PageElement[] = [
  { role: 'heading', name: 'Orders', depth: 0, ref: '@e1' },
  { role: 'button', name: 'Save order', depth: 1, ref: '@e2', states: ['disabled'] },
]
/**
 * Read when detectChallenge is called, so a test can switch the check on after the browser object
 * is built.
 */
let isChecked = false
const consoleEntries: ConsoleEntry[] = []
const windows: Partial<BrowserInstanceInfo>[] = []
/**
 * Calls in the order they were made, each as the method's name followed by its arguments.
 */
const done: unknown[][] = []
/**
 * Makes a method that records its call and resolves to a fixed answer. Methods not built with it,
 * such as snapshot, leave no trace in the list.
 */
const note =
  (name: string, answer?: unknown) =>
  (...args: unknown[]) => {
    done.push([name, ...args])
    return Promise.resolve(answer)
  }
const browser = {
  navigate: note('navigate', { url: 'https://shop.test/', title: 'Shop' }),
  snapshot: ((choose = (all) => all) =>
    Promise.resolve({
      url: 'https://shop.test/',
      title: 'Shop',
      elements: choose(elements, ({ role }) => (role === 'button' ? 'Order 7' : undefined)),
    })) satisfies BrowserPaneFns['snapshot'],
  screenshot: note('screenshot', { data: 'abc', mimeType: 'image/jpeg' }),
  fill: note('fill'),
  click: vi.fn(note('click')),
  select: note('select', 'Blue'),
  waitFor: note('waitFor'),
  evaluate: note('evaluate', [1]),
  // Gives a copy because the runner keeps the list from before a click and compares lengths. With
  // the array itself, an entry pushed during the click would be in both lists and no news would be
  // found.
  getConsoleLogs: () => Promise.resolve([...consoleEntries]),
  openPanel: note('openPanel', { instanceId: 'w' }),
  // A copy for the same reason: a window pushed during the click must not appear in the list taken
  // before it.
  listWindows: () => Promise.resolve([...windows]),
  releaseControl: note('releaseControl', { action: 'noop', affectedIds: [], reason: 'Because.' }),
  detectChallenge: () => Promise.resolve({ detected: isChecked, provider: 'somebody', signals: [] }),
} as unknown as BrowserPaneFns
/**
 * The id s1 has to match the one the callbacks are registered under and the owner of window w2
 * below.
 */
const pool = createSessionToolPool({ id: 's1' }, mkdtempSync(join(homedir(), 'workspace-')))
const call = (command: string | string[]) => pool.callTool('mcp__session__browser_tool', { command })

beforeEach(() => {
  // Emptied in place, since the recording methods hold on to this very array. Console entries and
  // windows are not reset, so they carry over into later tests.
  done.length = 0
  isChecked = false
  // Puts the common browser back after a test that registered a changed one or took the callbacks
  // away.
  mergeSessionScopedToolCallbacks('s1', { browserPaneFns: browser })
})

test('commands reach the browser with their arguments as written', async () => {
  // Two commands: the semicolon inside the quotes belongs to the text, the one after them
  // separates.
  await call(`fill @e5 "a; b"; select @e3 dark blue --assert-text 'All saved' --timeout 500`)
  // In a list each text is one argument, so line breaks and semicolons need no quotes.
  await call(['fill', '@e5', 'two\nlines; and more'])
  // Quotes inside an unquoted text are kept, as are the two spaces, and the semicolon within 'x;
  // y' does not split the line.
  await call(`fill @e5 SELECT "name"  FROM "t" WHERE a = 'x; y'`)
  await call(`evaluate [...document.querySelectorAll('a;b')].map((one) => one.title)`)
  expect(done).toEqual([
    ['fill', '@e5', 'a; b'],
    ['select', '@e3', 'dark blue'],
    ['waitFor', { text: 'All saved' }, 500],
    ['fill', '@e5', 'two\nlines; and more'],
    ['fill', '@e5', `SELECT "name"  FROM "t" WHERE a = 'x; y'`],
    ['evaluate', `[...document.querySelectorAll('a;b')].map((one) => one.title)`],
  ])
})

test('the agent hears of a dialog that its click has brought', async () => {
  // Already there before the click, so it must not be reported: one entry before and two after
  // leaves the second alone.
  consoleEntries.push({ level: 'dialog', text: 'alert: Welcome (accepted)' })
  vi.mocked(browser.click).mockImplementationOnce(() => {
    consoleEntries.push({ level: 'dialog', text: 'confirm: Delete it? (dismissed)' })
    return Promise.resolve(undefined)
  })
  expect((await call('click @e2')).content).toBe(
    'Clicked @e2.\n\nThe page has done this, which no user saw:\nconfirm: Delete it? (dismissed)',
  )
})

test('the agent hears of a window that its click has opened, but not of other agents’', async () => {
  vi.mocked(browser.click).mockImplementationOnce(() => {
    // Both windows appear during the click, but only w2 belongs to this session.
    windows.push({ id: 'w2', title: 'Log in', ownerSessionId: 's1' }, { id: 'w3', ownerSessionId: 's2' })
    return Promise.resolve(undefined)
  })
  const { content } = await call('click @e2')
  expect(content).toContain('w2: Log in')
  expect(content).not.toContain('w3')
  // The windows are still there, but by now they are in the list taken before the click, so
  // nothing is added.
  expect((await call('click @e2')).content).toBe('Clicked @e2.')
})

test('a page that hangs can be left', async () => {
  // Reading the console fails here, yet navigate succeeds because the runner reads it only around
  // commands that act on the page.
  const reading = vi.spyOn(browser, 'getConsoleLogs').mockRejectedValue(new Error('The page did not answer'))
  expect((await call('navigate shop.test')).content).toBe('Opened Shop — https://shop.test/')
  // The browser object is shared, so the spy has to go or later clicks would fail.
  reading.mockRestore()
})

test('the agent reads the page, and sees it', async () => {
  expect((await call('snapshot')).content).toBe(
    'Shop — https://shop.test/\n- heading "Orders" @e1\n  - button "Save order" (disabled) @e2',
  )
  // Matching ignores case and covers the role as well as the name: "SAVE" fits the name, "button"
  // the role. The text of the row is added at the end.
  expect((await call('find SAVE button')).content).toBe('- button "Save order" (disabled) @e2 in "Order 7"')
  expect((await call('screenshot')).images).toEqual([{ type: 'image', data: 'abc', mimeType: 'image/jpeg' }])
})

test('a page that is a document is read from its file', async () => {
  // The type is left empty on purpose: the .pdf ending expected below has to come from the leading
  // bytes.
  const data = Buffer.from('%PDF-1.4 bill').toString('base64')
  const snapshot = () =>
    Promise.resolve({ url: 'https://shop.test/bill', title: '', elements: [], file: { mimeType: '', data } })
  mergeSessionScopedToolCallbacks('s1', { browserPaneFns: { ...browser, snapshot } })
  const { content } = await call('find total')
  expect(readFileSync(/read its file: (.*\.pdf)/.exec(content)![1]!, 'utf8')).toBe('%PDF-1.4 bill')
})

test('once the user has stopped the agent, the rest of a batch is left', async () => {
  const stop = new AbortController()
  // Aborts while the command is running. The command itself finishes, but the next call to the
  // browser, which is the console read after it, throws, so neither fill nor click is reached.
  const evaluate = async () => stop.abort()
  mergeSessionScopedToolCallbacks('s1', { browserPaneFns: { ...browser, evaluate } })
  const command = 'evaluate 1; fill @e5 late; click @e2'
  const answer = await pool.callTool('mcp__session__browser_tool', { command }, stop.signal)
  expect(answer.isError).toBe(true)
  expect(done).toEqual([])
})

test('a batch ends where the page may change, and at the first error', async () => {
  expect((await call('click @e2; fill @e5 x')).content).toMatch(
    /^Clicked @e2\.\n\n1 command\(s\) after "click"/,
  )
  // Replaces the recording method for one call, so the failed click does not show up in the list
  // of calls.
  vi.mocked(browser.click).mockRejectedValueOnce(new Error('It is gone.'))
  expect(await call('click @e2; snapshot')).toMatchObject({
    content: expect.stringContaining('Error: It is gone.') as string,
    isError: true,
  })
  expect((await call('find save; click @e2')).content).toContain('read first')
  // One click from three lines that hold one: the first ran, the second failed unrecorded and the
  // third was refused.
  expect(done).toEqual([['click', '@e2']])
  expect((await call('screenshot; click-at 3 4')).content).toContain('read first')
})

test('a page that wants to see a person is left to the user', async () => {
  isChecked = true
  expect((await call('click @e2')).content).toContain('left to the user')
  // No click is recorded; the window is opened without the background option and then released, in
  // that order.
  expect(done).toEqual([['openPanel'], ['releaseControl']])
})

test.each([
  ['dance', 'There is no command "dance"'],
  ['"upload" @e1 /a', 'There is no command'],
  ['click', 'Write it as: click reference'],
  ['window-resize 10', 'Write it as: window-resize width height'],
  ['screenshot --all', 'The option --all is unknown'],
  ['', 'The command is empty'],
])('a wrong command line says why: %s', async (command, reason) => {
  // A wrong line comes back as an answer marked as an error, not as a rejected promise.
  const { content, isError } = await call(command)
  expect([content, isError]).toEqual([expect.stringContaining(reason), true])
})

test('without windows there is no browser', async () => {
  unregisterSessionScopedToolCallbacks('s1')
  expect(await call('open')).toEqual({
    content: 'Error: Browser window controls are not available. This tool requires the desktop app.',
    isError: true,
  })
})
