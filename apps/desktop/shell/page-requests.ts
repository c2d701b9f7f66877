/*
 * Keeps two separate tables of handlers by name: one for calls that arrive with their window
 * already known, one for blocking requests that come over HTTP. Both end in the same runner, which
 * turns the outcome into a result object with either a value or an error. Registering a name again
 * replaces its former handler.
 */
import { errorText } from '@lumet/core/error-text'
import type { IncomingMessage } from 'node:http'
import type { Route } from './page-server'
import { KEY_HEADER, type CallResult } from './page/page-protocol'
import type { Win, WindowHandler } from './shell-types'

export interface PageRequests {
  handle: (name: string, handler: WindowHandler) => void
  handleSync: (name: string, handler: WindowHandler) => void
  call: (window: Win, name: string, args: unknown[]) => Promise<CallResult>
  /** Answers the blocking requests of the window that the key belongs to. */
  route: (findWindow: (key: string) => Win | undefined) => Route
}

/** The handlers of what pages ask. */
export function createPageRequests(): PageRequests {
  const handlers = new Map<string, WindowHandler>()
  const blocking = new Map<string, WindowHandler>()
  return {
    handle: (name, handler) => void handlers.set(name, handler),
    handleSync: (name, handler) => void blocking.set(name, handler),
    call: (window, name, args) => run(handlers, window, name, args),
    route: (findWindow) => async (request, response) => {
      const window = findWindow(String(request.headers[KEY_HEADER]))
      // The key must lead to a window before the body is read, as the handler then acts for that
      // window.
      if (!window || request.method !== 'POST') return void response.writeHead(403).end()
      const { name, args } = JSON.parse(await readText(request)) as { name: string; args: unknown[] }
      const result = await run(blocking, window, name, args)
      response.writeHead(200, { 'content-type': 'application/json', 'cache-control': 'no-store' })
      response.end(JSON.stringify(result))
    },
  }
}

async function run(
  handlers: Map<string, WindowHandler>,
  window: Win,
  name: string,
  args: unknown[],
): Promise<CallResult> {
  const handler = handlers.get(name)
  if (!handler) return { error: `No handler for ${name}` }
  try {
    // Awaiting here lets a rejected promise reach the catch just as a direct throw does.
    return { value: await handler(window, ...args) }
  } catch (error) {
    return { error: errorText(error) }
  }
}

async function readText(request: IncomingMessage): Promise<string> {
  const chunks: Buffer[] = []
  for await (const chunk of request) chunks.push(chunk as Buffer)
  // Decoded only once joined, since a character of several bytes may be split between two chunks.
  return Buffer.concat(chunks).toString()
}
