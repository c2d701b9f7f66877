import { randomBytes } from 'node:crypto'
import type { ServerResponse } from 'node:http'
import { endBrowser, startOnlyBrowser, type BrowserCommand, type BrowserProcess } from './browser-process'
import type { DebuggerEvent, DebuggerPipe } from './debugger-pipe'
import type { Route } from './page-server'
import type { Pane, PaneInput } from './shell-types'

const PICTURE = { format: 'jpeg', quality: 75 }
const START_SIZE = { width: 800, height: 600 }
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

  constructor(command: () => BrowserCommand, picturesUrl: string) {
    this.#command = command
    this.#picturesUrl = picturesUrl
  }

  async open(id: string): Promise<Pane> {
    const { debugger: pipe } = await (this.#browser ??= this.#start())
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
    this.#panes.set(key, pane)
    pane.onClosed(() => {
      this.#panes.delete(key)
      if (this.#panes.size === 0) void this.close()
    })
    await pane.protocol('Page.enable')
    pane.resize(START_SIZE.width, START_SIZE.height)
    return pane
  }

  /** Ends every pane. */
  async close(): Promise<void> {
    const browser = await this.#browser?.catch(() => undefined)
    this.#browser = undefined
    if (browser) await endBrowser(browser)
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

  async #start(): Promise<BrowserProcess> {
    const command = this.#command()
    const flags = [...command.flags, '--headless=new']
    const browser = await startOnlyBrowser({ ...command, flags }, ({ debugger: pipe }) =>
      pipe.send('Browser.getVersion'),
    )
    void browser.ended.then(() => {
      this.#browser = undefined
    })
    return browser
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
    else if (this.#viewers.size === 1) this.#startPictures().catch(() => {})
  }

  async #startPictures(): Promise<void> {
    await this.protocol('Page.startScreencast', PICTURE)
    // A page at rest gives no picture until something in it changes.
    const { data } = (await this.protocol('Page.captureScreenshot', PICTURE)) as { data: string }
    if (!this.#picture) await this.#showPicture(data)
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
