import { execFileSync } from 'node:child_process'
import { EventEmitter, once } from 'node:events'
import { writeFileSync } from 'node:fs'
import { homedir } from 'node:os'
import { join } from 'node:path'
import { afterAll, beforeAll, expect, test, vi } from 'vitest'
import { bundlePageScript } from '../../../scripts/bundle-page-script.mjs'
import { startDisplay, type Display } from '../../../tests/display'
import type { BrowserWindow } from './browser-window'
import { createShell } from './create-shell'
import type { Shell, Win } from './shell-types'

const fixtures = join(import.meta.dirname, 'fixtures')
let display: Display
let shell: Shell
const links: string[] = []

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
  const heard = evaluate(second, 'new Promise((resolve) => desktopApi.on("news", (...args) => resolve(args)))')
  second.send('news', { n: 1 }, 'two')
  expect(await heard).toEqual([{ n: 1 }, 'two'])
  expect(await first.bounds()).toMatchObject({ width: 700, height: 500 })
  const closed = new Promise<void>((resolve) => first.on('closed', resolve))
  first.destroy()
  await closed
  expect(shell.windows()).toEqual([second])
})

test('frames get nothing', async () => {
  const [window] = shell.windows()
  const frames = `Promise.all([location.origin, location.origin.replace('127.0.0.1', 'localhost')].map((origin) => new Promise((resolve) => {
    const frame = document.createElement('iframe')
    frame.src = origin + '/frame.html'
    addEventListener('message', (event) => event.source === frame.contentWindow && resolve(event.data))
    document.body.append(frame)
  })))`
  expect(await evaluate(window!, frames)).toEqual([['undefined', 'undefined'], ['undefined', 'undefined']])
  expect(await evaluate(window!, 'typeof document.body.appendChild(document.createElement("iframe")).contentWindow.__shellSend')).toBe('undefined')
})
