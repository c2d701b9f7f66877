/*
 * Starts an HTTP server that tries the registered routes first, then the icon, then files in the
 * pages folder. Routes live in a map that is read anew for each request, so they can be added
 * while the server already runs. Whatever an answer throws or rejects with ends in one place, as
 * status 500 if nothing was sent yet.
 */
import { createReadStream } from 'node:fs'
import { stat } from 'node:fs/promises'
import { createServer, type IncomingMessage, type ServerResponse } from 'node:http'
import { extname, join } from 'node:path'
import { ICON_PATH } from './page/page-protocol'
import { listenOnKeptPort } from './page-port'

const CONTENT_TYPES: Record<string, string> = {
  '.html': 'text/html; charset=utf-8',
  '.js': 'text/javascript; charset=utf-8',
  '.mjs': 'text/javascript; charset=utf-8',
  '.css': 'text/css; charset=utf-8',
  '.json': 'application/json',
  '.map': 'application/json',
  '.svg': 'image/svg+xml',
  '.png': 'image/png',
  '.jpg': 'image/jpeg',
  '.gif': 'image/gif',
  '.webp': 'image/webp',
  '.wasm': 'application/wasm',
  '.woff2': 'font/woff2',
}

/** `rest` is what follows the route's path. */
export type Route = (request: IncomingMessage, response: ServerResponse, rest: string) => void | Promise<void>

export interface PageServer {
  origin: string
  /** Serves everything below the path. */
  route(path: string, route: Route): void
  close(): void
}

/** Serves the built pages to this machine. Nothing secret lies there: routes that need a key check it. */
export async function startPageServer(options: {
  pagesFolder: string
  iconFile: string
  portFile: string
}): Promise<PageServer> {
  const routes = new Map<string, Route>()
  const answer = async (request: IncomingMessage, response: ServerResponse) => {
    const { pathname } = new URL(request.url ?? '/', 'http://pages')
    for (const [path, route] of routes) {
      // The slash keeps whole segments apart: "/ask" takes "/ask" and "/ask/x", but not "/asking".
      // Where two routes fit, the one registered first wins.
      if (pathname === path || pathname.startsWith(`${path}/`)) {
        // For the route "/ask", "/ask/x/y" leaves "x/y", and "/ask" itself leaves an empty rest.
        return route(request, response, pathname.slice(path.length + 1))
      }
    }
    if (pathname === ICON_PATH) return sendFile(response, options.iconFile)
    // The parser has resolved every "..", but not an encoded separator.
    const path = decodeURIComponent(pathname)
    // "/a/..%2Fb" becomes "/a/../b" only by decoding, and joining would then climb a folder.
    // Backslashes split too, as they separate folders on Windows. A name such as "a..b" is let
    // through.
    if (path.split(/[/\\]/).includes('..')) return sendNothing(response)
    return sendFile(response, join(options.pagesFolder, path))
  }
  const server = createServer((request, response) => {
    answer(request, response).catch(() => {
      // Once headers are out, writing them again would throw, so the response can only be ended.
      if (!response.headersSent) response.writeHead(500)
      response.end()
    })
  })
  const port = await listenOnKeptPort(server, options.portFile)
  return {
    origin: `http://127.0.0.1:${port}`,
    route: (path, route) => void routes.set(path, route),
    close() {
      server.close()
      // Closing alone takes no new connections but leaves those with a response still under way
      // open.
      server.closeAllConnections()
    },
  }
}

async function sendFile(response: ServerResponse, file: string): Promise<void> {
  const found = await stat(file).catch(() => undefined)
  if (!found?.isFile()) return sendNothing(response)
  response.writeHead(200, {
    'content-type': CONTENT_TYPES[extname(file)] ?? 'application/octet-stream',
    'content-length': found.size,
    // The build names these files by their content.
    'cache-control': /[/\\]assets[/\\]/.test(file) ? 'max-age=31536000, immutable' : 'no-store',
  })
  createReadStream(file)
    .on('error', () => response.destroy())
    .pipe(response)
}

function sendNothing(response: ServerResponse): void {
  response.writeHead(404).end()
}
