/**
 * Opens a page of the app in a real browser, against a real server, without the desktop shell:
 *
 *   const { programPath, remove } = await buildServerProgram()
 *   const server = await startServerProgram(programPath)
 *   const { page, asked } = await openAppPage({ server, workspaceId })
 *   await page.getByRole('button', { name: 'New chat' }).click()
 *
 * `page` is playwright's. The page's `desktopApi` is the real one; only the main process is played: `answers` says
 * what it answers, and `asked` holds what it was asked. Everything closes by itself when the test file is done.
 *
 * The pages are served as they were last built. While you work on them, run the tests with PAGES=source before the
 * command, which serves the sources as they are.
 */
import { existsSync } from 'node:fs'
import { readFile } from 'node:fs/promises'
import { homedir } from 'node:os'
import { join } from 'node:path'
import { chromium, type Browser, type Page } from 'playwright-core'
import { afterAll } from 'vitest'
import { startPageServer, type PageServer } from '../../apps/desktop/shell/page-server'
import { BROWSERS, findCommand, ROOT } from '../../scripts/setup.mjs'
import { serveSourcePages } from './source-pages'
import { standInForShell, type MainAnswers, type ShellStandIn } from './shell-stand-in'

export interface AppPageOptions {
  server: { url: string; token: string }
  workspaceId?: string
  /** Another page than the app's own. */
  file?: 'playground.html'
  query?: Record<string, string>
  answers?: MainAnswers
  width?: number
  height?: number
  /**
   * Whether the test moves the time by `page.clock`. Installed later, it would run behind the bridge's script after a
   * reload: that could not clear its first timers any more, and the line would be cut ten seconds later.
   */
  hasClock?: boolean
}

export interface AppPage extends ShellStandIn {
  page: Page
  /** Uncaught errors of the page's scripts. */
  pageErrors: Error[]
}

interface Stage {
  browser: Browser
  pageServer: PageServer
  galleryServer: PageServer
  bridgeScript: string
}

// Begun at once, while the test still starts its server.
const stage = setStage()
stage.catch(() => {})

export async function openAppPage(options: AppPageOptions): Promise<AppPage> {
  const { server, workspaceId, file, query = {}, answers = {} } = options
  const { width = 1400, height = 900 } = options
  const { browser, bridgeScript, ...servers } = await stage
  const pageServer = file ? servers.galleryServer : servers.pageServer
  const { page, pageErrors } = await openEmptyPage(browser, { width, height })
  if (options.hasClock) await page.clock.install()
  const setup = {
    server: { kind: 'only' as const, url: server.url, token: server.token, workspaceId },
    systemWarnings: { vcredistMissing: false },
    isServerModeOffered: true,
    optionalViews: ['automations', 'skillMarketplace'],
  }
  const standIn = await standInForShell(page, pageServer, { bridgeScript, setup, answers })
  await page.goto(`${pageServer.origin}/${file ?? 'index.html'}?${new URLSearchParams(query)}`)
  return { page, pageErrors, ...standIn }
}

/** A page of the gallery without the desktop's bridge: what it shows is answered by the gallery, or by the sample. */
export async function openGalleryPage(
  query: Record<string, string>,
): Promise<Pick<AppPage, 'page' | 'pageErrors'>> {
  const { browser, galleryServer } = await stage
  const { page, pageErrors } = await openEmptyPage(browser, { width: 1400, height: 900 })
  await page.goto(`${galleryServer.origin}/playground.html?${new URLSearchParams(query)}`)
  return { page, pageErrors }
}

async function openEmptyPage(browser: Browser, viewport: { width: number; height: number }) {
  const page = await browser.newPage({ viewport })
  page.setDefaultTimeout(90_000)
  const pageErrors: Error[] = []
  page.on('pageerror', (error) => {
    // The development server's own reload channel is off.
    if (!error.message.startsWith('WebSocket closed without opened')) pageErrors.push(error)
  })
  return { page, pageErrors }
}

async function setStage(): Promise<Stage> {
  const isSource = process.env.PAGES === 'source'
  const pages = isSource ? serveSourcePages() : serveBuiltPages('pages')
  const gallery = isSource ? pages : serveBuiltPages('gallery')
  const scriptFile = join(ROOT, 'build/bridge/bootstrap.js')
  const [pageServer, galleryServer, browser] = await Promise.all([
    pages,
    gallery,
    chromium.launch({
      executablePath: findCommand(BROWSERS) ?? undefined,
      args: [
        '--disable-quic',
        '--disable-features=WebUIOmniboxPopup,WebUIOmniboxAimPopup,WebUIOmniboxFullPopup',
      ],
    }),
  ])
  return { browser, pageServer, galleryServer, bridgeScript: await readFile(scriptFile, 'utf8') }
}

afterAll(async () => {
  const { browser, pageServer, galleryServer } = await stage
  await browser.close()
  for (const each of new Set([pageServer, galleryServer])) each.close()
})

function serveBuiltPages(name: 'pages' | 'gallery'): Promise<PageServer> {
  const pagesFolder = join(ROOT, 'build', name)
  if (!existsSync(pagesFolder)) {
    throw new Error('The pages are not built yet: run `npm test`, or set PAGES=source.')
  }
  const iconFile = join(ROOT, 'resources', 'brands', 'orvan-code', 'icon.png')
  return startPageServer({ pagesFolder, iconFile, portFile: join(homedir(), `${name}-port`) })
}
