import type { ServerResponse } from 'node:http'
import { setTimeout as sleep } from 'node:timers/promises'
import { isScriptTarget, WITHIN_PAGE } from './auto-attach'
import type { DebuggerEvent, DebuggerPipe } from './debugger-pipe'
import { mayOpen } from './pane-address'
import { sendPicture } from './pane-pictures'
import {
  DRAW_FOR_PICTURES,
  KEEP_INSIDE,
  NEWS_BINDING,
  OPEN_LINKS_HERE,
  POINTER_BINDING,
  TELL_POINTER,
  WATCH_TITLE,
} from './pane-scripts'
import { DRAW_PICKERS, PASS_ON_PICKERS } from './pickers/picker-script'
import type { Pane, PaneHost, PaneInput } from './shell-types'

const PICTURE = { format: 'jpeg', quality: 75 }
const RETRY_DELAY_MS = 50
/** Longer than a field's caret is hidden when it blinks. */
const REST_MS = 700
/** After the last of many changes of size, as when the user drags the pane's edge. */
const SETTLE_MS = 100
/**
 * Between two pictures of a page that moves: while the user works in it, and while they may be writing beside it, which
 * must not suffer. The first picture after a rest never waits.
 */
const INTERVAL_MS = { inUse: 33, beside: 80 }
const IN_USE_MS = 2000
const DEFAULT_POPUP = { width: 800, height: 600 }
const GUARD_WORLD = 'pane-guard'

export interface PaneTarget {
  pipe: DebuggerPipe
  targetId: string
  session: string
}

/** A window that the page is about to open. */
export interface WindowWish {
  url: string
  /** None for a page that can take the place of its opener. */
  size?: { width: number; height: number }
}

interface ScreencastFrame {
  data: string
  metadata: { deviceWidth: number; deviceHeight: number }
  sessionId: number
}

type ProtocolListener = (method: string, params: Record<string, unknown>, frameId?: string) => void

/** What a page's scripts read, by `fetch` too. It may need a login like any page. */
const READING = 'XHR'

interface PausedRequest {
  requestId: string
  resourceType: string
  request: { url: string }
  responseStatusCode?: number
  responseHeaders?: { name: string; value: string }[]
}

interface SignInRequest {
  requestId: string
  resourceType: string
  authChallenge: { origin: string }
}

/** A page, with those of its frames that run in processes of their own. */
export class BrowserPane implements Pane {
  /** Another one once its browser was started anew. */
  target!: PaneTarget
  readonly host: PaneHost
  readonly #viewers = new Set<ServerResponse>()
  readonly #protocolListeners = new Set<ProtocolListener>()
  readonly #closeListeners = new Set<() => void>()
  #stopListening = (): void => {}
  /** The frames' sessions, and the frame that each is of. */
  readonly #frames = new Map<string, string>()
  /** The frames in the page's own process. */
  readonly #innerFrames = new Set<string>()
  readonly #domains = new Set(['Page', 'Runtime'])
  readonly #wishes: WindowWish[] = []
  #picture: Buffer | undefined
  /** What the browser sent last, which has one pixel for each of the page's. */
  #frame = ''
  #size = { width: 0, height: 0 }
  /** How many pixels the screen has for each. */
  #density = 1
  #rest: NodeJS.Timeout | undefined
  #settling: NodeJS.Timeout | undefined
  #sharpening: Promise<void> | undefined
  #drag: { data: object; hasEntered: boolean } | undefined
  #lastInput = 0
  #acts = 0
  #servedActs = 0
  #isOpen = true
  #isMoving = false

  constructor(
    target: PaneTarget,
    host: PaneHost,
    readonly pictureUrl: string,
  ) {
    this.host = host
    this.#workIn(target)
  }

  #workIn(target: PaneTarget): void {
    this.target = target
    this.#stopListening = target.pipe.onEvent((event) => this.#onEvent(event))
    void target.pipe.closed.then(() => {
      if (this.target === target && !this.#isMoving) this.#closed()
    })
  }

  /** Before its browser ends, though the pane goes on. Gives the address that it has then to come back to. */
  async leaveBrowser(): Promise<string | undefined> {
    this.#isMoving = true
    const history = this.protocol<{ currentIndex: number; entries: { url: string }[] }>(
      'Page.getNavigationHistory',
    )
    const { entries, currentIndex } = await history.catch(() => ({ entries: [], currentIndex: 0 }))
    this.#stopListening()
    return entries[currentIndex]?.url
  }

  /** Nobody who holds the pane or looks at it has to know. */
  async moveTo(target: PaneTarget, url: string | undefined): Promise<void> {
    this.#frames.clear()
    this.#innerFrames.clear()
    this.#wishes.length = 0
    this.#drag = undefined
    this.#picture = undefined
    this.#workIn(target)
    this.#isMoving = false
    await this.prepare(this.#size)
    if (url) this.#try('Page.navigate', { url })
    if (this.#viewers.size > 0) void this.#startPictures()
  }

  /** It could not move. */
  giveUp(): void {
    this.#closed()
  }

  /** Before it, the page's scripts don't run yet. */
  async prepare(size: { width: number; height: number }): Promise<void> {
    this.resize(size.width, size.height)
    this.#try('Input.setInterceptDrags', { enabled: true })
    // Several panes can be worked in at once.
    this.#try('Emulation.setFocusEmulationEnabled', { enabled: true })
    await this.#prepareFrame(this.target.session)
  }

  get acts(): number {
    return this.#acts
  }

  noteAct(): void {
    this.#acts++
  }

  /** Whether somebody has done something since the last time. */
  takeAct(): boolean {
    const isNew = this.#acts > this.#servedActs
    this.#servedActs = this.#acts
    return isNew
  }

  protocol<Result = unknown>(method: string, params?: object, frameId?: string): Promise<Result> {
    if (method.startsWith('Page.navigate')) this.noteAct()
    const [session] = [...this.#frames].find(([, id]) => id === frameId) ?? [this.target.session]
    const ask = () => this.target.pipe.send<Result>(method, params, session)
    return method === 'Page.captureScreenshot' ? this.#capture(ask) : ask()
  }

  /** The browser gives no answer when another page comes meanwhile. Then it is asked again. */
  async #capture<Result>(ask: () => Promise<Result>): Promise<Result> {
    let stopListening = () => {}
    const answer = new Promise<Result>((resolve, reject) => {
      const begin = () => void this.#keepSize(ask()).then(resolve, reject)
      stopListening = this.onProtocolEvent((method, { frame }, frameId) => {
        const isPage = !frameId && !(frame as { parentId?: string } | undefined)?.parentId
        if (method === 'Page.frameNavigated' && isPage) begin()
      })
      begin()
    })
    return answer.finally(stopListening)
  }

  /** After a picture the browser gives the page back the size from before it, though it may have another one since. */
  async #keepSize<Result>(picture: Promise<Result>): Promise<Result> {
    const size = this.#size
    try {
      return await picture
    } finally {
      if (size !== this.#size) this.resize(this.#size.width, this.#size.height)
    }
  }

  get frameIds(): string[] {
    return [...this.#frames.values()]
  }

  hasFrame(frameId: string): boolean {
    return (
      frameId === this.target.targetId || this.frameIds.includes(frameId) || this.#innerFrames.has(frameId)
    )
  }

  async enable(domain: string): Promise<void> {
    if (this.#domains.has(domain)) return
    this.#domains.add(domain)
    const sessions = [this.target.session, ...this.#frames.keys()]
    await Promise.all(sessions.map((session) => this.target.pipe.send(`${domain}.enable`, {}, session)))
  }

  resize(width: number, height: number): void {
    this.#size = { width, height }
    this.#try('Emulation.setDeviceMetricsOverride', { width, height, deviceScaleFactor: 1, mobile: false })
    clearTimeout(this.#settling)
    // When the size changes twice in a moment, the browser sends no picture of the second one.
    if (this.#viewers.size > 0) this.#settling = setTimeout(() => void this.#startPictures(), SETTLE_MS)
  }

  async input(event: PaneInput): Promise<void> {
    this.#lastInput = Date.now()
    if (!('type' in event) || !/^(mouseMoved|mouseReleased|mouseWheel|keyUp)$/.test(event.type))
      this.noteAct()
    // The page's places are others meanwhile.
    await this.#sharpening
    if ('insert' in event) await this.protocol('Input.insertText', { text: event.insert })
    else if ('compose' in event) {
      const { length } = event.compose
      const composition = { text: event.compose, selectionStart: length, selectionEnd: length }
      await this.protocol('Input.imeSetComposition', composition)
    } else if ('key' in event) await this.protocol('Input.dispatchKeyEvent', event)
    else if (!this.#drag || event.type === 'mouseWheel') {
      await this.protocol('Input.dispatchMouseEvent', event)
    } else await this.#moveDragged(event)
  }

  onProtocolEvent(listener: ProtocolListener): () => void {
    this.#protocolListeners.add(listener)
    return () => this.#protocolListeners.delete(listener)
  }

  onClosed(listener: () => void): () => void {
    this.#closeListeners.add(listener)
    return () => this.#closeListeners.delete(listener)
  }

  close(): void {
    const { pipe, targetId } = this.target
    pipe.send('Target.closeTarget', { targetId }).catch(() => {})
  }

  /** The oldest that has not been taken yet. */
  takeWish(): WindowWish | undefined {
    return this.#wishes.shift()
  }

  /** Pictures are made only while somebody looks. */
  show(viewer: ServerResponse, density: number): void {
    this.#viewers.add(viewer)
    this.#density = density
    viewer.once('close', () => {
      this.#viewers.delete(viewer)
      if (this.#viewers.size > 0) return
      this.#stopTimers()
      this.#try('Page.stopScreencast')
      this.#picture = undefined
    })
    if (this.#picture) void sendPicture(viewer, this.#picture)
    else if (this.#viewers.size === 1) void this.#startPictures()
  }

  async #startPictures(): Promise<void> {
    try {
      // Where they run already, they can't be started.
      await this.protocol('Page.stopScreencast')
      await this.protocol('Page.startScreencast', PICTURE)
      // A page at rest gives no picture until something in it changes.
      await this.#takePicture()
      this.#sharpenAtRest()
    } catch {
      // While one page takes another's place, there is none to show.
      await sleep(RETRY_DELAY_MS)
      if (this.#isOpen && this.#viewers.size > 0) await this.#startPictures()
    }
  }

  /** For what the browser doesn't send by itself. */
  async #takePicture(clip?: object): Promise<void> {
    const frame = this.#frame
    const { data } = await this.protocol<{ data: string }>('Page.captureScreenshot', { ...PICTURE, clip })
    if (frame === this.#frame) await this.#showPicture(data)
  }

  /** The browser waits with the next picture until this one is through. */
  async #onPicture({ data, metadata, sessionId }: ScreencastFrame): Promise<void> {
    // A sharp picture makes the page larger for a moment, and then as it was.
    const isOfSize = metadata.deviceWidth === this.#size.width && metadata.deviceHeight === this.#size.height
    if (!isOfSize || (this.#density > 1 && data === this.#frame)) {
      return this.#try('Page.screencastFrameAck', { sessionId })
    }
    this.#frame = data
    this.#sharpenAtRest()
    const interval = Date.now() - this.#lastInput < IN_USE_MS ? INTERVAL_MS.inUse : INTERVAL_MS.beside
    await Promise.all([this.#showPicture(data), sleep(interval)])
    this.#try('Page.screencastFrameAck', { sessionId })
  }

  /** Moving pictures are soft on a screen with more pixels than the page has. */
  #sharpenAtRest(): void {
    clearTimeout(this.#rest)
    if (this.#density <= 1) return
    this.#rest = setTimeout(() => {
      this.#sharpening = this.#sharpen().catch(() => {
        // Another page comes, and with it the next picture.
      })
    }, REST_MS)
  }

  async #sharpen(): Promise<void> {
    const { cssVisualViewport: view } = await this.protocol<{
      cssVisualViewport: { pageX: number; pageY: number }
    }>('Page.getLayoutMetrics')
    const clip = { x: view.pageX, y: view.pageY, ...this.#size, scale: this.#density }
    await this.#takePicture(clip)
  }

  async #showPicture(data: string): Promise<void> {
    const picture = (this.#picture = Buffer.from(data, 'base64'))
    await Promise.all([...this.#viewers].map((viewer) => sendPicture(viewer, picture)))
  }

  /** The browser hands over what is dragged, and has to be told where it goes. */
  async #moveDragged({ type, x, y, modifiers }: { type: string; x: number; y: number; modifiers?: number }) {
    const drag = this.#drag!
    const place = { x, y, modifiers, data: drag.data }
    const step = drag.hasEntered ? 'dragOver' : 'dragEnter'
    drag.hasEntered = true
    await this.protocol('Input.dispatchDragEvent', { type: step, ...place })
    if (type !== 'mouseReleased') return
    this.#drag = undefined
    await this.protocol('Input.dispatchDragEvent', { type: 'drop', ...place })
    await this.protocol('Input.dispatchMouseEvent', { type, x, y, button: 'left', clickCount: 1 })
  }

  async #prepareFrame(session: string): Promise<void> {
    const send = (method: string, params: object = {}) => this.target.pipe.send(method, params, session)
    const documents = ['Request', 'Response'].map((requestStage) => ({
      urlPattern: '*',
      resourceType: 'Document',
      requestStage,
    }))
    const readings = { urlPattern: '*', resourceType: READING, requestStage: 'Request' }
    const script = {
      source: [KEEP_INSIDE, OPEN_LINKS_HERE, WATCH_TITLE, DRAW_FOR_PICTURES, TELL_POINTER, DRAW_PICKERS].join(
        '\n',
      ),
      worldName: GUARD_WORLD,
    }
    await Promise.all([
      ...[...this.#domains].map((domain) => send(`${domain}.enable`)),
      send('Fetch.enable', { patterns: [...documents, readings], handleAuthRequests: true }),
      send('Page.setInterceptFileChooserDialog', { enabled: true }),
      ...[NEWS_BINDING, POINTER_BINDING].map((name) =>
        send('Runtime.addBinding', { name, executionContextName: GUARD_WORLD }),
      ),
      send('Page.addScriptToEvaluateOnNewDocument', { ...script, runImmediately: true }),
      send('Page.addScriptToEvaluateOnNewDocument', { source: PASS_ON_PICKERS }),
      send('Target.setAutoAttach', WITHIN_PAGE),
      send('Runtime.runIfWaitingForDebugger'),
    ])
  }

  #onEvent({ method, params, session = '' }: DebuggerEvent): void {
    if (method === 'Target.detachedFromTarget') {
      if (params.sessionId === this.target.session) this.#closed()
      this.#frames.delete(params.sessionId as string)
    }
    const frameId = this.#frames.get(session)
    if (session !== this.target.session && !frameId) return
    if (method === 'Target.attachedToTarget') {
      const { sessionId, targetInfo } = params as {
        sessionId: string
        targetInfo: { targetId: string; type: string }
      }
      const isScript = isScriptTarget(targetInfo)
      if (!isScript) this.#frames.set(sessionId, targetInfo.targetId)
      const prepared = isScript
        ? this.target.pipe.send('Runtime.runIfWaitingForDebugger', {}, sessionId)
        : this.#prepareFrame(sessionId)
      prepared.catch(() => {
        // The frame went away again.
      })
    } else if (method === 'Fetch.requestPaused') {
      void this.#onRequest(params as unknown as PausedRequest, session)
    } else if (method === 'Fetch.authRequired') {
      void this.#onSignIn(params as unknown as SignInRequest, session)
    } else if (method === 'Input.dragIntercepted') {
      this.#drag = { data: params.data as object, hasEntered: false }
    } else if (method === 'Page.screencastFrame') {
      void this.#onPicture(params as unknown as ScreencastFrame)
    } else if (method === 'Runtime.bindingCalled') {
      const payload = params.payload as string
      if (params.name === POINTER_BINDING) this.#tell('pointerChanged', { pointer: payload }, frameId)
      else if (params.name !== NEWS_BINDING) this.#tell(method, params, frameId)
      else if (payload) this.host.onLink?.(payload)
      else this.#tell('titleChanged', {}, frameId)
    } else {
      if (method === 'Page.frameAttached') this.#innerFrames.add(params.frameId as string)
      else if (method === 'Page.windowOpen') {
        const { url, windowFeatures } = params as { url: string; windowFeatures: string[] }
        // A script fills an empty one itself, which it could not do once another page stands there.
        const isFilled = !url || url === 'about:blank'
        this.#wishes.push({ url, size: readSize(windowFeatures) ?? (isFilled ? DEFAULT_POPUP : undefined) })
      }
      this.#tell(method, params, frameId)
    }
  }

  #tell(method: string, params: Record<string, unknown>, frameId?: string): void {
    for (const listener of this.#protocolListeners) listener(method, params, frameId)
  }

  async #onRequest(paused: PausedRequest, session: string): Promise<void> {
    const isAllowed = paused.resourceType === READING || (await this.#mayGoOn(paused).catch(() => false))
    const [method, more] = isAllowed
      ? ['Fetch.continueRequest', {}]
      : ['Fetch.failRequest', { errorReason: 'Aborted' }]
    this.target.pipe.send(method, { requestId: paused.requestId, ...more }, session).catch(() => {
      // Another page has taken its place.
    })
  }

  /** The browser's own dialog would wait for ever, where nobody sees it. A script is told that it lacks a login. */
  async #onSignIn({ requestId, resourceType, authChallenge }: SignInRequest, session: string): Promise<void> {
    const mayAsk = resourceType !== READING
    const user = mayAsk && (await this.host.onSignIn?.(authChallenge.origin).catch(() => undefined))
    const authChallengeResponse = user
      ? { response: 'ProvideCredentials', ...user }
      : { response: 'CancelAuth' }
    const answer = { requestId, authChallengeResponse }
    this.target.pipe.send('Fetch.continueWithAuth', answer, session).catch(() => {
      // Another page has taken its place.
    })
  }

  /** Fails when the site leads to an address that is none. */
  async #mayGoOn({ request, responseStatusCode = 0, responseHeaders = [] }: PausedRequest): Promise<boolean> {
    const next = responseHeaders.find(({ name }) => name.toLowerCase() === 'location')?.value
    const isRedirect = responseStatusCode >= 300 && responseStatusCode < 400 && next
    const url = isRedirect ? new URL(next, request.url).href : request.url
    return mayOpen(url, this.host.allowFile)
  }

  #closed(): void {
    if (!this.#isOpen) return
    this.#isOpen = false
    this.#stopTimers()
    this.#stopListening()
    for (const viewer of this.#viewers) viewer.end()
    this.#viewers.clear()
    for (const listener of this.#closeListeners) listener()
  }

  #stopTimers(): void {
    clearTimeout(this.#rest)
    clearTimeout(this.#settling)
  }

  /** For what can only fail because the pane has closed meanwhile. */
  #try(method: string, params?: object): void {
    this.protocol(method, params).catch(() => {})
  }
}

function readSize(windowFeatures: string[]): { width: number; height: number } | undefined {
  const read = (name: string) =>
    Number(windowFeatures.find((one) => one.startsWith(`${name}=`))?.split('=')[1])
  const [width, height] = [read('width'), read('height')]
  return width || height
    ? { width: width || DEFAULT_POPUP.width, height: height || DEFAULT_POPUP.height }
    : undefined
}
