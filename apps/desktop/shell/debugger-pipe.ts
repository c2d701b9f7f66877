import type { Readable, Writable } from 'node:stream'

export interface DebuggerEvent {
  method: string
  params: Record<string, unknown>
  /** The page or frame that it is about; none for the browser itself. */
  session?: string
}

interface Answer {
  id: number
  result?: unknown
  error?: { message: string; data?: string }
}

interface PendingCall {
  method: string
  session?: string
  resolve: (result: unknown) => void
  reject: (error: Error) => void
}

/** What a page writes to its console may be as long as it likes. A longer message is left out. */
const LONGEST_MESSAGE = 256 * 1024 * 1024

/** Speaks a browser's debugger protocol over the two pipes that it was started with. */
export class DebuggerPipe {
  #pending = new Map<number, PendingCall>()
  #listeners = new Set<(event: DebuggerEvent) => void>()
  #lastId = 0
  #partial: Buffer[] = []
  #length = 0
  #isOpen = true
  readonly #input: Writable
  readonly closed: Promise<void>

  constructor(input: Writable, output: Readable) {
    this.#input = input
    output.on('data', (chunk: Buffer) => this.#read(chunk))
    // The browser may end at any time; both pipes then close, which is all that matters.
    input.on('error', () => {})
    output.on('error', () => {})
    this.closed = new Promise((resolve) => output.once('close', resolve)).then(() => this.#close())
  }

  send<Result = unknown>(method: string, params: object = {}, session?: string): Promise<Result> {
    return new Promise((resolve, reject) => {
      if (!this.#isOpen) return reject(new Error(`${method}: the browser has ended`))
      const id = ++this.#lastId
      this.#pending.set(id, { method, session, resolve: (result) => resolve(result as Result), reject })
      this.#input.write(`${JSON.stringify({ id, method, params, sessionId: session })}\0`)
    })
  }

  onEvent(listener: (event: DebuggerEvent) => void): () => void {
    this.#listeners.add(listener)
    return () => this.#listeners.delete(listener)
  }

  #read(chunk: Buffer): void {
    let rest = chunk
    for (let end = rest.indexOf(0); end >= 0; end = rest.indexOf(0)) {
      this.#collect(rest.subarray(0, end))
      rest = rest.subarray(end + 1)
      const message = Buffer.concat(this.#partial).toString()
      this.#partial = []
      this.#length = 0
      if (!message) continue
      this.#take(JSON.parse(message) as Answer | { method: string; params?: object; sessionId?: string })
    }
    this.#collect(rest)
  }

  #collect(piece: Buffer): void {
    this.#length += piece.length
    if (this.#length > LONGEST_MESSAGE) this.#partial = []
    else if (piece.length > 0) this.#partial.push(piece)
  }

  #take(message: Answer | { method: string; params?: object; sessionId?: string }): void {
    if ('method' in message) {
      const { method, params, sessionId } = message
      const event = { method, params: (params ?? {}) as Record<string, unknown>, session: sessionId }
      // The browser answers nothing more of what a closed page was asked, such as a question to its user.
      if (method === 'Target.detachedFromTarget') this.#giveUp('the page has closed', event.params.sessionId)
      for (const listener of this.#listeners) listener(event)
      return
    }
    const call = this.#pending.get(message.id)
    this.#pending.delete(message.id)
    if (message.error) {
      const { message: text, data } = message.error
      call?.reject(new Error([`${call.method}: ${text}`, data].filter(Boolean).join(' ')))
    } else call?.resolve(message.result)
  }

  #close(): void {
    this.#isOpen = false
    this.#giveUp('the browser has ended')
  }

  /** On all calls, or those of one page. */
  #giveUp(reason: string, session?: unknown): void {
    for (const [id, call] of this.#pending) {
      if (session !== undefined && call.session !== session) continue
      this.#pending.delete(id)
      call.reject(new Error(`${call.method}: ${reason}`))
    }
  }
}
