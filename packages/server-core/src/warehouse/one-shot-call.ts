import { isRecord } from '@lumet/core/is-record'
import type { ChildProcess } from 'node:child_process'
import { createInterface } from 'node:readline'
import { prepareServer, startServer } from './start-server'

export interface OneShotOptions {
  clientName: string
  env: Record<string, string>
  timeoutMs: number
  timeoutText: string
  /** How much of what the server complained of at its end is told. */
  errorLength?: number
  exitText?: (code: number | null) => string
  /** Ends the task before its time. */
  signal?: AbortSignal
  /** The user will soon ask for more of the same. */
  hasNext?: boolean
}

const MISSING_PYTHON = 'Neither a Python with the packages for databases nor uv was found on this machine'

/** One request to the server: its result, or an error with the server's message. */
export type SendRequest = (method: string, params: Record<string, unknown>) => Promise<unknown>

/** The server answered with an error of the protocol; its message may be empty. */
export class ServerAnswerError extends Error {}

/**
 * Starts a warehouse server for one task, and ends it as soon as the task is done. Fails when the server can't
 * start, ends by itself or takes too long.
 */
export async function runOneShot<T>(
  options: OneShotOptions,
  task: (request: SendRequest) => Promise<T>,
): Promise<T> {
  const { signal } = options
  const stopped = new Error('The query was stopped.')
  if (signal?.aborted) throw stopped
  const child = startServer(options.env)
  const waiting = new Map<number, { resolve(value: unknown): void; reject(error: Error): void }>()
  let complaints = ''
  child.stderr.setEncoding('utf8').on('data', (text: string) => {
    if (complaints.length < 10_000) complaints += text
  })
  // A server that is gone is told by its end.
  child.stdin.on('error', () => {})
  createInterface({ input: child.stdout }).on('line', (line) => {
    const message = parseMessage(line)
    const call = message && waiting.get(message.id as number)
    if (!message || !call) return
    waiting.delete(message.id as number)
    if (!isRecord(message.error)) return call.resolve(message.result)
    call.reject(new ServerAnswerError(typeof message.error.message === 'string' ? message.error.message : ''))
  })

  let lastId = 0
  const send = (message: Record<string, unknown>) =>
    child.stdin.write(`${JSON.stringify({ jsonrpc: '2.0', ...message })}\n`)
  const request: SendRequest = (method, params) =>
    new Promise((resolve, reject) => {
      const id = ++lastId
      waiting.set(id, { resolve, reject })
      send({ id, method, params })
    })

  let timer: NodeJS.Timeout | undefined
  const failure = new Promise<never>((_resolve, reject) => {
    timer = setTimeout(() => reject(new Error(options.timeoutText)), options.timeoutMs)
    child.on('error', (error: NodeJS.ErrnoException) => {
      if (error.code === 'ENOENT') error.message = `${MISSING_PYTHON} (${error.message})`
      reject(error)
    })
    signal?.addEventListener('abort', () => reject(stopped))
    // After `exit` some output may still be on its way.
    child.on('close', (code) => {
      const exitText = options.exitText ?? ((status) => `Process exited with code ${status}`)
      reject(new Error(complaints.trim().slice(0, options.errorLength ?? 300) || exitText(code)))
    })
  })
  const work = async () => {
    await request('initialize', {
      protocolVersion: '2024-11-05',
      capabilities: {},
      clientInfo: { name: options.clientName, version: '1.0.0' },
    })
    send({ method: 'notifications/initialized' })
    return task(request)
  }
  try {
    return await Promise.race([work(), failure])
  } finally {
    clearTimeout(timer)
    if (waiting.size === 0) child.kill('SIGKILL')
    else endUnfinished(child)
    try {
      if (options.hasNext) prepareServer(options.env)
    } catch {
      // Where memory or files run out, this answer still holds.
    }
  }
}

/** The end of its input tells the server to stop what the database does for it. */
function endUnfinished(child: ChildProcess): void {
  child.stdin?.end()
  // For one that doesn't hear; this process need not stay for it.
  setTimeout(() => child.kill('SIGKILL'), 4000).unref()
}

function parseMessage(line: string): Record<string, unknown> | undefined {
  try {
    const message: unknown = JSON.parse(line)
    return isRecord(message) ? message : undefined
  } catch {
    return undefined
  }
}
