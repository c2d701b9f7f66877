/*
 * Checks what happens when a page asks its user something: before it is left, for files, for a
 * login, or without end. Apart from the test of the limit, which needs no browser, the tests open
 * a real browser pane through `openPage`, with mocked dialogs and windows where they need them,
 * and then work the page directly or through the agent's operations. They end by closing the pane
 * set.
 */
import { EventEmitter } from 'node:events'
import { writeFileSync } from 'node:fs'
import { createServer } from 'node:http'
import type { AddressInfo } from 'node:net'
import { homedir } from 'node:os'
import { join } from 'node:path'
import { setTimeout as sleep } from 'node:timers/promises'
import { expect, test, vi } from 'vitest'
import { findBrowser } from '../../shell/find-browser'
import { PaneSet } from '../../shell/pane-set'
import type { Win } from '../../shell/shell-types'
import { BrowserInstances } from './browser-instances'
import { createDialogLimit } from './page-dialogs'
import { evaluate } from './page/evaluate'
import { goTo } from './page/navigation'
import { createPageOperations, type PageHost } from './page/page-operations'

test('a page that asks without end is shown a few times, and again once its user does something in it', () => {
  const mayAsk = createDialogLimit()
  // The numbers are the user's acts so far. With 1 the count goes 1, 2, 3 and then 4 and 5, which
  // are over the limit of three; the change to 2 starts it at 1 again.
  expect([1, 1, 1, 1, 1, 2, 2].map(mayAsk)).toEqual([true, true, true, false, false, true, true])
})

/**
 * `dialogs` and `windows` hold just what a test expects to be used, since the cast below lets an
 * incomplete host pass. The caller has to close `panes`.
 */
async function openPage(dialogs: object, windows: object = {}) {
  const command = { program: findBrowser(undefined), profile: join(homedir(), 'panes'), flags: [] }
  const panes = new PaneSet(() => command, 'http://127.0.0.1:1', join(homedir(), 'Downloads'))
  const shell = { openPane: panes.open.bind(panes), ...dialogs }
  const host = { shell, windows, allowFile: () => Promise.resolve(false), onLink: () => {} }
  const instances = new BrowserInstances(host as never)
  const instance = instances.create()
  return { panes, instances, instance, pane: await instance.pane }
}

test('a page that its user closes may ask them first, also while it is hidden or its window is gone', async () => {
  // 0 is the first button, which cancels, so the page stays; the 1 set further down lets it go.
  const messageBox = vi.fn(async () => ({ response: 0 }))
  const window = { alive: true } as Win
  const ownWindows: EventEmitter[] = []
  const openBrowserWindow = async () => ownWindows[ownWindows.push(new EventEmitter()) - 1]
  const windows = { openBrowserWindow, getLastActiveWindow: () => window }
  const { panes, instances, instance, pane } = await openPage({ messageBox }, windows)
  await goTo(pane, `data:text/html,<input><script>onbeforeunload = (e) => e.preventDefault()</script>`)
  await evaluate(pane, `document.querySelector('input').focus()`)
  // A browser asks before leaving only when the user has done something in the page, so a real key
  // press is needed.
  await pane.input({ type: 'keyDown', key: 'a', code: 'KeyA', text: 'a', windowsVirtualKeyCode: 65 })
  await instances.close(instance, window)
  await vi.waitFor(() => expect(messageBox).toHaveBeenCalledOnce())
  expect(await evaluate(pane, `document.querySelector('input').value`)).toBe('a')
  instances.show(instance)
  await instance.ownWindow
  // The window is gone but the answer is still to stay, so a second window has to open for the
  // page.
  ownWindows[0]!.emit('closed')
  await vi.waitFor(() => expect(ownWindows).toHaveLength(2))
  messageBox.mockResolvedValue({ response: 1 })
  ownWindows[1]!.emit('closed')
  await vi.waitFor(() => expect(instances.all()).toEqual([]))
  await panes.close()
})

test('an agent leaves what the user has typed only once it was told', async () => {
  const { panes, instances, instance, pane } = await openPage({})
  const page = createPageOperations(
    { pane: Promise.resolve(pane), toAddress: async (url: string) => url } as PageHost,
    instance.refs,
    instance.journal,
  )
  await page.navigate(
    `data:text/html,<input autofocus><script>onbeforeunload = (e) => e.preventDefault()</script>`,
  )
  await pane.input({ type: 'keyDown', key: 'a', code: 'KeyA', text: 'a', windowsVirtualKeyCode: 65 })
  instance.hasUserText = true
  instances.change(instance, { dadudControlActive: true })
  // The first attempt is refused with a message; the same call again goes through, since the agent
  // now knows what will be lost.
  await expect(page.navigate('data:text/html,<title>Next</title>')).rejects.toThrow('would be lost')
  expect(await page.navigate('data:text/html,<title>Next</title>')).toMatchObject({ title: 'Next' })
  await panes.close()
})

test('an agent learns where to give the files that a page asks for', async () => {
  const { panes, instances, instance, pane } = await openPage({})
  const host = { pane: Promise.resolve(pane), untilLetGo: async () => {}, hasCrashed: () => false }
  const checks = { toAddress: async (url: string) => url, checkFile: async (path: string) => path }
  const page = createPageOperations(
    { ...host, ...checks, agentTurn: () => 0 } as unknown as PageHost,
    instance.refs,
    instance.journal,
  )
  instances.change(instance, { dadudControlActive: true })
  // The file field sits in a hidden form, and the button merely passes its click on to it, so what
  // the agent clicks is not what takes the files.
  await page.navigate(
    `data:text/html,<button onclick="document.querySelector('form input').click()">Attach</button><a href="">Other</a>
    <form hidden><input type="file" onchange="document.title = this.files[0].name"></form>`,
  )
  const { elements } = await page.getAccessibilitySnapshot()
  await page.clickElement(elements.find(({ name }) => name === 'Attach')!.ref!)
  const [asked] = await page.getConsoleLogs()
  const paper = join(homedir(), 'paper.txt')
  writeFileSync(paper, '')
  await page.uploadFile(/upload (@e\d+)/.exec(asked!.text)![1]!, [paper])
  expect(await page.evaluate('document.title')).toBe('paper.txt')
  await panes.close()
})

test('a page that asks again and again can be left, soon no more asks for a login, and its scripts never do', async () => {
  const askForTexts = vi.fn(async () => undefined)
  const { panes, instances, instance, pane } = await openPage({ askForTexts })
  const scripts: Record<string, string> = {
    '/asks': 'setInterval(() => { confirm(1); prompt(2) }, 10)',
    '/reads': `const old = new XMLHttpRequest()
      old.open('GET', '/locked')
      old.onload = () => fetch('/locked').then(({ status }) => (document.title = old.status + ' ' + status))
      old.send()`,
    '/frame': `const frame = document.documentElement.appendChild(document.createElement('iframe'))
      frame.onload = () => (frame.src = '/locked')
      frame.src = '/locked'`,
  }
  let refusals = 0
  const site = createServer(({ url = '' }, response) => {
    if (url === '/locked') {
      refusals++
      return void response.writeHead(401, { 'www-authenticate': 'Basic' }).end()
    }
    response.setHeader('content-type', 'text/html')
    response.end(`<title>${url}</title><script>${scripts[url] ?? ''}</script>`)
  })
  await new Promise<void>((resolve) => site.listen(0, '127.0.0.1', resolve))
  const address = `http://localhost:${(site.address() as AddressInfo).port}`
  await goTo(pane, `${address}/asks`)
  // With a new round due every 10 milliseconds, this gives the page time to go past the three
  // dialogs that may be shown in a row.
  await sleep(1000)
  expect(await goTo(pane, `${address}/next`)).toMatchObject({ title: '/next' })

  await goTo(pane, `${address}/reads`)
  // Both reads get the 401 themselves, first the older kind of request and then `fetch`, without
  // the user being asked.
  await vi.waitFor(async () => expect(await evaluate(pane, 'document.title')).toBe('401 401'), 5000)
  expect(askForTexts).not.toHaveBeenCalled()

  await instances.dock(instance, { alive: true } as Win, { x: 0, y: 0, width: 300, height: 200 })
  await goTo(pane, `${address}/frame`)
  // The two reads above count as well, so six refusals mean about four from the frame: one more
  // than the three that the user may be asked about.
  await vi.waitFor(() => expect(refusals).toBeGreaterThan(5), 5000)
  expect(askForTexts).toHaveBeenCalledTimes(3)
  site.close()
  await panes.close()
})
