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
  resolve: (result: unknown) => void
  reject: (error: Error) => void
}

/** Speaks a browser's debugger protocol over the two pipes that it was started with. */
export class DebuggerPipe {
  #pending = new Map<number, PendingCall>()
  #listeners = new Set<(event: DebuggerEvent) => void>()
  #lastId = 0
  #partial: Buffer[] = []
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
      this.#pending.set(id, { method, resolve: (result) => resolve(result as Result), reject })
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
      const message = Buffer.concat([...this.#partial, rest.subarray(0, end)]).toString()
      this.#partial = []
      rest = rest.subarray(end + 1)
      this.#take(JSON.parse(message) as Answer | { method: string; params?: object; sessionId?: string })
    }
    if (rest.length > 0) this.#partial.push(rest)
  }

  #take(message: Answer | { method: string; params?: object; sessionId?: string }): void {
    if ('method' in message) {
      const { method, params, sessionId } = message
      const event = { method, params: (params ?? {}) as Record<string, unknown>, session: sessionId }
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
    for (const call of this.#pending.values()) call.reject(new Error(`${call.method}: the browser has ended`))
    this.#pending.clear()
  }
}
