import { randomBytes, randomInt } from 'node:crypto'
import { setTimeout as sleep } from 'node:timers/promises'
import { attachTo, isScriptTarget, WITHIN_PAGE } from './auto-attach'
import {
  browserFailure,
  endBrowser,
  startBrowser,
  startOnlyBrowser,
  type BrowserProcess,
} from './browser-process'
import { BrowserWindow, type ScreenSize, type WindowHost, type WindowPage } from './browser-window'
import type { DebuggerEvent, DebuggerPipe } from './debugger-pipe'
import { keepPageStorage } from './page-storage-copy'
import { OPEN_PATH, SEND_BINDING, type PageBoot } from './page/page-protocol'
import type { Route } from './page-server'
import type { WindowOptions } from './shell-types'

export interface WindowSetOptions {
  program: string
  profile: string
  flags: () => string[]
  pageScript: string
  /** Of a window whose page is not there yet. */
  title: string
  host: WindowHost
  /** Called for each browser that has started: what it was told is gone with the one before. */
  onBrowser(browser: DebuggerPipe): void
}

/** A window that the browser has been asked for, known by a word in its first address. */
interface Opening {
  word: string
  /** The window that comes with the browser learns only later what it shows. */
  page: Promise<WindowPage>
  show: (page: WindowPage) => void
  window: Promise<BrowserWindow>
  attached: (window: BrowserWindow) => void
  /** The browser that has been asked for it already. */
  browser?: BrowserProcess
}

interface TargetInfo {
  openerId?: string
  type: string
  targetId: string
  url: string
}

const CASCADE_STEP = 30
/** Until then a window shows nothing, and after it an empty page of the app's. */
const KNOWN_SOON_MS = 100
const START_SIZE = '--window-size=1400,900'

/** Owns the browser that shows the app's windows, and the windows. */
export class WindowSet {
  readonly #options: WindowSetOptions
  readonly #browsers = new Set<BrowserProcess>()
  readonly #openings = new Map<string, Opening>()
  /** Of windows that don't show their page yet. */
  readonly #openingOf = new Map<BrowserWindow, Opening>()
  readonly #bySession = new Map<string, BrowserWindow>()
  readonly #byFrameSession = new Map<string, BrowserWindow>()
  /** Clients on other machines name a window's id too, and must not guess one. */
  #lastId = randomInt(2 ** 47)
  #waiting: Opening | undefined
  #isClosed = false

  constructor(options: WindowSetOptions) {
    this.#options = options
  }

  /** Starts the browser with a window that waits for the first page: it then shows much sooner. */
  async start(): Promise<void> {
    const opening = this.#expectWindow()
    const command = { ...this.#options, flags: this.#flags(opening) }
    keepPageStorage(this.#options.profile)
    opening.browser = await startOnlyBrowser(command, (browser) => this.#connect(browser))
    this.#waiting = opening
  }

  all(): BrowserWindow[] {
    return [...this.#bySession.values()].filter((window) => window.alive)
  }

  findByKey(key: string): BrowserWindow | undefined {
    return this.all().find((window) => window.key === key)
  }

  async open({ page, query, width, height }: WindowOptions): Promise<BrowserWindow> {
    const opening = this.#waiting ?? this.#expectWindow()
    this.#waiting = undefined
    opening.show({ url: `${this.#options.host.origin}/${page}?${new URLSearchParams(query)}`, width, height })
    try {
      for (;;) {
        if (this.#isClosed) throw new Error('The app is ending.')
        const browser = opening.browser ?? startBrowser({ ...this.#options, flags: this.#flags(opening) })
        if (!opening.browser) {
          this.#connect(browser).catch(() => {
            // Another one took over the command.
          })
        }
        opening.browser = undefined
        const window = await Promise.race([opening.window, this.#commandLost(browser)])
        if (!window) continue
        // The user has closed it already: whoever asked for it hears of it as of any other.
        if (!window.alive) setImmediate(() => window.closed())
        return window
      }
    } catch (error) {
      this.#openings.delete(opening.word)
      throw error
    }
  }

  /** The first address of every window leads on once the page script is in place. */
  openRoute: Route = async (request, response) => {
    const opening = this.#openings.get(new URL(request.url ?? '', 'http://pages').search.slice(1))
    if (!opening) return void response.writeHead(404).end()
    const early = await Promise.race([opening.window, sleep(KNOWN_SOON_MS)])
    if (early) response.writeHead(302, { location: early.url, 'cache-control': 'no-store' }).end()
    else {
      response.writeHead(200, { 'content-type': 'text/html; charset=utf-8', 'cache-control': 'no-store' })
      response.write(emptyPage(this.#options.title))
      const { url } = await opening.window
      response.end(`<script>location.replace(${JSON.stringify(url).replaceAll('<', '\\u003c')})</script>`)
    }
    this.#openings.delete(opening.word)
  }

  async close(): Promise<void> {
    this.#isClosed = true
    await Promise.all([...this.#browsers].map(endBrowser))
  }

  #expectWindow(): Opening {
    const [page, show] = later<WindowPage>()
    const [window, attached] = later<BrowserWindow>()
    const opening = { word: randomBytes(12).toString('hex'), page, show, window, attached }
    this.#openings.set(opening.word, opening)
    return opening
  }

  #flags({ word }: Opening): string[] {
    const { flags, host } = this.#options
    return [...flags(), START_SIZE, `--app=${host.origin}${OPEN_PATH}?${word}`]
  }

  /** Resolves when no browser is left that could open the command's window; fails when it never could. */
  async #commandLost(browser: BrowserProcess): Promise<undefined> {
    const { failed, errorText } = await browser.ended
    if (failed) throw browserFailure(errorText)
    await Promise.all([...this.#browsers].map((other) => other.ended))
  }

  async #connect(browser: BrowserProcess): Promise<void> {
    const pipe = browser.debugger
    pipe.onEvent((event) => this.#onEvent(pipe, event))
    await pipe.send('Target.setAutoAttach', attachTo('page'))
    this.#browsers.add(browser)
    void browser.ended.then(() => {
      this.#browsers.delete(browser)
      for (const window of this.all()) if (window.target.debugger === pipe) this.#drop(window)
    })
    this.#options.onBrowser(pipe)
  }

  #onEvent(pipe: DebuggerPipe, event: DebuggerEvent): void {
    const { method, params, session = '' } = event
    const frameOwner = this.#byFrameSession.get(session)
    const window = this.#bySession.get(session)
    if (method === 'Target.attachedToTarget') {
      const { sessionId, targetInfo } = params as { sessionId: string; targetInfo: TargetInfo }
      const owner = window ?? frameOwner
      const attaching = isScriptTarget(targetInfo)
        ? pipe.send('Runtime.runIfWaitingForDebugger', {}, sessionId)
        : owner
          ? this.#onFrame(owner, sessionId)
          : this.#onPage(pipe, sessionId, targetInfo)
      attaching.catch(() => {
        // The page went away again.
      })
    } else if (method === 'Target.detachedFromTarget') {
      const closed = this.#bySession.get(params.sessionId as string)
      if (closed) this.#drop(closed)
      this.#byFrameSession.delete(params.sessionId as string)
    } else if (frameOwner) {
      if (method === 'Runtime.bindingCalled') frameOwner.onFrameMessage(params.payload as string)
      else if (method === 'Page.windowOpen') frameOwner.onFrameOpens(params)
    } else window?.onEvent(event)
  }

  async #onPage(pipe: DebuggerPipe, session: string, { targetId, url, openerId }: TargetInfo): Promise<void> {
    const opening = this.#openings.get(url.split('?')[1] ?? '')
    const opener = this.all().find((window) => window.target.targetId === openerId)
    if (opener?.mayOpenSmallWindow) return this.#onSmallWindow(opener, session)
    if (!opening) {
      if (url.startsWith('devtools:')) await pipe.send('Runtime.runIfWaitingForDebugger', {}, session)
      // The browser's own shortcuts and pop-ups of frames would open it beside the app.
      else await pipe.send('Target.closeTarget', { targetId })
      return
    }
    const { host, pageScript } = this.#options
    const boot: PageBoot = {
      windowId: ++this.#lastId,
      origin: host.origin,
      key: randomBytes(16).toString('hex'),
      receiver: `_${randomBytes(16).toString('hex')}`,
    }
    const target = { debugger: pipe, session, targetId }
    const window = new BrowserWindow(boot.windowId, target, boot.key, boot.receiver, host)
    this.#bySession.set(session, window)
    this.#openingOf.set(window, opening)
    const patterns = [
      { urlPattern: '*', resourceType: 'Document' },
      ...[...host.schemes.keys()].map((scheme) => ({ urlPattern: `${scheme}:*` })),
    ]
    await Promise.all([
      pipe.send('Runtime.enable', {}, session),
      pipe.send('Page.enable', {}, session),
      // The dialog that browsers bring along there may give back no file, whatever one chooses.
      process.platform === 'linux' &&
        pipe.send('Page.setInterceptFileChooserDialog', { enabled: true }, session),
      pipe.send('Fetch.enable', { patterns }, session),
      pipe.send('Target.setAutoAttach', WITHIN_PAGE, session),
      installScript(pipe, session, pageScript, boot),
    ])
    await pipe.send('Runtime.runIfWaitingForDebugger', {}, session)
    const [page, screen, corner] = await Promise.all([
      opening.page,
      readScreenSize(pipe, session),
      this.#findFreeCorner(window),
    ])
    if (!this.#openingOf.delete(window)) return
    window.show({ ...page, ...corner }, screen)
    opening.attached(window)
  }

  /** Its page is filled by the one that opened it. */
  async #onSmallWindow(opener: BrowserWindow, session: string): Promise<void> {
    opener.mayOpenSmallWindow = false
    opener.smallWindow = session
    await opener.target.debugger.send('Runtime.runIfWaitingForDebugger', {}, session)
  }

  /** The browser puts a window exactly over the one before, where nobody would notice it. */
  async #findFreeCorner(window: BrowserWindow): Promise<{ x: number; y: number } | undefined> {
    const others = this.all()
    if (others.length === 0) return undefined
    const [own, ...taken] = await Promise.all([window, ...others].map((each) => each.bounds()))
    let { x, y } = own!
    // The desktop may still move it by the height of a title bar.
    const isTaken = (bounds: { x: number; y: number }) =>
      Math.abs(bounds.x - x) < CASCADE_STEP && Math.abs(bounds.y - y) < CASCADE_STEP
    while (taken.some(isTaken)) {
      x += CASCADE_STEP
      y += CASCADE_STEP
    }
    return { x, y }
  }

  /** A frame in a process of its own gets the script too, which there only guards the keys. */
  async #onFrame(owner: BrowserWindow, session: string): Promise<void> {
    const pipe = owner.target.debugger
    this.#byFrameSession.set(session, owner)
    await Promise.all([
      pipe.send('Runtime.enable', {}, session),
      pipe.send('Page.enable', {}, session),
      pipe.send('Target.setAutoAttach', WITHIN_PAGE, session),
      installScript(pipe, session, this.#options.pageScript, null),
    ])
    await pipe.send('Runtime.runIfWaitingForDebugger', {}, session)
  }

  #drop(window: BrowserWindow): void {
    this.#bySession.delete(window.target.session)
    const opening = this.#openingOf.get(window)
    if (!opening) return window.closed()
    this.#openingOf.delete(window)
    opening.attached(window)
  }
}

function emptyPage(title: string): string {
  const text = title.replace(/[&<]/g, (letter) => `&#${letter.charCodeAt(0)};`)
  return `<!doctype html><meta name="color-scheme" content="light dark"><title>${text}</title>
<style>html { background: light-dark(#f7f8fa, #16171b) }</style><body>`
}

/** A promise, and what resolves it. */
function later<Value>(): [Promise<Value>, (value: Value) => void] {
  let resolve: (value: Value) => void
  const promise = new Promise<Value>((given) => (resolve = given))
  return [promise, resolve!]
}

async function readScreenSize(pipe: DebuggerPipe, session: string): Promise<ScreenSize> {
  const expression = '({ width: screen.availWidth, height: screen.availHeight })'
  const { result } = await pipe.send<{ result: { value: ScreenSize } }>(
    'Runtime.evaluate',
    { expression, returnByValue: true },
    session,
  )
  return result.value
}

async function installScript(
  pipe: DebuggerPipe,
  session: string,
  script: string,
  boot: PageBoot | null,
): Promise<void> {
  await Promise.all([
    pipe.send('Runtime.addBinding', { name: SEND_BINDING }, session),
    pipe.send(
      'Page.addScriptToEvaluateOnNewDocument',
      { source: `(() => { const shellBoot = ${JSON.stringify(boot)};\n${script}\n})()` },
      session,
    ),
  ])
}
