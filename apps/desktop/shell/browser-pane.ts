/*
 * Drives one web page over the debugger protocol and passes its news on to whoever holds the pane.
 * Commands go through protocol(), which picks the session of the page or of a frame in another
 * process; events come back through #onEvent, which answers paused requests, keeps track of
 * frames, drags and wished windows, and tells the listeners the rest. The pane can outlive its
 * browser: leaveBrowser() comes first, then moveTo() with a new target, or giveUp(). Its end is
 * told once, however it comes about.
 */
import type { ServerResponse } from 'node:http'
import { isScriptTarget, WITHIN_PAGE } from './auto-attach'
import type { DebuggerEvent, DebuggerPipe } from './debugger-pipe'
import { LivePicture, type ScreencastFrame } from './live-picture'
import {
  decideRequest,
  decideSignIn,
  HELD_BACK,
  type Decision,
  type PausedRequest,
  type SignInRequest,
} from './pane-requests'
import {
  COPY_BINDING,
  DRAW_FOR_PICTURES,
  KEEP_INSIDE,
  LEAVE_FULL_SCREEN,
  NEWS_BINDING,
  OFFER_PASTE,
  OPEN_LINKS_HERE,
  PASS_ON_COPIES,
  POINTER_BINDING,
  TELL_COPIES,
  TELL_POINTER,
  WATCH_TITLE,
} from './pane-scripts'
import { DRAW_PICKERS, PASS_ON_PICKERS } from './pickers/picker-script'
import type { Pane, PaneHost, PaneInput } from './shell-types'

/**
 * Fills in for a side that the page left out, and for both when a blank window is opened without a
 * size.
 */
const DEFAULT_POPUP = { width: 800, height: 600 }
/**
 * Ties the scripts of #prepareFrame to their bindings: both name this isolated world, so the
 * page's own scripts do not find the bindings among their globals.
 */
const GUARD_WORLD = 'pane-guard'

/**
 * The session addresses commands and events on the pipe. The target's id is also the id of the
 * page's top frame, on which hasFrame() relies.
 */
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

/**
 * The frame is given for news from a frame with its own session, and left out for the page's
 * session. Besides protocol events, listeners hear pointerChanged, copied and titleChanged, which
 * #onEvent makes up from binding calls.
 */
type ProtocolListener = (method: string, params: Record<string, unknown>, frameId?: string) => void

/** A page, with those of its frames that run in processes of their own. */
export class BrowserPane implements Pane {
  /** Another one once its browser was started anew. */
  target!: PaneTarget
  readonly host: PaneHost
  size = { width: 0, height: 0 }
  readonly #live = new LivePicture(this)
  readonly #protocolListeners = new Set<ProtocolListener>()
  readonly #closeListeners = new Set<() => void>()
  #stopListening = (): void => {}
  /** The frames' sessions, and the frame that each is of. */
  readonly #frames = new Map<string, string>()
  /** The frames in the page's own process. */
  readonly #innerFrames = new Set<string>()
  /**
   * Enabled in the page and in frames that attach later. The set survives moveTo(), so a new
   * browser gets the same domains.
   */
  readonly #domains = new Set(['Page', 'Runtime'])
  readonly #wishes: WindowWish[] = []
  /**
   * Set from the moment the browser hands over a drag until the mouse is released; meanwhile mouse
   * events other than the wheel become drag events.
   */
  #drag: { data: object; hasEntered: boolean } | undefined
  #acts = 0
  #servedActs = 0
  #isOpen = true
  /**
   * While it is set, the end of the pipe belongs to a planned move and does not close the pane.
   */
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
      // The old pipe may report its end after the move is over. By then the target is another one,
      // so the pane stays open.
      if (this.target === target && !this.#isMoving) this.#closed()
    })
  }

  /** Before its browser ends, though the pane goes on. Gives the address that it has then to come back to. */
  async leaveBrowser(): Promise<string | undefined> {
    this.#isMoving = true
    const history = this.protocol<{ currentIndex: number; entries: { url: string }[] }>(
      'Page.getNavigationHistory',
    )
    // Without an answer there is no address to give, and moveTo() then navigates nowhere.
    const { entries, currentIndex } = await history.catch(() => ({ entries: [], currentIndex: 0 }))
    // From here on the ending browser can no longer close the pane by reporting that its page was
    // detached.
    this.#stopListening()
    return entries[currentIndex]?.url
  }

  /** Nobody who holds the pane or looks at it has to know. */
  async moveTo(target: PaneTarget, url: string | undefined): Promise<void> {
    // Sessions, frames, wishes and the drag belong to the browser that was left; their ids mean
    // nothing to the new one.
    this.#frames.clear()
    this.#innerFrames.clear()
    this.#wishes.length = 0
    this.#drag = undefined
    this.#workIn(target)
    this.#isMoving = false
    // Has to be done before the navigation, so that the scripts and the holding back of requests
    // are in place when the page loads.
    await this.prepare(this.size)
    if (url) this.#try('Page.navigate', { url })
    this.#live.startAnew()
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
    // The one step whose failure reaches the caller; those above go through #try, which swallows
    // theirs.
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
    // Several acts count as one: with 3 acts and 1 served this gives true and serves all 3, and
    // the next call gives false.
    const isNew = this.#acts > this.#servedActs
    this.#servedActs = this.#acts
    return isNew
  }

  protocol<Result = unknown>(method: string, params?: object, frameId?: string): Promise<Result> {
    // Covers Page.navigateToHistoryEntry too, and also the navigation that moveTo() begins.
    if (method.startsWith('Page.navigate')) this.noteAct()
    // A frame in the page's own process has no session of its own, so its id, like an unknown one,
    // leads to the page's session.
    const [session] = [...this.#frames].find(([, id]) => id === frameId) ?? [this.target.session]
    const ask = () => this.target.pipe.send<Result>(method, params, session)
    return method === 'Page.captureScreenshot' ? this.#capture(ask) : ask()
  }

  /** The browser gives no answer when another page comes meanwhile. Then it is asked again. */
  async #capture<Result>(ask: () => Promise<Result>): Promise<Result> {
    let stopListening = () => {}
    const answer = new Promise<Result>((resolve, reject) => {
      // May run several times for one picture. The first answer settles the promise, and later
      // ones change nothing.
      const begin = () => void this.#keepSize(ask()).then(resolve, reject)
      stopListening = this.onProtocolEvent((method, { frame }, frameId) => {
        // Only the top frame counts: it has no parent and reports on the page's session. A frame
        // that loads inside the page leaves the picture's answer to come.
        const isPage = !frameId && !(frame as { parentId?: string } | undefined)?.parentId
        if (method === 'Page.frameNavigated' && isPage) begin()
      })
      begin()
    })
    return answer.finally(stopListening)
  }

  /** After a picture the browser gives the page back the size from before it, though it may have another one since. */
  async #keepSize<Result>(picture: Promise<Result>): Promise<Result> {
    const size = this.size
    try {
      return await picture
    } finally {
      // Compares the objects, not their numbers: resize() makes a new one at each call. If the
      // pane went from 800 by 600 to 1024 by 768 during the picture, 1024 by 768 is sent again.
      if (size !== this.size) this.resize(this.size.width, this.size.height)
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
    // Noted before anything is sent, so that a frame attaching meanwhile gets the domain from
    // #prepareFrame. A second call therefore returns at once, even if the first still waits for
    // its answers.
    this.#domains.add(domain)
    const sessions = [this.target.session, ...this.#frames.keys()]
    await Promise.all(sessions.map((session) => this.target.pipe.send(`${domain}.enable`, {}, session)))
  }

  resize(width: number, height: number): void {
    this.size = { width, height }
    this.#try('Emulation.setDeviceMetricsOverride', { width, height, deviceScaleFactor: 1, mobile: false })
    this.#live.startAtNewSize()
  }

  async input(event: PaneInput): Promise<void> {
    const ready = this.#live.waitForInput()
    // Moves, releases, the wheel and keys going up are no acts; presses, inserted text, pastes and
    // compositions are. The act is counted before the wait, not when the event is sent.
    if (!('type' in event) || !/^(mouseMoved|mouseReleased|mouseWheel|keyUp)$/.test(event.type))
      this.noteAct()
    await ready
    if ('insert' in event) await this.protocol('Input.insertText', { text: event.insert })
    else if ('paste' in event) await this.#paste(event.paste)
    else if ('compose' in event) {
      // Puts the caret behind the composed text: for "ka" the selection runs from 2 to 2.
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
    // Merely asks. The listeners of onClosed() hear of it when the browser reports the page
    // detached or the pipe ends.
    const { pipe, targetId } = this.target
    pipe.send('Target.closeTarget', { targetId }).catch(() => {})
  }

  /** The oldest that has not been taken yet. */
  takeWish(): WindowWish | undefined {
    return this.#wishes.shift()
  }

  show(viewer: ServerResponse, density: number): void {
    this.#live.show(viewer, density)
  }

  /** The page may take it in its own way, such as a code into one field a digit. */
  async #paste(text: string): Promise<void> {
    // The text is written into the expression as a JSON string, so quotes and line breaks in it
    // can't end the literal.
    const { result } = await this.protocol<{ result: { value?: boolean } }>('Runtime.evaluate', {
      expression: `(${OFFER_PASTE})(${JSON.stringify(text)})`,
      returnByValue: true,
    })
    // Only an explicit false holds the text back. A script that gives no value, as when it throws,
    // still leads to the insertion.
    if (result.value !== false) await this.protocol('Input.insertText', { text })
  }

  /** The browser hands over what is dragged, and has to be told where it goes. */
  async #moveDragged({ type, x, y, modifiers }: { type: string; x: number; y: number; modifiers?: number }) {
    const drag = this.#drag!
    const place = { x, y, modifiers, data: drag.data }
    const step = drag.hasEntered ? 'dragOver' : 'dragEnter'
    // Set before the wait, so that a move arriving meanwhile is sent as dragOver and the page sees
    // one dragEnter.
    drag.hasEntered = true
    await this.protocol('Input.dispatchDragEvent', { type: step, ...place })
    if (type !== 'mouseReleased') return
    // A release first counts as a last move, then drops, then lets the button go. If it is the
    // first event of the drag, the page gets dragEnter, drop and mouseReleased. The drag is
    // cleared before the drop is awaited, so later moves are plain mouse events again.
    this.#drag = undefined
    await this.protocol('Input.dispatchDragEvent', { type: 'drop', ...place })
    await this.protocol('Input.dispatchMouseEvent', { type, x, y, button: 'left', clickCount: 1 })
  }

  async #prepareFrame(session: string): Promise<void> {
    const send = (method: string, params: object = {}) => this.target.pipe.send(method, params, session)
    const script = {
      source: [
        KEEP_INSIDE,
        OPEN_LINKS_HERE,
        LEAVE_FULL_SCREEN,
        WATCH_TITLE,
        DRAW_FOR_PICTURES,
        TELL_POINTER,
        TELL_COPIES,
        DRAW_PICKERS,
      ].join('\n'),
      worldName: GUARD_WORLD,
    }
    // The commands are issued in this order without waiting for answers in between, and the one
    // that lets the frame run stands last: issued earlier, the page's scripts could start before
    // the guards are there. The guard script also runs in a document that exists already. The
    // second script names no world and so runs among the page's own scripts. One refused command
    // fails the whole preparation.
    await Promise.all([
      ...[...this.#domains].map((domain) => send(`${domain}.enable`)),
      send('Fetch.enable', HELD_BACK),
      send('Page.setInterceptFileChooserDialog', { enabled: true }),
      ...[NEWS_BINDING, POINTER_BINDING, COPY_BINDING].map((name) =>
        send('Runtime.addBinding', { name, executionContextName: GUARD_WORLD }),
      ),
      send('Page.addScriptToEvaluateOnNewDocument', { ...script, runImmediately: true }),
      send('Page.addScriptToEvaluateOnNewDocument', { source: PASS_ON_PICKERS + PASS_ON_COPIES }),
      send('Target.setAutoAttach', WITHIN_PAGE),
      send('Runtime.runIfWaitingForDebugger'),
    ])
  }

  #onEvent({ method, params, session = '' }: DebuggerEvent): void {
    // Stands before the filter by session, because this news comes on the parent's session, which
    // for the page itself is not one of the pane's.
    if (method === 'Target.detachedFromTarget') {
      if (params.sessionId === this.target.session) this.#closed()
      this.#frames.delete(params.sessionId as string)
    }
    const frameId = this.#frames.get(session)
    // Lets through what comes from the page or a known frame; the pipe also carries events of
    // other sessions.
    if (session !== this.target.session && !frameId) return
    if (method === 'Target.attachedToTarget') {
      const { sessionId, targetInfo } = params as {
        sessionId: string
        targetInfo: { targetId: string; type: string }
      }
      const isScript = isScriptTarget(targetInfo)
      if (!isScript) {
        // Entered before anyone is told, so that listeners can already send commands to the frame
        // and its own events pass the filter above. Scripts are not entered, so their events stop
        // there.
        this.#frames.set(sessionId, targetInfo.targetId)
        this.#tell(method, {}, targetInfo.targetId)
      }
      const prepared = isScript
        ? this.target.pipe.send('Runtime.runIfWaitingForDebugger', {}, sessionId)
        : this.#prepareFrame(sessionId)
      prepared.catch(() => {
        // The frame went away again.
      })
    } else if (method === 'Fetch.requestPaused') {
      void this.#carryOut(decideRequest(params as unknown as PausedRequest, this.host), session)
    } else if (method === 'Fetch.authRequired') {
      void this.#carryOut(decideSignIn(params as unknown as SignInRequest, this.host), session)
    } else if (method === 'Input.dragIntercepted') {
      this.#drag = { data: params.data as object, hasEntered: false }
    } else if (method === 'Page.screencastFrame') {
      void this.#live.onFrame(params as unknown as ScreencastFrame)
    } else if (method === 'Runtime.bindingCalled') {
      // The binding's name decides what is told. For news, a payload is a link for the host, and
      // an empty one means that the title has changed.
      const payload = params.payload as string
      if (params.name === POINTER_BINDING) this.#tell('pointerChanged', { pointer: payload }, frameId)
      else if (params.name === COPY_BINDING) this.#tell('copied', {}, frameId)
      else if (params.name !== NEWS_BINDING) this.#tell(method, params, frameId)
      else if (payload) this.host.onLink?.(payload)
      else this.#tell('titleChanged', {}, frameId)
    } else {
      if (method === 'Page.frameAttached') this.#innerFrames.add(params.frameId as string)
      else if (method === 'Page.windowOpen') {
        const { url, windowFeatures } = params as { url: string; windowFeatures: string[] }
        // A script fills an empty one itself, which it could not do once another page stands there.
        const isFilled = !url || url === 'about:blank'
        // "width=400" alone gives 400 by 600. Without any size, a blank window gets 800 by 600,
        // and one with an address gets none, so it may take its opener's place.
        this.#wishes.push({ url, size: readSize(windowFeatures) ?? (isFilled ? DEFAULT_POPUP : undefined) })
      }
      this.#tell(method, params, frameId)
    }
  }

  #tell(method: string, params: Record<string, unknown>, frameId?: string): void {
    for (const listener of this.#protocolListeners) listener(method, params, frameId)
  }

  async #carryOut(decision: Promise<Decision>, session: string): Promise<void> {
    // The answer goes to the session that reported the request, since the request's id belongs to
    // that session.
    const [method, params] = await decision
    this.target.pipe.send(method, params, session).catch(() => {
      // Another page has taken its place.
    })
  }

  #closed(): void {
    // A detached page, a closed pipe and giveUp() all lead here, and more than one may come for
    // the same end.
    if (!this.#isOpen) return
    this.#isOpen = false
    this.#stopListening()
    this.#live.end()
    for (const listener of this.#closeListeners) listener()
  }

  /** For what can only fail because the pane has closed meanwhile. */
  #try(method: string, params?: object): void {
    this.protocol(method, params).catch(() => {})
  }
}

function readSize(windowFeatures: string[]): { width: number; height: number } | undefined {
  // A feature that is missing gives NaN, which the checks below treat like 0: as not given.
  const read = (name: string) =>
    Number(windowFeatures.find((one) => one.startsWith(`${name}=`))?.split('=')[1])
  const [width, height] = [read('width'), read('height')]
  return width || height
    ? { width: width || DEFAULT_POPUP.width, height: height || DEFAULT_POPUP.height }
    : undefined
}
