import { readFileSync } from 'node:fs'
import { join } from 'node:path'
import { chromium, type Page } from 'playwright-core'
import { findBrowser } from '../apps/desktop/shell/find-browser'
import { startPageServer } from '../apps/desktop/shell/page-server'
import { standInForShell } from '../tests/browser/shell-stand-in'
import { startServerProgram, type RunningServer } from '../tests/server-program'

/** The built server without windows, with its engine. */
export const startBuiltServer = () =>
  startServerProgram(join(process.cwd(), 'build/main/headless.mjs'), {
    ORVAN_CODE_CLI: join(process.cwd(), 'vendor/orvan-code/dist/cli.js'),
  })

/** An empty page in which the built app can be opened, at `origin`. */
export async function prepareAppPage(
  home: string,
  { url, token }: RunningServer,
  workspaceId: string,
): Promise<{ page: Page; origin: string; close: () => Promise<void> }> {
  const pageServer = await startPageServer({
    pagesFolder: 'build/pages',
    iconFile: 'resources/brands/orvan-code/icon.png',
    portFile: join(home, 'page-port'),
  })
  const browser = await chromium.launch({ executablePath: findBrowser(), args: ['--disable-quic'] })
  const page = await browser.newPage({ viewport: { width: 1400, height: 900 } })
  await standInForShell(page, pageServer, {
    bridgeScript: readFileSync('build/bridge/bootstrap.js', 'utf8'),
    setup: {
      server: { kind: 'only', url, token, workspaceId },
      systemWarnings: { vcredistMissing: false },
      isServerModeOffered: false,
      optionalViews: [],
    },
    answers: {},
  })
  // The page has not gone to the app yet, so a caller can still add init scripts before its first
  // `goto`.
  return {
    page,
    origin: pageServer.origin,
    // The browser closes before the server it loads from. The RPC server is not touched: whoever
    // started it ends it.
    async close() {
      await browser.close()
      pageServer.close()
    },
  }
}
