import { errorText } from '@lumet/core/error-text'
import type { FileDialogSpec } from '@lumet/shared/protocol/client-capabilities'
import { chooseFiles, type FileChoice } from './choose-files'
import type { DebuggerEvent, DebuggerPipe } from './debugger-pipe'
import { showOpenFileDialog } from './open-file-dialog'
import type { CallResult, PageMessage, PageReceiver, PageSignal } from './page/page-protocol'
import type { Bounds, EditCommand, Reply, Win, WindowEvent } from './shell-types'

/** What a window needs of the shell around it. */
export interface WindowHost {
  origin: string
  schemes: ReadonlyMap<string, (url: string) => Promise<Reply>>
  call(window: Win, name: string, args: unknown[]): Promise<CallResult>
  onSignal(window: BrowserWindow, signal: PageSignal): void
}

export interface PageTarget {
  debugger: DebuggerPipe
  session: string
  targetId: string
}

export interface WindowPage {
  url: string
  width: number
  height: number
  /** Where the browser has put it, if not given. */
  x?: number
  y?: number
}

/** Without the desktop's own bars. */
export interface ScreenSize {
  width: number
  height: number
}

interface PausedRequest {
  requestId: string
  request: { url: string }
  resourceType: string
  frameId: string
}

/** About as high as desktops draw it; a window's own size leaves it out. */
const TITLE_BAR = 30
const CLOSE_AGAIN_MS = 500
/** Control in the debugger protocol's sum of modifiers. */
const CONTROL = 2
const ZOOM_KEYS = {
  1: { key: '+', code: 'Equal', keyCode: 187 },
  [-1]: { key: '-', code: 'Minus', keyCode: 189 },
  0: { key: '0', code: 'Digit0', keyCode: 48 },
}

export class BrowserWindow implements Win {
  /** While it waits for its page, it is not yet a window of the app. */
  alive = false
  url = ''
  isFocused = false
  /** The session of the small window that the page has opened. */
  smallWindow: string | undefined
  mayOpenSmallWindow = false
  #context: number | undefined
  #wasMinimized = false
  #listeners = new Map<WindowEvent, Set<() => void>>()

  constructor(
    readonly id: number,
    readonly target: PageTarget,
    readonly key: string,
    readonly receiver: string,
    readonly host: WindowHost,
  ) {}

  /** Fills the screen when that is too small for the wanted size. */
  show({ url, width, height, x, y }: WindowPage, screen: ScreenSize): void {
    this.url = url
    this.alive = true
    if (width <= screen.width && height + TITLE_BAR <= screen.height) this.setBounds({ x, y, width, height })
    else this.maximize()
  }

  async bounds(): Promise<Bounds> {
    const { left, top, width, height } = (await this.#placement()).bounds
    return { x: left, y: top, width, height }
  }

  setBounds(bounds: Partial<Bounds>): void {
    const { x, y, width, height } = bounds
    void this.#place({ left: x, top: y, width, height })
  }

  minimize(): void {
    void this.#place({ windowState: 'minimized' })
  }

  maximize(): void {
    void this.#place({ windowState: 'maximized' })
  }

  async isMaximized(): Promise<boolean> {
    return (await this.#placement()).bounds.windowState === 'maximized'
  }

  restore(): void {
    // Without the second step the window would not get its keys.
    void this.#place({ windowState: 'normal' }).then(() => this.#try('Page.bringToFront'))
  }

  focus(): void {
    void this.#isMinimized().then((isMinimized) => {
      if (isMinimized) this.restore()
      else this.#try('Page.bringToFront')
    })
  }

  destroy(): void {
    const { debugger: pipe, targetId } = this.target
    pipe.send('Target.closeTarget', { targetId }).catch(ignore)
    // The browser forgets it when the page is just making way for another.
    setTimeout(() => this.alive && this.destroy(), CLOSE_AGAIN_MS).unref()
  }

  reload(): void {
    this.#try('Page.reload')
  }

  send(name: string, ...args: unknown[]): void {
    this.tellPage('hear', name, args)
  }

  edit(command: EditCommand): void {
    this.#try('Input.dispatchKeyEvent', { type: 'rawKeyDown', commands: [command] })
  }

  zoom(step: 1 | -1 | 0): void {
    const { keyCode, ...key } = ZOOM_KEYS[step]
    // Only a key with a native code gets as far as the browser's own shortcuts.
    const codes = { windowsVirtualKeyCode: keyCode, nativeVirtualKeyCode: keyCode }
    this.#try('Input.dispatchKeyEvent', { type: 'rawKeyDown', modifiers: CONTROL, ...key, ...codes })
  }

  devTools(): void {
    const { debugger: pipe, targetId } = this.target
    pipe.send('Target.openDevTools', { targetId }).catch(ignore)
  }

  on(event: WindowEvent, listener: () => void): () => void {
    const group = this.#listeners.get(event) ?? new Set()
    this.#listeners.set(event, group.add(listener))
    return () => group.delete(listener)
  }

  async allowSmallWindow(): Promise<void> {
    this.mayOpenSmallWindow = true
    // The browser wants a press of the user, for which the debugger vouches.
    await this.#send('Runtime.evaluate', { expression: '0', userGesture: true })
  }

  placeSmallWindow({ x, y, width, height }: Partial<Bounds>): void {
    if (this.smallWindow) void this.#place({ left: x, top: y, width, height }, this.smallWindow)
  }

  emit(event: WindowEvent): void {
    for (const listener of this.#listeners.get(event) ?? []) listener()
  }

  setFocused(focused: boolean): void {
    if (this.isFocused === focused) return
    this.isFocused = focused
    this.emit(focused ? 'focus' : 'blur')
  }

  /**
   * On Linux, the browser can overlook that the desktop gave the keys to a window that it had minimised. One that only
   * another window covered must not come to the front.
   */
  async followVisibility({ hidden, focused }: { hidden: boolean; focused: boolean }): Promise<void> {
    if (hidden) this.#wasMinimized = (await this.#isMinimized()) || this.#wasMinimized
    else {
      if (this.#wasMinimized && !focused && process.platform === 'linux') this.focus()
      this.#wasMinimized = false
    }
  }

  closed(): void {
    this.alive = false
    this.setFocused(false)
    this.emit('closed')
  }

  /** Calls the page's side of the shell; fails when the page is gone or not loaded yet. */
  async inPage<Name extends keyof PageReceiver>(
    name: Name,
    ...args: Parameters<PageReceiver[Name]>
  ): Promise<Awaited<ReturnType<PageReceiver[Name]>>> {
    const { value } = await this.#evaluate(name, args, true)
    return value as Awaited<ReturnType<PageReceiver[Name]>>
  }

  /** One way; lost when the page is gone or not loaded yet. */
  tellPage<Name extends keyof PageReceiver>(name: Name, ...args: Parameters<PageReceiver[Name]>): void {
    this.inPage(name, ...args).catch(ignore)
  }

  onEvent({ method, params }: DebuggerEvent): void {
    if (method === 'Runtime.bindingCalled') {
      const { payload, executionContextId } = params as { payload: string; executionContextId: number }
      if (executionContextId === this.#context) void this.#onMessage(JSON.parse(payload) as PageMessage)
      else this.onFrameMessage(payload)
    } else if (method === 'Runtime.executionContextCreated') {
      this.#onContext(params.context as { id: number; origin: string; auxData: Record<string, unknown> })
    } else if (method === 'Runtime.executionContextDestroyed') {
      if (params.executionContextId === this.#context) this.#context = undefined
    } else if (method === 'Page.frameNavigated') {
      const { id, url, urlFragment = '' } = params.frame as { id: string; url: string; urlFragment?: string }
      if (id === this.target.targetId) this.url = url + urlFragment
    } else if (method === 'Page.navigatedWithinDocument') {
      if (params.frameId === this.target.targetId) this.url = params.url as string
    } else if (method === 'Page.fileChooserOpened') {
      void this.#chooseFiles(params as unknown as FileChoice)
    } else if (method === 'Fetch.requestPaused') {
      void this.#onRequest(params as unknown as PausedRequest)
    } else if (method === 'Page.windowOpen') this.onFrameOpens(params)
  }

  /** The window itself never comes: what the user clicked in a frame opens outside, as all links do. */
  onFrameOpens({ url, userGesture }: Record<string, unknown>): void {
    if (userGesture && !String(url).startsWith(this.host.origin))
      this.host.onSignal(this, { kind: 'link', url: String(url) })
  }

  /** All that a frame is ever heard for, whatever it shows. */
  onFrameMessage(payload: string): void {
    const { kind } = JSON.parse(payload) as PageMessage
    if (kind === 'closeKey') this.emit('closeKey')
    else if (kind === 'frameFocus') this.tellPage('reportFocus')
  }

  /** Only the top frame's own scripts, on a page of the app, are ever listened to. */
  #onContext(context: { id: number; origin: string; auxData: Record<string, unknown> }): void {
    const { isDefault, frameId } = context.auxData
    if (!isDefault || frameId !== this.target.targetId) return
    this.#context = context.origin === this.host.origin ? context.id : undefined
  }

  async #onMessage(message: PageMessage): Promise<void> {
    if (message.kind === 'call' || message.kind === 'tell') {
      const result = await this.host.call(this, message.name, message.args)
      if (message.kind === 'call') this.tellPage('answer', message.id, result)
    } else if (message.kind === 'files') await this.#findPaths(message.id, message.count)
    else if (message.kind === 'focus') this.setFocused(message.focused)
    else if (message.kind === 'closeKey') this.emit('closeKey')
    else this.host.onSignal(this, message)
  }

  async #findPaths(id: number, count: number): Promise<void> {
    const findPath = async (index: number) => {
      const { objectId } = await this.#evaluate('file', [id, index], false)
      const { path } = await this.#send<{ path: string }>('DOM.getFileInfo', { objectId })
      return path || null
    }
    const indexes = Array.from({ length: count }, (_, index) => index)
    const paths = await Promise.all(indexes.map((index) => findPath(index).catch(() => null)))
    this.tellPage('filePaths', id, paths)
  }

  /** For a field of the page. */
  async #chooseFiles(choice: FileChoice): Promise<void> {
    const { targetId } = this.target
    try {
      const { targetInfo } = await this.#send<{ targetInfo: { title: string } }>('Target.getTargetInfo', {
        targetId,
      })
      const choose = async (spec: FileDialogSpec) =>
        (await showOpenFileDialog({ title: targetInfo.title, ...spec })).filePaths
      await chooseFiles(choice, choose, (chosen) => this.#send('DOM.setFileInputFiles', chosen))
    } catch (error) {
      await this.inPage('confirm', { type: 'error', message: errorText(error) }).catch(ignore)
    }
  }

  async #onRequest({ requestId, request, resourceType, frameId }: PausedRequest): Promise<void> {
    const answer = this.host.schemes.get(new URL(request.url).protocol.slice(0, -1))
    if (answer) {
      const {
        status,
        headers = {},
        body = '',
      } = await answer(request.url).catch((): Reply => ({ status: 500 }))
      return this.#try('Fetch.fulfillRequest', {
        requestId,
        responseCode: status,
        responseHeaders: Object.entries(headers).map(([name, value]) => ({ name, value })),
        body: Buffer.from(body).toString('base64'),
      })
    }
    const leavesApp =
      resourceType === 'Document' &&
      frameId === this.target.targetId &&
      !request.url.startsWith(`${this.host.origin}/`)
    if (!leavesApp) return this.#try('Fetch.continueRequest', { requestId })
    this.#try('Fetch.failRequest', { requestId, errorReason: 'Aborted' })
    this.host.onSignal(this, { kind: 'link', url: request.url })
  }

  async #evaluate(
    name: string,
    args: unknown[],
    returnByValue: boolean,
  ): Promise<{ value?: unknown; objectId?: string }> {
    if (this.#context === undefined) throw new Error('The page is not loaded.')
    const list = args.map((arg) => JSON.stringify(arg) ?? 'undefined').join()
    const { result, exceptionDetails } = await this.#send<{
      result: { value?: unknown; objectId?: string }
      exceptionDetails?: { text: string }
    }>('Runtime.evaluate', {
      expression: `globalThis[${JSON.stringify(this.receiver)}].${name}(${list})`,
      contextId: this.#context,
      awaitPromise: true,
      returnByValue,
    })
    if (exceptionDetails) throw new Error(exceptionDetails.text)
    return result
  }

  async #isMinimized(): Promise<boolean> {
    const placement = await this.#placement().catch(ignore)
    return placement?.bounds.windowState === 'minimized'
  }

  #placement(session?: string): Promise<{
    windowId: number
    bounds: { left: number; top: number; width: number; height: number; windowState: string }
  }> {
    return this.#send('Browser.getWindowForTarget', {}, session)
  }

  async #place(bounds: { windowState?: string; [edge: string]: unknown }, session?: string): Promise<void> {
    try {
      const { windowId, bounds: present } = await this.#placement(session)
      // A minimised or maximised window takes neither another size nor the other state at once.
      if (present.windowState !== 'normal' && present.windowState !== bounds.windowState) {
        await this.#send('Browser.setWindowBounds', { windowId, bounds: { windowState: 'normal' } })
      }
      await this.#send('Browser.setWindowBounds', { windowId, bounds })
    } catch {
      // The window is gone.
    }
  }

  #send<Result>(method: string, params?: object, session = this.target.session): Promise<Result> {
    return this.target.debugger.send<Result>(method, params, session)
  }

  /** For what can only fail because the window has closed meanwhile. */
  #try(method: string, params?: object): void {
    this.#send(method, params).catch(ignore)
  }
}

function ignore(): void {}
