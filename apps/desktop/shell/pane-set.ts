import { waitAtMost } from '@lumet/core/time-limit'
import { randomBytes } from 'node:crypto'
import { setTimeout as sleep } from 'node:timers/promises'
import { endBrowser, startOnlyBrowser, type BrowserCommand, type BrowserProcess } from './browser-process'
import { BrowserPane, type PaneTarget, type WindowWish } from './browser-pane'
import type { DebuggerEvent, DebuggerPipe } from './debugger-pipe'
import { mayOpen } from './pane-address'
import { PaneDownloads } from './pane-downloads'
import { beginPictures } from './pane-pictures'
import type { Route } from './page-server'
import { readSessionCookies, restoreCookies } from './session-cookies'
import type { Pane, PaneDownload, PaneHost } from './shell-types'

const MAX_DENSITY = 3
const START_SIZE = { width: 1200, height: 800 }
const ATTACH_TO_PAGES = {
  autoAttach: true,
  waitForDebuggerOnStart: true,
  flatten: true,
  filter: [{ type: 'page' }],
}
/** The page's process tells of a new window apart from the browser's. */
const WISH_ATTEMPTS = 20
const WISH_DELAY_MS = 10
/** Not every page asks for something. */
const REFUSAL_MS = 1000
/** Most files have come by then. */
const CANCEL_DELAY_MS = 1000

export const PANE_PATH = '/pane'

interface PageAttached {
  sessionId: string
  targetInfo: { targetId: string; openerId?: string; url: string }
}

/** Owns the browser that the panes run in: it starts with the first pane and ends with the last. */
export class PaneSet {
  readonly #command: () => BrowserCommand
  readonly #port: string
  readonly #downloads: PaneDownloads
  readonly #panes = new Map<string, BrowserPane>()
  /** Sessions of new pages that nobody has taken yet. */
  readonly #attached = new Map<string, string>()
  #browser: Promise<BrowserProcess> | undefined
  #ending: Promise<void> | undefined
  #restarting = Promise.resolve()
  /** Many sites forget a user whose browser has ended. For the user, that is only when the app does. */
  #logins: object[] = []
  /** Of the panes that are open, and of those that are about to be. */
  #count = 0
  #lastHost = 0

  constructor(command: () => BrowserCommand, pagesOrigin: string, downloadsFolder: string) {
    this.#command = command
    this.#downloads = new PaneDownloads(downloadsFolder)
    this.#port = new URL(pagesOrigin).port
  }

  async open(host: PaneHost): Promise<Pane> {
    this.#count++
    const target = await this.#openPage().catch((error) => {
      this.#oneLess()
      throw error
    })
    return this.#add(target, host)
  }

  /** Ends every pane, and waits for a browser that is ending already. */
  async close(): Promise<void> {
    const browser = this.#browser
    this.#browser = undefined
    if (browser)
      this.#ending = browser.then(
        (running) => this.#end(running),
        () => {},
      )
    await this.#ending
  }

  async #end(browser: BrowserProcess): Promise<void> {
    this.#logins = await readSessionCookies(browser.debugger)
    await endBrowser(browser)
  }

  /** For flags that have changed: each pane goes on with its page in the next browser. */
  restart(): Promise<void> {
    return (this.#restarting = this.#restarting.then(() => this.#restart()))
  }

  async #restart(): Promise<void> {
    if (!this.#browser) return
    const panes = await Promise.all(
      [...this.#panes.values()].map(async (pane) => ({ pane, url: await pane.leaveBrowser() })),
    )
    await this.close()
    const move = async ({ pane, url }: (typeof panes)[number]): Promise<void> => {
      try {
        await pane.moveTo(await this.#openPage(), url)
      } catch {
        pane.giveUp()
      }
    }
    await Promise.all(panes.map(move))
  }

  pictureRoute: Route = (request, response, key) => {
    const pane = this.#panes.get(key)
    if (!pane) return void response.writeHead(404).end()
    beginPictures(response)
    const density = Number(new URL(request.url!, 'http://pane').searchParams.get('density')) || 1
    pane.show(response, Math.min(density, MAX_DENSITY))
  }

  async #openPage(): Promise<PaneTarget> {
    const { debugger: pipe } = await this.#running()
    // Only the front page of a window is drawn.
    const page = { url: 'about:blank', newWindow: true }
    const { targetId } = await pipe.send<{ targetId: string }>('Target.createTarget', page)
    const session = this.#attached.get(targetId)
    if (!session) throw new Error('The browser has opened no page.')
    this.#attached.delete(targetId)
    return { pipe, targetId, session }
  }

  /** The pane counts until it closes. */
  async #add(target: PaneTarget, host: PaneHost): Promise<BrowserPane> {
    const key = randomBytes(16).toString('hex')
    // Browsers open few connections to one host, and a live picture keeps its own.
    const pictures = `http://pane${++this.#lastHost}.localhost:${this.#port}${PANE_PATH}`
    const pane = new BrowserPane(target, host, `${pictures}/${key}`)
    this.#panes.set(key, pane)
    pane.onClosed(() => {
      this.#panes.delete(key)
      this.#oneLess()
    })
    try {
      await pane.prepare(START_SIZE)
      return pane
    } catch (error) {
      pane.close()
      throw error
    }
  }

  /** Pages wait with their scripts until they are attached to, so that none escapes. */
  #onPage(pipe: DebuggerPipe, { sessionId, targetInfo }: PageAttached): void {
    const { targetId, openerId } = targetInfo
    const opener = [...this.#panes.values()].find(({ target }) => target.targetId === openerId)
    if (!opener) return void this.#attached.set(targetId, sessionId)
    this.#onOpened(opener, { pipe, targetId, session: sessionId }).catch(() => {
      // It has closed again already.
    })
  }

  /** A window with a size of its own becomes a pane; any other page opens in its opener's place. */
  async #onOpened(opener: BrowserPane, target: PaneTarget): Promise<void> {
    const wish = await findWish(opener)
    const isAllowed = !wish?.url || (await mayOpen(wish.url, opener.host.allowFile))
    if (wish?.size && isAllowed) {
      this.#count++
      return opener.host.onPopup(await this.#add(target, opener.host), wish.size)
    }
    void closeUnseen(target)
    // Not by the pane, which would take it for an act of the user's.
    const { pipe: own, session: page } = opener.target
    if (wish?.url && isAllowed) own.send('Page.navigate', { url: wish.url }, page).catch(() => {})
  }

  /** One file an act of the user's or the agent's: a page could fill the folder. */
  #onDownload(pipe: DebuggerPipe, params: Record<string, unknown>): void {
    const pane = [...this.#panes.values()].find((each) => each.hasFrame(params.frameId as string))
    const mayKeep = (download: PaneDownload) =>
      pane?.takeAct() ? Promise.resolve(true) : (pane?.host.mayDownload?.(download) ?? Promise.resolve(false))
    void this.#downloads
      .begin(params, (download) => pane?.host.onDownload?.(download), mayKeep)
      .then(async (isKept) => {
        if (isKept) return
        // To cancel one whose last bytes have just come can end the next download in its place. Once there, it is deleted.
        await sleep(CANCEL_DELAY_MS)
        await pipe.send('Browser.cancelDownload', { guid: params.guid })
      })
      .catch(() => {
        // It has ended already.
      })
  }

  #oneLess(): void {
    this.#count--
    if (this.#count === 0) void this.close()
  }

  #running(): Promise<BrowserProcess> {
    if (this.#browser) return this.#browser
    const { flags, ...command } = this.#command()
    const start = () =>
      startOnlyBrowser({ ...command, flags: [...flags, '--headless=new'] }, (browser) =>
        this.#connect(browser.debugger),
      )
    // It goes on with the logins of the one before.
    const starting = (this.#ending ?? Promise.resolve()).then(start)
    const forget = () => {
      if (this.#browser === starting) this.#browser = undefined
    }
    starting.then(({ ended }) => ended).then(forget, forget)
    return (this.#browser = starting)
  }

  async #connect(pipe: DebuggerPipe): Promise<void> {
    pipe.onEvent(({ method, params, session }: DebuggerEvent) => {
      if (session) return
      if (method === 'Target.attachedToTarget') this.#onPage(pipe, params as unknown as PageAttached)
      else if (method === 'Browser.downloadWillBegin') this.#onDownload(pipe, params)
      else if (method === 'Browser.downloadProgress') {
        this.#downloads.progress(params).catch(() => {
          // The file was taken away meanwhile.
        })
      }
    })
    const downloadPath = this.#downloads.folder
    await Promise.all([
      restoreCookies(pipe, this.#logins),
      pipe.send('Target.setAutoAttach', ATTACH_TO_PAGES),
      // Nobody could answer a page that asks for the camera, the place or what was copied. Its buttons may copy.
      pipe.send('Browser.grantPermissions', { permissions: ['clipboardSanitizedWrite'] }),
      pipe.send('Browser.setDownloadBehavior', {
        behavior: 'allowAndName',
        downloadPath,
        eventsEnabled: true,
      }),
    ])
  }
}

async function findWish(opener: BrowserPane): Promise<WindowWish | undefined> {
  for (let attempt = 0; attempt < WISH_ATTEMPTS; attempt++) {
    const wish = opener.takeWish()
    if (wish) return wish
    await sleep(WISH_DELAY_MS)
  }
  return undefined
}

/** Closes a page that waits with its scripts. What it asks for is refused, and so not loaded twice. */
async function closeUnseen({ pipe, targetId, session }: PaneTarget): Promise<void> {
  let stopListening = () => {}
  const refused = new Promise((resolve) => {
    stopListening = pipe.onEvent(({ method, params, session: asking }) => {
      if (asking !== session || method !== 'Fetch.requestPaused') return
      const refusal = { requestId: params.requestId, errorReason: 'Aborted' }
      pipe.send('Fetch.failRequest', refusal, session).then(resolve, resolve)
    })
  })
  const steps = ['Fetch.enable', 'Runtime.runIfWaitingForDebugger']
  // It shares the opener's process, which would wait with it for ever if it closed without having begun.
  await Promise.allSettled(steps.map((method) => pipe.send(method, {}, session)))
  // A page that closes lets go of what is held back.
  await waitAtMost(refused, REFUSAL_MS)
  stopListening()
  await pipe.send('Target.closeTarget', { targetId }).catch(() => {})
}
