import { appendFileSync, readFileSync } from 'node:fs'
import { createRequire } from 'node:module'
import { join } from 'node:path'
import { compileFunction } from 'node:vm'
import type { OpenedPage, OpenPage, PageOptions } from './page'

const FILE = join(process.cwd(), 'build/windows/page.cjs')
const GIVEN = ['require', 'module', 'window', 'localStorage', 'sessionStorage', 'navigator', 'console']
const CODE = readFileSync(FILE, 'utf8')
const require = createRequire(FILE)

/** Keeps its entries as a browser's does, where they can be listed. */
class PageStorage {
  [key: string]: unknown
  getItem(key: string) {
    return this[key] ?? null
  }
  setItem(key: string, value: string) {
    this[key] = value
  }
  removeItem(key: string) {
    delete this[key]
  }
}

/** What a window keeps over a reload: its own storage behind that of all windows. */
export const makeStorages = () => [new PageStorage(), new PageStorage()]

/** Runs the page's code for one window. What it says goes into the log. */
export function openWindow(
  options: PageOptions,
  logFile: string,
  storages: PageStorage[] = makeStorages(),
): OpenedPage {
  const log = (...words: unknown[]) => {
    const texts = words.map((word) =>
      word instanceof Error ? word.message : typeof word === 'string' ? word : JSON.stringify(word),
    )
    appendFileSync(logFile, `${new Date().toISOString()} ${options.name} ${texts.join(' ')}\n`)
  }
  const window = Object.assign(new EventTarget(), { location: { search: '', href: 'http://page/' } })
  const locks = { request: async (_name: string, ...more: unknown[]) => (more.at(-1) as () => unknown)() }
  const navigator = { language: 'en', userAgent: '', platform: 'Linux', locks }
  const console = { log, info: log, warn: log, error: log, debug: log }
  const module = { exports: {} as { openPage: OpenPage } }
  const run = compileFunction(CODE, GIVEN, { filename: FILE }) as (...given: unknown[]) => void
  run(require, module, window, ...storages, navigator, console)
  return module.exports.openPage(options)
}
