import { randomBytes } from 'node:crypto'
import type { ServerResponse } from 'node:http'
import { endBrowser, startOnlyBrowser, type BrowserCommand, type BrowserProcess } from './browser-process'
import type { DebuggerEvent, DebuggerPipe } from './debugger-pipe'
import type { Route } from './page-server'
import type { Pane, PaneInput } from './shell-types'

const PICTURE = { format: 'jpeg', quality: 75 }
const START_SIZE = { width: 800, height: 600 }
const BOUNDARY = 'picture'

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
    const { targetId } = await pipe.send<{ targetId: string }>('Target.createTarget', { url: 'about:blank' })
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
    response.write(`--${BOUNDARY}\r\n`)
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

  /** Pictures are made only while somebody looks. A new viewer makes the browser begin with a whole one. */
  show(viewer: ServerResponse): void {
    this.#viewers.add(viewer)
    this.#try('Page.stopScreencast')
    this.#try('Page.startScreencast', PICTURE)
    viewer.once('close', () => {
      this.#viewers.delete(viewer)
      if (this.#viewers.size === 0) this.#try('Page.stopScreencast')
    })
  }

  #onEvent({ method, params, session }: DebuggerEvent): void {
    if (method === 'Target.detachedFromTarget' && params.sessionId === this.#target.session) this.#closed()
    if (session !== this.#target.session) return
    if (method !== 'Page.screencastFrame') {
      for (const listener of this.#protocolListeners) listener(method, params)
      return
    }
    const picture = Buffer.from(params.data as string, 'base64')
    for (const viewer of this.#viewers) sendPicture(viewer, picture)
    this.#try('Page.screencastFrameAck', { sessionId: params.sessionId })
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

function sendPicture(viewer: ServerResponse, picture: Buffer): void {
  viewer.write(`content-type: image/jpeg\r\ncontent-length: ${picture.length}\r\n\r\n`)
  viewer.write(picture)
  viewer.write(`\r\n--${BOUNDARY}\r\n`)
}
