import { createServer, type Server } from 'node:http'
import { generateCallbackPage } from './callback-page'
import { FLOW_TTL_MS } from './flow-store'

export interface CallbackServerOptions {
  /** Only this port is tried. */
  port?: number
  callbackPaths?: string[]
  /** Where the page leads after a success. */
  deeplinkUrl?: string
  /** Milliseconds until nobody waits any longer. */
  timeoutMs?: number
}

export interface CallbackServer {
  /** The parameters with which the browser came back. Never settles when the owner closes the server before. */
  promise: Promise<{ query: Record<string, string> }>
  /** Any page in the browser can come here, so only a visit with this state ends the sign-in. */
  expectState: (state: string) => void
  /** Without a path. */
  url: string
  close: () => void
}

const START_PORT = 6477
const MAX_PORT_ATTEMPTS = 100
const HTML = { 'content-type': 'text/html; charset=utf-8' }

/** Waits on this machine for the one visit with which a sign-in in the user's browser ends. */
export async function createCallbackServer(options: CallbackServerOptions = {}): Promise<CallbackServer> {
  const { callbackPaths = ['/callback', '/oauth/callback'], deeplinkUrl, timeoutMs = FLOW_TTL_MS } = options
  const server = createServer()
  const port = await listen(server, options.port)
  let expected: string | undefined
  const promise = new Promise<{ query: Record<string, string> }>((resolve, reject) => {
    server.on('error', reject)
    const timer = setTimeout(() => {
      server.close()
      reject(new Error('The sign-in took too long'))
    }, timeoutMs)
    server.on('close', () => clearTimeout(timer))
    server.on('request', (request, response) => {
      const { pathname, searchParams } = new URL(`http://localhost${request.url}`)
      if (!callbackPaths.includes(pathname)) return response.writeHead(404, HTML).end('Not found')
      const query = Object.fromEntries(searchParams)
      if (expected === undefined || query.state !== expected) {
        const detail = 'This answer belongs to another sign-in'
        const page = generateCallbackPage({
          title: 'Authorization Failed',
          isSuccess: false,
          errorDetail: detail,
        })
        return response.writeHead(400, HTML).end(page)
      }
      const isSuccess = Boolean(query.code) && !query.error
      const page = generateCallbackPage({
        title: query.error ? 'Authorization Failed' : 'Authorization Complete',
        isSuccess,
        errorDetail: query.error_description || query.error,
        deeplinkUrl: isSuccess ? deeplinkUrl : undefined,
      })
      response.writeHead(200, { ...HTML, connection: 'close' }).end(page)
      server.close()
      resolve({ query })
    })
  })
  promise.catch(() => {
    // Whoever waits for it hears of it.
  })
  const expectState = (state: string) => void (expected = state)
  return { promise, expectState, url: `http://localhost:${port}`, close: () => server.close() }
}

async function listen(server: Server, fixedPort: number | undefined): Promise<number> {
  const count = fixedPort === undefined ? MAX_PORT_ATTEMPTS : 1
  const first = fixedPort ?? START_PORT
  for (let port = first; port < first + count; port++) if (await tryListen(server, port)) return port
  throw new Error(
    fixedPort === undefined
      ? `No available port found in range ${START_PORT}-${START_PORT + MAX_PORT_ATTEMPTS - 1}`
      : `Port ${fixedPort} is already in use`,
  )
}

function tryListen(server: Server, port: number): Promise<boolean> {
  return new Promise((resolve, reject) => {
    const onError = (error: NodeJS.ErrnoException) => {
      server.off('listening', onListening)
      if (error.code === 'EADDRINUSE') resolve(false)
      else reject(error)
    }
    const onListening = () => {
      server.off('error', onError)
      resolve(true)
    }
    server.once('error', onError).once('listening', onListening).listen(port, 'localhost')
  })
}
