import { errorText } from '@lumet/core/error-text'
import type { Readable, Writable } from 'node:stream'

const METHOD_NOT_FOUND = -32601
export const INVALID_PARAMS = -32602
const INTERNAL_ERROR = -32603

/** An error that the other side reported, or one to report to it. */
export class JsonRpcError extends Error {
  constructor(
    readonly code: number,
    message: string,
    readonly data?: unknown,
  ) {
    super(message)
    this.name = 'JsonRpcError'
  }
}

export type JsonRpcParams = Record<string, unknown>

/** Answers a request; for a notification, what it gives back goes nowhere. */
export type JsonRpcHandler = (params: JsonRpcParams) => unknown

export interface JsonRpcPeerOptions {
  /** What the other side writes. */
  input: Readable
  /** What the other side reads. */
  output: Writable
  handlers?: Record<string, JsonRpcHandler>
  /** Takes every method without a handler of its own; without it they are unknown methods. */
  handleOther?: (method: string, params: JsonRpcParams) => unknown
  /** Told of lines that are no messages and of notifications whose handler failed. */
  onProblem?: (text: string) => void
}

export interface JsonRpcPeer {
  /** Fails with a `JsonRpcError` when the other side answers with one, and when the connection ends first. */
  request<Result = unknown>(method: string, params?: JsonRpcParams): Promise<Result>
  /** Completes once the message has left this process, so that a sender of much can wait for a slow reader. */
  notify(method: string, params?: JsonRpcParams): Promise<void>
  readonly isClosed: boolean
  /** Completes when the connection has ended, from whichever side. */
  readonly closed: Promise<void>
  /** Ends the connection here: open requests fail, the output is ended. */
  close(): void
}

type Message = {
  id?: number | string | null
  method?: unknown
  params?: unknown
  result?: unknown
  error?: { code?: unknown; message?: unknown; data?: unknown }
}

interface PendingRequest {
  resolve: (result: never) => void
  reject: (error: Error) => void
}

/** JSON-RPC 2.0 in both directions over two streams, one message a line. */
export function openJsonRpcPeer(options: JsonRpcPeerOptions): JsonRpcPeer {
  const { input, output } = options
  const pending = new Map<number, PendingRequest>()
  let nextId = 1
  let isClosed = false
  let markClosed = () => {}
  const closed = new Promise<void>((resolve) => (markClosed = resolve))

  function end() {
    if (isClosed) return
    isClosed = true
    for (const request of pending.values()) request.reject(new Error('The connection was closed'))
    pending.clear()
    markClosed()
  }

  function send(message: object): Promise<void> {
    return new Promise((resolve) => {
      if (isClosed || !output.writable) return resolve()
      output.write(`${JSON.stringify({ jsonrpc: '2.0', ...message })}\n`, () => resolve())
    })
  }

  async function callHandler(method: string, params: JsonRpcParams): Promise<unknown> {
    const handlers = options.handlers ?? {}
    const handler = Object.hasOwn(handlers, method) ? handlers[method] : undefined
    if (handler) return handler(params)
    if (options.handleOther) return options.handleOther(method, params)
    throw new JsonRpcError(METHOD_NOT_FOUND, `Unknown method: ${method}`)
  }

  function receive(line: string) {
    let message: Message | null
    try {
      message = JSON.parse(line) as Message | null
    } catch {
      message = null
    }
    if (message === null || typeof message !== 'object') {
      options.onProblem?.(`Not a JSON-RPC message: ${line.slice(0, 200)}`)
    } else if (typeof message.method === 'string') {
      void answer(message.method, message)
    } else if (typeof message.id === 'number') {
      settle(message.id, message)
    }
  }

  async function answer(method: string, { id, params }: Message) {
    const isNotification = id === undefined
    try {
      const record = params !== null && typeof params === 'object' ? (params as JsonRpcParams) : {}
      const result = await callHandler(method, record)
      if (!isNotification) void send({ id, result: result ?? null })
    } catch (error) {
      const text = errorText(error)
      if (isNotification) options.onProblem?.(`${method} failed: ${text}`)
      else if (error instanceof JsonRpcError)
        void send({ id, error: { code: error.code, message: text, data: error.data } })
      else void send({ id, error: { code: INTERNAL_ERROR, message: text } })
    }
  }

  function settle(id: number, { result, error }: Message) {
    const request = pending.get(id)
    if (!request) return
    pending.delete(id)
    if (!error) return request.resolve(result as never)
    const code = typeof error.code === 'number' ? error.code : INTERNAL_ERROR
    const text = typeof error.message === 'string' ? error.message : 'Unknown error'
    request.reject(new JsonRpcError(code, text, error.data))
  }

  // Split by hand: readline also breaks lines at U+2028 and U+2029, which stand unescaped in JSON text.
  let partialLine: string[] = []
  input.setEncoding('utf8')
  input.on('data', (chunk: string) => {
    const lines = chunk.split('\n')
    for (const [index, part] of lines.entries()) {
      partialLine.push(part)
      if (index === lines.length - 1) break
      const line = partialLine.join('').trim()
      partialLine = []
      if (line !== '') receive(line)
    }
  })
  // A script may leave out the end of its last line. What a killed program left there is no whole message.
  input.on('end', () => {
    const line = partialLine.join('').trim()
    if (!line.endsWith('}')) return end()
    receive(line)
    setImmediate(end)
  })
  for (const event of ['close', 'error']) input.on(event, end)
  for (const event of ['close', 'error']) output.on(event, end)

  return {
    request: (method, params = {}) =>
      new Promise((resolve, reject) => {
        if (isClosed) return reject(new Error('The connection was closed'))
        const id = nextId++
        pending.set(id, { resolve, reject })
        void send({ id, method, params })
      }),
    notify: (method, params = {}) => send({ method, params }),
    get isClosed() {
      return isClosed
    },
    closed,
    close() {
      end()
      output.end()
    },
  }
}
