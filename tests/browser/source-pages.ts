/*
 * Puts a small HTTP server in front of Vite in middleware mode. A request whose path has a route
 * goes to that route, and the others go to Vite, which transforms the sources on demand.
 */
import { randomUUID } from 'node:crypto'
import { rmSync } from 'node:fs'
import { createServer as createHttpServer, type IncomingMessage, type ServerResponse } from 'node:http'
import { join } from 'node:path'
import { createServer } from 'vite'
import type { PageServer, Route } from '../../apps/desktop/shell/page-server'
import { ROOT } from '../../scripts/setup.mjs'

/** Serves the pages' sources as they are, with no build before. Slower to load than built pages. */
export async function serveSourcePages(): Promise<PageServer> {
  // Its own for each run: others may run at the same time.
  const cacheDir = join(ROOT, 'node_modules', `.vite-test-${randomUUID()}`)
  const vite = await createServer({
    configFile: join(ROOT, 'apps/desktop/vite.config.ts'),
    cacheDir,
    server: { middlewareMode: true, hmr: false, ws: false, watch: null },
    logLevel: 'error',
  })
  const routes = new Map<string, Route>()
  const server = createHttpServer((request: IncomingMessage, response: ServerResponse) => {
    // Routes match the path without its query: `/a?b=1` finds the route `/a`.
    const path = (request.url ?? '/').split('?')[0]!
    const route = routes.get(path)
    if (route) void route(request, response, '')
    else vite.middlewares(request, response)
  })
  await new Promise<void>((resolve) => server.listen(0, '127.0.0.1', resolve))
  const { port } = server.address() as { port: number }
  return {
    origin: `http://127.0.0.1:${port}`,
    route: (path, route) => void routes.set(path, route),
    close() {
      server.close()
      server.closeAllConnections()
      // The cache folder goes once Vite has closed, as Vite could still write to it before.
      // `close` itself doesn't wait for this.
      void vite.close().then(() => rmSync(cacheDir, { recursive: true, force: true }))
    },
  }
}
