import { randomBytes, randomInt } from 'node:crypto'
import {
  browserFailure,
  endBrowser,
  startBrowser,
  startOnlyBrowser,
  type BrowserProcess,
} from './browser-process'
import { BrowserWindow, type WindowHost } from './browser-window'
import type { DebuggerEvent, DebuggerPipe } from './debugger-pipe'
import { SEND_BINDING, type PageBoot } from './page/page-protocol'
import type { Route } from './page-server'
import type { WindowOptions } from './shell-types'

export interface WindowSetOptions {
  program: string
  profile: string
  flags: () => string[]
  pageScript: string
  keepsBrowserMenu: boolean
  host: WindowHost
  /** Called for each browser that has started: what it was told is gone with the one before. */
  onBrowser(browser: DebuggerPipe): void
}

/** A window that the browser has been asked for, known by a word in its first address. */
interface Opening {
  url: string
  size: { width: number; height: number }
  window: Promise<BrowserWindow>
  attached(window: BrowserWindow): void
}

interface TargetInfo {
  type: string
  targetId: string
  url: string
}

export const OPEN_PATH = '/open'

const attachTo = (type: string) => ({
  autoAttach: true,
  waitForDebuggerOnStart: true,
  flatten: true,
  filter: [{ type }],
})

/** Owns the browser that shows the app's windows, and the windows. */
export class WindowSet {
  readonly #options: WindowSetOptions
  readonly #browsers = new Set<BrowserProcess>()
  readonly #opening = new Map<string, Opening>()
  readonly #bySession = new Map<string, BrowserWindow>()
  readonly #byFrameSession = new Map<string, BrowserWindow>()
  /** Clients on other machines name a window's id too, and must not guess one. */
  #lastId = randomInt(2 ** 47)
  #isClosed = false

  constructor(options: WindowSetOptions) {
    this.#options = options
  }

  /** Starts the browser ahead of the first window, which then opens much faster. */
  async start(): Promise<void> {
    const command = { ...this.#options, flags: [...this.#options.flags(), '--no-startup-window'] }
    await startOnlyBrowser(command, (browser) => this.#connect(browser))
  }

  all(): BrowserWindow[] {
    return [...this.#bySession.values()].filter((window) => window.alive)
  }

  findByKey(key: string): BrowserWindow | undefined {
    return this.all().find((window) => window.key === key)
  }

  async open({ page, query, width, height }: WindowOptions): Promise<BrowserWindow> {
    const { origin } = this.#options.host
    const url = `${origin}/${page}?${new URLSearchParams(query)}`
    const word = randomBytes(12).toString('hex')
    let attached: Opening['attached']
    const opened = new Promise<BrowserWindow>((resolve) => (attached = resolve))
    this.#opening.set(word, { url, size: { width, height }, window: opened, attached: attached! })
    const flags = [...this.#options.flags(), `--app=${origin}${OPEN_PATH}?${word}`]
    try {
      for (;;) {
        if (this.#isClosed) throw new Error('The app is ending.')
        const browser = startBrowser({ ...this.#options, flags })
        this.#connect(browser).catch(() => {
          // Another one took over the command.
        })
        const window = await Promise.race([opened, this.#commandLost(browser)])
        if (window) return window
      }
    } catch (error) {
      this.#opening.delete(word)
      throw error
    }
  }

  /** The first address of every window: it leads on once the page script is in place. */
  openRoute: Route = async (request, response) => {
    const word = new URL(request.url ?? '', 'http://pages').search.slice(1)
    const opening = this.#opening.get(word)
    if (!opening) return void response.writeHead(404).end()
    await opening.window
    this.#opening.delete(word)
    response.writeHead(302, { location: opening.url, 'cache-control': 'no-store' }).end()
  }

  async close(): Promise<void> {
    this.#isClosed = true
    await Promise.all([...this.#browsers].map(endBrowser))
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
      const attaching = owner ? this.#onFrame(owner, sessionId) : this.#onPage(pipe, sessionId, targetInfo)
      attaching.catch(() => {
        // The page went away again.
      })
    } else if (method === 'Target.detachedFromTarget') {
      const closed = this.#bySession.get(params.sessionId as string)
      if (closed) this.#drop(closed)
      this.#byFrameSession.delete(params.sessionId as string)
    } else if (frameOwner) {
      if (method === 'Runtime.bindingCalled') frameOwner.onFrameMessage(params.payload as string)
    } else window?.onEvent(event)
  }

  async #onPage(pipe: DebuggerPipe, session: string, { targetId, url }: TargetInfo): Promise<void> {
    const opening = this.#opening.get(url.split('?')[1] ?? '')
    if (!opening) {
      if (url.startsWith('devtools:')) await pipe.send('Runtime.runIfWaitingForDebugger', {}, session)
      // The browser's own shortcuts and pop-ups of frames would open it beside the app.
      else await pipe.send('Target.closeTarget', { targetId })
      return
    }
    const { host, pageScript, keepsBrowserMenu } = this.#options
    const boot: PageBoot = {
      windowId: ++this.#lastId,
      origin: host.origin,
      key: randomBytes(16).toString('hex'),
      receiver: `_${randomBytes(16).toString('hex')}`,
      keepsBrowserMenu,
    }
    const target = { debugger: pipe, session, targetId }
    const window = new BrowserWindow(boot.windowId, target, boot.key, boot.receiver, opening.url, host)
    this.#bySession.set(session, window)
    const patterns = [
      { urlPattern: '*', resourceType: 'Document' },
      ...[...host.schemes.keys()].map((scheme) => ({ urlPattern: `${scheme}:*` })),
    ]
    await Promise.all([
      pipe.send('Runtime.enable', {}, session),
      pipe.send('Page.enable', {}, session),
      pipe.send('Fetch.enable', { patterns }, session),
      pipe.send('Target.setAutoAttach', attachTo('iframe'), session),
      installScript(pipe, session, pageScript, boot),
    ])
    // A running browser ignores the size that a later command asks for.
    window.setBounds(opening.size)
    await pipe.send('Runtime.runIfWaitingForDebugger', {}, session)
    opening.attached(window)
  }

  /** A frame in a process of its own gets the script too, which there only guards the keys. */
  async #onFrame(owner: BrowserWindow, session: string): Promise<void> {
    const pipe = owner.target.debugger
    this.#byFrameSession.set(session, owner)
    await Promise.all([
      pipe.send('Runtime.enable', {}, session),
      pipe.send('Page.enable', {}, session),
      pipe.send('Target.setAutoAttach', attachTo('iframe'), session),
      installScript(pipe, session, this.#options.pageScript, null),
    ])
    await pipe.send('Runtime.runIfWaitingForDebugger', {}, session)
  }

  #drop(window: BrowserWindow): void {
    this.#bySession.delete(window.target.session)
    window.closed()
  }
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
