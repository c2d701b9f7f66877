import { execFileSync } from 'node:child_process'
import { EventEmitter, once } from 'node:events'
import { mkdirSync, readFileSync, writeFileSync } from 'node:fs'
import { createServer } from 'node:http'
import type { AddressInfo } from 'node:net'
import { homedir } from 'node:os'
import { join } from 'node:path'
import { setTimeout as sleep } from 'node:timers/promises'
import { afterAll, beforeAll, expect, onTestFinished, test, vi } from 'vitest'
import { bundlePageScript } from '../../../scripts/bundle-page-script.mjs'
import { startDisplay, type Display } from '../../../tests/display'
import type { BrowserWindow } from './browser-window'
import { createShell } from './create-shell'
import type { Shell, Win } from './shell-types'

const fixtures = join(import.meta.dirname, 'fixtures')
let display: Display
let shell: Shell
const links: string[] = []
const asked: string[] = []
const DOT = Buffer.from('R0lGODlhAQABAIAAAAAAAP///yH5BAEAAAAALAAAAAABAAEAAAIBRAA7', 'base64')

const pageEvents = new EventEmitter()

async function openPage(name: string): Promise<Win> {
  const loaded = once(pageEvents, name)
  const window = await shell.open({ page: 'index.html', query: { name }, width: 700, height: 500 })
  await loaded
  return window
}

/** Runs an expression in the window's page. */
async function evaluate(window: Win, expression: string): Promise<unknown> {
  const { target } = window as BrowserWindow
  const { result, exceptionDetails } = await target.debugger.send<{
    result: { value: unknown }
    exceptionDetails?: { exception: { description: string } }
  }>('Runtime.evaluate', { expression, awaitPromise: true, returnByValue: true }, target.session)
  if (exceptionDetails) throw new Error(exceptionDetails.exception.description)
  return result.value
}

async function pressMouse(window: Win, type: string, place: { x: number; y: number }): Promise<void> {
  const { target } = window as BrowserWindow
  const event = { type, ...place, button: 'left', clickCount: 1 }
  await target.debugger.send('Input.dispatchMouseEvent', event, target.session)
}

const press = (...keys: string[]) => execFileSync('xdotool', ['key', ...keys])

beforeAll(async () => {
  const pageScript = join(homedir(), 'page-script.js')
  ;[display] = await Promise.all([
    startDisplay(),
    bundlePageScript('apps/desktop/shell/fixtures/page-script.ts', pageScript),
  ])
  process.env.DISPLAY = display.name
  shell = createShell({
    name: 'Trial',
    id: 'trial',
    version: '1.0.0',
    appPath: fixtures,
    resourcesPath: fixtures,
    iconFile: join(fixtures, 'index.html'),
    pagesFolder: fixtures,
    pageScript,
    folder: join(homedir(), 'shell'),
  })
  shell.handle('add', (_window, a, b) => (a as number) + (b as number))
  shell.handle('loaded', (_window, name) => pageEvents.emit(name as string))
  shell.handle('fail', () => {
    throw new Error('It failed.')
  })
  shell.handleSync('windowUrl', (window) => window.url)
  shell.onLink((_window, url) => links.push(url))
  shell.serveScheme('thumbnail', (url) => {
    asked.push(url)
    return Promise.resolve({ status: 200, headers: { 'content-type': 'image/gif' }, body: DOT })
  })
  await shell.start()
})

afterAll(async () => {
  const ended = new Promise((resolve) => vi.spyOn(process, 'exit').mockImplementation(resolve as never))
  shell.quit()
  await ended
  display.stop()
})

test('pages and the main process talk with each other', async () => {
  const [first, second] = await Promise.all([openPage('first'), openPage('second')])
  expect(await evaluate(first, 'early')).toEqual(['object', 'undefined'])
  expect(await evaluate(second, 'early')).toEqual(['object', 'undefined'])
  expect(await evaluate(second, 'desktopApi.call("add", 1, 2)')).toBe(3)
  await expect(evaluate(second, 'desktopApi.call("fail")')).rejects.toThrow('It failed.')
  expect(await evaluate(second, 'desktopApi.ask("windowUrl")')).toBe(second.url)
  const heard = evaluate(
    second,
    'new Promise((resolve) => desktopApi.on("news", (...args) => resolve(args)))',
  )
  second.send('news', { n: 1 }, 'two')
  expect(await heard).toEqual([{ n: 1 }, 'two'])
  expect(await first.bounds()).toMatchObject({ width: 700, height: 500 })
  const closed = new Promise<void>((resolve) => first.on('closed', resolve))
  first.destroy()
  await closed
  expect(shell.windows()).toEqual([second])
})

test('windows do not hide each other, and one that is too large fills the screen', async () => {
  const [present] = shell.windows()
  const further = [await openPage('second'), await openPage('third')]
  await vi.waitFor(async () => {
    const places = await Promise.all(shell.windows().map((window) => window.bounds()))
    expect(new Set(places.map(({ x }) => x)).size).toBe(3)
  })
  // For a moment it covers the one before, which then must not come to the front again.
  await new Promise((resolve) => setTimeout(resolve, 500))
  expect(shell.focused()).toBe(further[1])
  const large = await shell.open({ page: 'index.html', query: {}, width: 1600, height: 990 })
  await vi.waitFor(async () => expect(await large.isMaximized()).toBe(true))
  for (const window of [...further, large]) window.destroy()
  await vi.waitFor(() => expect(shell.windows()).toEqual([present]))
})

test('a window that the user closes while it opens is heard of, and does not come back', async () => {
  const [present] = shell.windows()
  const { debugger: browser } = (present as BrowserWindow).target
  const stopClosing = browser.onEvent(({ method, params }) => {
    if (method !== 'Target.attachedToTarget') return
    const { targetId } = params.targetInfo as { targetId: string }
    browser.send('Target.closeTarget', { targetId }).catch(() => {})
  })
  const window = await shell.open({ page: 'index.html', query: {}, width: 500, height: 400 })
  stopClosing()
  await new Promise<void>((resolve) => window.on('closed', resolve))
  expect(shell.windows()).toEqual([present])
})

test('only the top frame of the app reaches the main process', async () => {
  const [window] = shell.windows()
  // One frame shares the page's process, the other one has its own.
  const frames = `Promise.all(['127.0.0.1', 'localhost'].map((host) => new Promise((resolve) => {
    const frame = document.createElement('iframe')
    frame.src = location.origin.replace('127.0.0.1', host) + '/frame.html'
    addEventListener('message', (event) => event.source === frame.contentWindow && resolve(event.data))
    document.body.append(frame)
  })))`
  const nothing = ['undefined', 'undefined']
  expect(await evaluate(window!, frames)).toEqual([nothing, nothing])
  const emptyFrame = `typeof document.body.appendChild(document.createElement('iframe')).contentWindow.__shellSend`
  expect(await evaluate(window!, emptyFrame)).toBe('undefined')
  await expect(
    evaluate(window!, `fetch('/ask', { method: 'POST' }).then(({ status }) => status)`),
  ).resolves.toBe(403)
})

test('addresses outside the app open nowhere in it', async () => {
  const [window] = shell.windows()
  const address = window!.url
  await evaluate(window!, `open('https://example.com/opened')`)
  await evaluate(window!, `document.getElementById('outside').click()`)
  await evaluate(window!, `location.href = 'https://example.com/went'`)
  await vi.waitFor(() => expect(links).toHaveLength(3))
  expect(links).toEqual(['opened', 'outside', 'went'].map((path) => `https://example.com/${path}`))
  const frame = `<iframe sandbox="allow-popups" style="position: fixed; inset: 0" srcdoc="
    <a target='_blank' href='https://example.com/framed' style='position: fixed; inset: 0'>A link</a>"></iframe>`
  await evaluate(
    window!,
    `new Promise((resolve) => {
      document.body.insertAdjacentHTML('beforeend', ${JSON.stringify(frame)})
      document.body.lastChild.onload = resolve
    })`,
  )
  await vi.waitFor(async () => {
    for (const type of ['mousePressed', 'mouseReleased']) await pressMouse(window!, type, { x: 20, y: 20 })
    expect(links.at(-1)).toBe('https://example.com/framed')
  })
  await evaluate(window!, 'document.body.lastChild.remove()')
  expect(await evaluate(window!, 'location.href')).toBe(address)
  expect(shell.windows()).toHaveLength(1)
})

test('what a page names is not connected to ahead', async () => {
  const outside = createServer().listen(0, '127.0.0.1')
  onTestFinished(() => void outside.close())
  await once(outside, 'listening')
  const connected = vi.fn()
  outside.on('connection', connected)
  const { port } = outside.address() as AddressInfo
  const link = `<link rel="preconnect" href="http://127.0.0.1:${port}">`
  await evaluate(shell.windows()[0]!, `document.head.insertAdjacentHTML('beforeend', '${link}')`)
  await sleep(500)
  expect(connected).not.toHaveBeenCalled()
})

test('keys reach the page, and never the browser', async () => {
  const [window] = shell.windows()
  const closeKey = vi.fn()
  window!.on('closeKey', closeKey)
  window!.minimize()
  // Until then it has the focus still, from before.
  await vi.waitFor(() => expect(shell.focused()).toBeNull())
  window!.restore()
  await vi.waitFor(() => expect(shell.focused()).toBe(window))
  await evaluate(window!, `document.getElementById('text').focus()`)
  press('a', 'ctrl+n', 'ctrl+t', 'ctrl+shift+n', 'ctrl+w', 'b')
  await vi.waitFor(async () =>
    expect(await evaluate(window!, `document.getElementById('text').value`)).toBe('ab'),
  )
  expect(closeKey).toHaveBeenCalledTimes(1)
  await evaluate(window!, `document.querySelectorAll('iframe')[1].focus()`)
  press('ctrl+w')
  await vi.waitFor(() => expect(closeKey).toHaveBeenCalledTimes(2))
  expect(shell.windows()).toEqual([window])

  window!.zoom(1)
  await vi.waitFor(async () => expect(await evaluate(window!, 'devicePixelRatio')).toBeGreaterThan(1))
  window!.zoom(0)
  await vi.waitFor(async () => expect(await evaluate(window!, 'devicePixelRatio')).toBe(1))
  await evaluate(window!, `document.getElementById('text').focus()`)
  window!.edit('selectAll')
  window!.edit('cut')
  await vi.waitFor(async () =>
    expect(await evaluate(window!, `document.getElementById('text').value`)).toBe(''),
  )

  // Nobody tells the page that it loses the focus when that was in a frame that has gone.
  await evaluate(window!, `document.querySelectorAll('iframe')[1].focus()`)
  await sleep(100)
  await evaluate(window!, `document.querySelectorAll('iframe')[1].remove()`)
  window!.minimize()
  await vi.waitFor(() => expect(shell.focused()).toBeNull())
})

test('a window that the desktop minimised and shows again gets the keys', async () => {
  const [window] = shell.windows()
  window!.focus()
  const desktop = (...command: string[]) => execFileSync('xdotool', command).toString().trim()
  await vi.waitFor(async () => expect(await evaluate(window!, 'document.hasFocus()')).toBe(true))
  const id = desktop('getactivewindow')
  desktop('windowminimize', id)
  await vi.waitFor(async () => expect(await evaluate(window!, 'document.hidden')).toBe(true))
  desktop('windowactivate', id)
  await vi.waitFor(async () => expect(await evaluate(window!, 'document.hasFocus()')).toBe(true))
})

test('pages know the paths of dropped and picked files', async () => {
  const [window] = shell.windows()
  const file = join(homedir(), 'picked file.txt')
  writeFileSync(file, 'text')
  const { target } = window as BrowserWindow
  const send = (method: string, params: object) =>
    target.debugger.send<Record<string, never>>(method, params, target.session)
  const paths = evaluate(
    window!,
    `new Promise((resolve) => {
    document.getElementById('file').onchange = (event) => resolve(desktopApi.getFilePath(event.target.files[0]))
  })`,
  )
  const { result } = await send('Runtime.evaluate', { expression: `document.getElementById('file')` })
  await send('DOM.setFileInputFiles', { files: [file], objectId: result!['objectId'] })
  expect(await paths).toBe(file)
  const dropped = evaluate(
    window!,
    `new Promise((resolve) => {
    document.body.ondragover = (event) => event.preventDefault()
    document.body.ondrop = (event) => resolve([event.dataTransfer.files.length, desktopApi.getFilePath(event.dataTransfer.files[0])])
  })`,
  )
  const data = { items: [], files: [file], dragOperationsMask: 1 }
  for (const type of ['dragEnter', 'dragOver', 'drop'])
    await send('Input.dispatchDragEvent', { type, x: 30, y: 30, data })
  expect(await dropped).toEqual([1, file])
  expect(await evaluate(window!, `desktopApi.getFilePath(new File([], 'pasted'))`)).toBeNull()
})

test('questions, notices and permissions', async () => {
  const [window] = shell.windows()
  const question = { message: 'Delete it?', buttons: ['Cancel', 'Delete'], defaultId: 1, cancelId: 0 }
  // As the app's own shortcuts do, which would act on what lies below.
  await evaluate(
    window!,
    `window.prevent = (event) => event.preventDefault(); addEventListener('keydown', prevent, true)`,
  )
  for (const [key, response] of [
    ['Return', 1],
    ['Escape', 0],
  ] as const) {
    const answer = shell.messageBox(window!, question)
    await evaluate(window!, 'new Promise((resolve) => requestAnimationFrame(resolve))')
    press(key)
    expect(await answer).toEqual({ response })
  }
  await evaluate(window!, `removeEventListener('keydown', prevent, true)`)

  await evaluate(
    window!,
    `document.body.insertAdjacentHTML('beforeend', '<button id=row></button><p role=menu><button id=item></button></p>')
    item.focus()
    setTimeout(() => { item.parentElement.remove(); row.focus() }, 150)`,
  )
  const answer = shell.messageBox(window!, question)
  await vi.waitUntil(() => evaluate(window!, `document.activeElement.tagName === 'DIV'`))
  press('Escape')
  await answer
  expect(await evaluate(window!, 'document.activeElement.id')).toBe('row')

  await evaluate(
    window!,
    `document.body.insertAdjacentHTML('beforeend', '<p id=field contenteditable>ac</p>')
    field.focus()
    getSelection().collapse(field.firstChild, 1)`,
  )
  const left = shell.messageBox(window!, question)
  await vi.waitUntil(() => evaluate(window!, `document.activeElement.tagName === 'DIV'`))
  for (const type of ['mousePressed', 'mouseReleased']) await pressMouse(window!, type, { x: 5, y: 5 })
  press('Escape')
  await left
  press('b')
  await expect.poll(() => evaluate(window!, 'field.textContent')).toBe('abc')

  const state = (name: string) =>
    evaluate(window!, `navigator.permissions.query({ name: '${name}' }).then(({ state }) => state)`)
  expect([await state('notifications'), await state('microphone')]).toEqual(['granted', 'denied'])
  shell.allowMicrophone(true)
  expect(await state('microphone')).toBe('granted')

  await evaluate(
    window!,
    `window.Notification = class {
    constructor(title, { body }) {
      setTimeout(() => title === 'Done' && body === 'All of it' && this.onclick())
    }
    close() {}
  }`,
  )
  await new Promise<void>((onClick) => void shell.notify({ title: 'Done', body: 'All of it', onClick }))
})

test('windows follow the system to dark, and keep the screen awake', async () => {
  const [window] = shell.windows()
  const { target } = window as BrowserWindow
  const turnedDark = new Promise((resolve) => shell.onDark(resolve))
  const features = [{ name: 'prefers-color-scheme', value: 'dark' }]
  await target.debugger.send('Emulation.setEmulatedMedia', { features }, target.session)
  expect([await turnedDark, shell.dark()]).toEqual([true, true])

  await evaluate(
    window!,
    `navigator.wakeLock.request = async () => (window.lock = { released: false, release: async () => void (lock.released = true) })`,
  )
  shell.keepAwake(true)
  await vi.waitFor(async () => expect(await evaluate(window!, 'lock.released')).toBe(false))
  shell.keepAwake(false)
  await vi.waitFor(async () => expect(await evaluate(window!, 'lock.released')).toBe(true))
})

test('a scheme of the app answers pictures', async () => {
  const [window] = shell.windows()
  const address = 'thumbnail://thumb/%2Fhome%2Fme%2Fa%20b.png'
  const width = `new Promise((resolve) => {
    const image = Object.assign(new Image(), { src: '${address}' })
    image.onload = () => resolve(image.naturalWidth)
    image.onerror = () => resolve('failed')
  })`
  expect(await evaluate(window!, width)).toBe(1)
  expect(asked).toEqual([address])
})

test('the programs of the system open files and addresses', async () => {
  const folder = join(homedir(), 'programs')
  mkdirSync(folder)
  const program = (name: string, script: string) =>
    writeFileSync(join(folder, name), `#!/bin/sh\n${script}\n`, { mode: 0o755 })
  program('xdg-open', `[ "$1" = "https://example.com/a%20b" ] || exit 2`)
  program('zenity', `printf '%s' "$*" > "${folder}/asked"; printf '/a b\n//\n/c\n'`)
  vi.stubEnv('PATH', `${folder}:${process.env.PATH}`)

  await shell.openExternal('https://example.com/a b')
  expect(await shell.openPath('/some/file')).toBe('The file does not exist.')
  const [window] = shell.windows()
  const spec = {
    title: 'Add',
    filters: [{ name: 'Texts', extensions: ['txt', 'md'] }],
    properties: ['multiSelections' as const],
  }
  expect(await shell.openDialog(window!, spec)).toEqual({ canceled: false, filePaths: ['/a b', '/c'] })
  expect(readFileSync(join(folder, 'asked'), 'utf8')).toContain(
    `--title=Add --filename=${homedir()}/ --multiple --file-filter=Texts | *.txt *.md`,
  )

  program('zenity', `printf '${join(folder, 'asked')}'`)
  const chosen = evaluate(
    window!,
    `new Promise((resolve) => {
    const field = document.getElementById('file')
    field.onchange = () => resolve(desktopApi.getFilePath(field.files[0]))
    field.focus()
  })`,
  )
  await vi.waitFor(async () => expect(await evaluate(window!, 'document.activeElement.id')).toBe('file'))
  press('space')
  expect(await chosen).toBe(join(folder, 'asked'))
  program('zenity', 'exit 1')
  expect(await shell.openDialog(window!, {})).toEqual({ canceled: true, filePaths: [] })
  vi.unstubAllEnvs()
})

const paneHost = { allowFile: () => Promise.resolve(false), onPopup: () => {} }

test('a pane shows its page in a window, takes input and follows the proxy settings', async () => {
  const [window] = shell.windows()
  let pane = await shell.openPane(paneHost)
  const page = `<style>body { margin: 0 }</style><button style="width: 100px; height: 100px" onclick="this.textContent = 'Pressed'">`
  await pane.protocol('Page.navigate', { url: `data:text/html,${encodeURIComponent(page)}` })
  pane.resize(320, 240)
  await evaluate(
    window!,
    `document.body.append(Object.assign(new Image(), { id: 'pane', src: '${pane.pictureUrl}' }))`,
  )
  const size = `[pane.naturalWidth, pane.naturalHeight]`
  await vi.waitFor(async () => expect(await evaluate(window!, size)).toEqual([320, 240]))
  for (const type of ['mousePressed', 'mouseReleased'] as const) {
    await pane.input({ type, x: 50, y: 50, button: 'left', clickCount: 1 })
  }
  const text = () => pane.protocol('Runtime.evaluate', { expression: 'document.body.textContent' })
  await vi.waitFor(async () => expect(await text()).toMatchObject({ result: { value: 'Pressed' } }))

  await shell.setProxy({ enabled: true, httpProxy: 'http://me:secret@127.0.0.1:1' })
  // The page is loaded anew, in the same pane.
  await vi.waitFor(async () => expect(await text()).toMatchObject({ result: { value: '' } }))
  pane.resize(300, 200)
  await vi.waitFor(async () => expect(await evaluate(window!, size)).toEqual([300, 200]))
  expect(await pane.protocol('Page.navigate', { url: 'http://example.com/' })).toMatchObject({
    errorText: 'net::ERR_PROXY_CONNECTION_FAILED',
  })

  const server = createServer((request, response) => {
    const isKnown = request.headers['proxy-authorization'] === `Basic ${btoa('me:sec ret')}`
    response.writeHead(isKnown ? 200 : 407, { 'proxy-authenticate': 'Basic' })
    response.end(isKnown ? 'Come in' : 'Who are you?')
  })
  await new Promise<void>((resolve) => server.listen(0, '127.0.0.1', resolve))
  onTestFinished(() => void server.close())
  const { port } = server.address() as AddressInfo
  await shell.setProxy({ enabled: true, httpProxy: `http://me:sec%20ret@127.0.0.1:${port}` })
  await pane.protocol('Page.navigate', { url: 'http://example.com/' })
  await vi.waitFor(async () => expect(await text()).toMatchObject({ result: { value: 'Come in' } }))

  // The next browser has forgotten the login, and counts its requests from one again.
  await shell.setProxy({ enabled: true, httpProxy: `http://me:sec%20ret@127.0.0.1:${port}`, noProxy: 'x' })
  await vi.waitFor(async () => expect(await text()).toMatchObject({ result: { value: 'Come in' } }))
  pane.close()
  pane = await shell.openPane(paneHost)
  await pane.protocol('Page.navigate', { url: 'http://example.com/' })
  await vi.waitFor(async () => expect(await text()).toMatchObject({ result: { value: 'Come in' } }))
})
