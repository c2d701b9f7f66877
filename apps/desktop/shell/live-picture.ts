import type { ServerResponse } from 'node:http'
import { setTimeout as sleep } from 'node:timers/promises'
import { sendPicture } from './pane-pictures'

const PICTURE = { format: 'jpeg', quality: 75 }
const RETRY_DELAY_MS = 50
/** Longer than a field's caret is hidden when it blinks. */
const REST_MS = 700
/** What was typed last must show soon. */
const CATCH_UP_MS = 150
/** After the last of many changes of size, as when the user drags the pane's edge. */
const SETTLE_MS = 100
/**
 * Between two pictures of a page that moves: while the user works in it, and while they may be writing beside it, which
 * must not suffer. The first picture after a rest never waits.
 */
const INTERVAL_MS = { inUse: 33, beside: 80 }
const IN_USE_MS = 2000

export interface PicturedPage {
  readonly size: { width: number; height: number }
  protocol<Result = unknown>(method: string, params?: object): Promise<Result>
}

export interface ScreencastFrame {
  data: string
  metadata: { deviceWidth: number; deviceHeight: number }
  sessionId: number
}

/** Shows a page to whoever looks, and makes pictures only while somebody does. */
export class LivePicture {
  readonly #page: PicturedPage
  readonly #viewers = new Set<ServerResponse>()
  #picture: Buffer | undefined
  /** What the browser sent last, which has one pixel for each of the page's. */
  #frame = ''
  /** How many pixels the screen has for each. */
  #density = 1
  #rest: NodeJS.Timeout | undefined
  #settling: NodeJS.Timeout | undefined
  #sharpening: Promise<void> | undefined
  #lastInput = 0

  constructor(page: PicturedPage) {
    this.#page = page
  }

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
    else if (this.#viewers.size === 1) void this.#start()
  }

  /** When the size changes twice in a moment, the browser sends no picture of the second one. */
  startAtNewSize(): void {
    clearTimeout(this.#settling)
    if (this.#viewers.size > 0) this.#settling = setTimeout(() => void this.#start(), SETTLE_MS)
  }

  /** The page stands in another browser now. */
  startAnew(): void {
    this.#picture = undefined
    if (this.#viewers.size > 0) void this.#start()
  }

  /** While a sharp picture is made, the page's places are others. */
  async waitForInput(): Promise<void> {
    this.#lastInput = Date.now()
    await this.#sharpening
  }

  end(): void {
    this.#stopTimers()
    for (const viewer of this.#viewers) viewer.end()
    this.#viewers.clear()
  }

  async #start(): Promise<void> {
    try {
      // Where they run already, they can't be started.
      await this.#page.protocol('Page.stopScreencast')
      await this.#page.protocol('Page.startScreencast', PICTURE)
      // A page at rest gives no picture until something in it changes.
      await this.#take()
      this.#finishAtRest()
    } catch {
      // While one page takes another's place, there is none to show.
      await sleep(RETRY_DELAY_MS)
      if (this.#viewers.size > 0) await this.#start()
    }
  }

  /** For what the browser doesn't send by itself. */
  async #take(clip?: object): Promise<void> {
    const frame = this.#frame
    const { data } = await this.#page.protocol<{ data: string }>('Page.captureScreenshot', {
      ...PICTURE,
      clip,
    })
    if (frame === this.#frame) await this.#send(data)
    // The browser may have left out what a click changed meanwhile.
    if (Date.now() - this.#lastInput < CATCH_UP_MS) this.#finishAtRest()
  }

  /** The browser waits with the next picture until this one is through. */
  async onFrame({ data, metadata, sessionId }: ScreencastFrame): Promise<void> {
    const { width, height } = this.#page.size
    // A sharp picture makes the page larger for a moment, and then as it was.
    const isOfSize = metadata.deviceWidth === width && metadata.deviceHeight === height
    if (!isOfSize || data === this.#frame) {
      return this.#try('Page.screencastFrameAck', { sessionId })
    }
    this.#frame = data
    this.#finishAtRest()
    const interval = this.#isInUse() ? INTERVAL_MS.inUse : INTERVAL_MS.beside
    await Promise.all([this.#send(data), sleep(interval)])
    this.#try('Page.screencastFrameAck', { sessionId })
  }

  #isInUse(): boolean {
    return Date.now() - this.#lastInput < IN_USE_MS
  }

  /**
   * The browser sends no picture of what changes while others are on their way, though nothing may follow. And moving
   * pictures are soft on a screen with more pixels than the page has.
   */
  #finishAtRest(): void {
    clearTimeout(this.#rest)
    const isSoft = this.#density > 1
    const finish = () => {
      const finishing = (isSoft ? this.#sharpen() : this.#take()).catch(() => {
        // Another page comes, and with it the next picture.
      })
      if (isSoft) this.#sharpening = finishing
    }
    this.#rest = setTimeout(finish, !isSoft && this.#isInUse() ? CATCH_UP_MS : REST_MS)
  }

  async #sharpen(): Promise<void> {
    const { cssVisualViewport: view } = await this.#page.protocol<{
      cssVisualViewport: { pageX: number; pageY: number }
    }>('Page.getLayoutMetrics')
    await this.#take({ x: view.pageX, y: view.pageY, ...this.#page.size, scale: this.#density })
  }

  async #send(data: string): Promise<void> {
    const picture = (this.#picture = Buffer.from(data, 'base64'))
    await Promise.all([...this.#viewers].map((viewer) => sendPicture(viewer, picture)))
  }

  #stopTimers(): void {
    clearTimeout(this.#rest)
    clearTimeout(this.#settling)
  }

  /** For what can only fail because the page has closed meanwhile. */
  #try(method: string, params?: object): void {
    this.#page.protocol(method, params).catch(() => {})
  }
}
