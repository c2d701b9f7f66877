import { randomBytes } from 'node:crypto'
import type { ServerResponse } from 'node:http'
import { setTimeout as sleep } from 'node:timers/promises'
import { endBrowser, startOnlyBrowser, type BrowserCommand, type BrowserProcess } from './browser-process'
import type { DebuggerEvent, DebuggerPipe } from './debugger-pipe'
import type { Route } from './page-server'
import type { Pane, PaneInput } from './shell-types'

const PICTURE = { format: 'jpeg', quality: 75 }
const START_SIZE = { width: 800, height: 600 }
const RETRY_DELAY_MS = 50
const BOUNDARY = 'picture'
/** Browsers show a picture once the next one's head has arrived: so it is sent right behind each. */
const PICTURE_HEAD = `--${BOUNDARY}\r\ncontent-type: image/jpeg\r\n\r\n`

export const PANE_PATH = '/pane'

/** Owns the browser that the panes run in: it starts with the first pane and ends with the last. */
export class PaneSet {
  readonly #command: () => BrowserCommand
  readonly #picturesUrl: string
  readonly #panes = new Map<string, BrowserPane>()
  #browser: Promise<BrowserProcess> | undefined
  /** Of the panes that are open, and of those that are about to be. */
  #count = 0

  constructor(command: () => BrowserCommand, picturesUrl: string) {
    this.#command = command
    this.#picturesUrl = picturesUrl
  }

  async open(id: string): Promise<Pane> {
    this.#count++
    try {
      return await this.#openIn(await this.#running(), id)
    } catch (error) {
      this.#oneLess()
      throw error
    }
  }

  /** Ends every pane. */
  async close(): Promise<void> {
    const browser = this.#browser
    this.#browser = undefined
    const running = await browser?.catch(() => undefined)
    if (running) await endBrowser(running)
  }

  pictureRoute: Route = (_request, response, key) => {
    const pane = this.#panes.get(key)
    if (!pane) return void response.writeHead(404).end()
    response.writeHead(200, {
      'content-type': `multipart/x-mixed-replace; boundary=${BOUNDARY}`,
      'cache-control': 'no-store',
    })
    response.write(PICTURE_HEAD)
    pane.show(response)
  }

  async #openIn({ debugger: pipe }: BrowserProcess, id: string): Promise<Pane> {
    const { targetId } = await pipe.send<{ targetId: string }>('Target.createTarget', {
      url: 'about:blank',
      // Only the front page of a window is drawn.
      newWindow: true,
    })
    const { sessionId } = await pipe.send<{ sessionId: string }>('Target.attachToTarget', {
      targetId,
      flatten: true,
    })
    const key = randomBytes(16).toString('hex')
    const pane = new BrowserPane(id, { pipe, targetId, session: sessionId }, `${this.#picturesUrl}/${key}`)
    await pane.protocol('Page.enable')
    this.#panes.set(key, pane)
    pane.onClosed(() => {
      this.#panes.delete(key)
      this.#oneLess()
    })
    pane.resize(START_SIZE.width, START_SIZE.height)
    return pane
  }

  #oneLess(): void {
    this.#count--
    if (this.#count === 0) void this.close()
  }

  #running(): Promise<BrowserProcess> {
    if (this.#browser) return this.#browser
    const { flags, ...command } = this.#command()
    const starting = startOnlyBrowser({ ...command, flags: [...flags, '--headless=new'] }, (browser) =>
      browser.debugger.send('Browser.getVersion'),
    )
    const forget = () => {
      if (this.#browser === starting) this.#browser = undefined
    }
    starting.then(({ ended }) => ended).then(forget, forget)
    return (this.#browser = starting)
  }
}

interface PaneTarget {
  pipe: DebuggerPipe
  targetId: string
  session: string
}

class BrowserPane implements Pane {
  readonly #target: PaneTarget
  readonly #viewers = new Set<ServerResponse>()
  readonly #protocolListeners = new Set<(method: string, params: Record<string, unknown>) => void>()
  readonly #closeListeners = new Set<() => void>()
  readonly #stopListening: () => void
  #picture: Buffer | undefined
  #isOpen = true

  constructor(
    readonly id: string,
    target: PaneTarget,
    readonly pictureUrl: string,
  ) {
    this.#target = target
    this.#stopListening = target.pipe.onEvent((event) => this.#onEvent(event))
    void target.pipe.closed.then(() => this.#closed())
  }

  protocol(method: string, params?: object): Promise<unknown> {
    return this.#target.pipe.send(method, params, this.#target.session)
  }

  resize(width: number, height: number): void {
    this.#try('Emulation.setDeviceMetricsOverride', { width, height, deviceScaleFactor: 1, mobile: false })
  }

  input(event: PaneInput): void {
    this.#try('key' in event ? 'Input.dispatchKeyEvent' : 'Input.dispatchMouseEvent', event)
  }

  onProtocolEvent(listener: (method: string, params: Record<string, unknown>) => void): () => void {
    this.#protocolListeners.add(listener)
    return () => this.#protocolListeners.delete(listener)
  }

  onClosed(listener: () => void): () => void {
    this.#closeListeners.add(listener)
    return () => this.#closeListeners.delete(listener)
  }

  close(): void {
    const { pipe, targetId } = this.#target
    pipe.send('Target.closeTarget', { targetId }).catch(() => {})
  }

  /** Pictures are made only while somebody looks. */
  show(viewer: ServerResponse): void {
    this.#viewers.add(viewer)
    viewer.once('close', () => {
      this.#viewers.delete(viewer)
      if (this.#viewers.size > 0) return
      this.#try('Page.stopScreencast')
      this.#picture = undefined
    })
    if (this.#picture) void sendPicture(viewer, this.#picture)
    else if (this.#viewers.size === 1) void this.#startPictures()
  }

  async #startPictures(): Promise<void> {
    try {
      await this.protocol('Page.startScreencast', PICTURE)
      // A page at rest gives no picture until something in it changes.
      const { data } = (await this.protocol('Page.captureScreenshot', PICTURE)) as { data: string }
      if (!this.#picture) await this.#showPicture(data)
    } catch {
      // While one page takes another's place, there is none to show.
      await sleep(RETRY_DELAY_MS)
      if (this.#isOpen && this.#viewers.size > 0) await this.#startPictures()
    }
  }

  async #showPicture(data: string): Promise<void> {
    const picture = (this.#picture = Buffer.from(data, 'base64'))
    await Promise.all([...this.#viewers].map((viewer) => sendPicture(viewer, picture)))
  }

  #onEvent({ method, params, session }: DebuggerEvent): void {
    if (method === 'Target.detachedFromTarget' && params.sessionId === this.#target.session) this.#closed()
    if (session !== this.#target.session) return
    if (method !== 'Page.screencastFrame') {
      for (const listener of this.#protocolListeners) listener(method, params)
      return
    }
    // The browser waits with the next picture until this one is through.
    void this.#showPicture(params.data as string).then(() =>
      this.#try('Page.screencastFrameAck', { sessionId: params.sessionId }),
    )
  }

  #closed(): void {
    if (!this.#isOpen) return
    this.#isOpen = false
    this.#stopListening()
    for (const viewer of this.#viewers) viewer.end()
    for (const listener of this.#closeListeners) listener()
  }

  /** For what can only fail because the pane has closed meanwhile. */
  #try(method: string, params?: object): void {
    this.protocol(method, params).catch(() => {})
  }
}

/** Resolves when the viewer can take another one. */
async function sendPicture(viewer: ServerResponse, picture: Buffer): Promise<void> {
  viewer.write(picture)
  if (viewer.write(`\r\n${PICTURE_HEAD}`) || viewer.destroyed) return
  await new Promise((resolve) => viewer.once('drain', resolve).once('close', resolve))
}
