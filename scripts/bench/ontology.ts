/*
 * Measures a large ontology from two sides: how long the server takes to deliver the graph of a
 * domain with 100 tables, and how the page responds while a graph is laid out. `measureOpening`
 * starts a server and a database and divides by the time of a trivial query. `measurePage` starts
 * neither; it serves the gallery build and opens a playground page in a browser. The two run one
 * after the other, so they don't disturb each other's times. `compareTyping` expects a page in
 * which `openDomain` has already opened the domain.
 */
import { createNodeRpcClient } from '@lumet/server-core/transport/node-rpc-client'
import { invoke } from '@lumet/shared/protocol/contract'
import { DATA_SOURCES } from '@lumet/shared/protocol/contracts/data-sources'
import { ONTOLOGY } from '@lumet/shared/protocol/contracts/ontology'
import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { chromium, type Page } from 'playwright-core'
import { findBrowser } from '../../apps/desktop/shell/find-browser'
import { startPageServer } from '../../apps/desktop/shell/page-server'
import { startShopDatabase } from '../../tests/warehouse/shop-database.mjs'
import { startBuiltServer } from '../app-in-browser'
import { compare } from '../compare-times'
import { typeKeys, watchKeys } from '../key-times'
import { median } from '../median'

const TABLES = 100
const ROUNDS = 5

/** What a large ontology costs whoever looks at it. */
export async function bench(): Promise<{ name: string; ratio: number; limit: number }[]> {
  const home = mkdtempSync(join(tmpdir(), 'lumet-bench-ontology-'))
  process.env.HOME = home
  try {
    return [
      {
        name: `opening a domain of ${TABLES} tables, against a query of one value`,
        ratio: await measureOpening(),
        limit: 30,
      },
      ...(await measurePage(home)),
    ]
  } finally {
    rmSync(home, { recursive: true, force: true, maxRetries: 3 })
  }
}

async function measureOpening(): Promise<number> {
  const [server, shop] = await Promise.all([startBuiltServer(), startShopDatabase()])
  // This client carries no workspace, because none exists yet. Its one call creates the workspace
  // whose id the second client then carries in all its calls.
  const visitor = createNodeRpcClient(server.url, { token: server.token })
  const { id: workspaceId } = (await visitor.invoke('server:createWorkspace', 'Bench')) as { id: string }
  const client = createNodeRpcClient(server.url, { token: server.token, workspaceId })
  try {
    const connection = { host: '127.0.0.1', port: shop.port, user: 'postgres', password: 'x' }
    const input = { name: 'Bench', ...connection, database: 'postgres' }
    const { id } = await invoke(client, DATA_SOURCES.createTavrelDataSource, input)
    await invoke(client, DATA_SOURCES.bindTavrelDataSource, workspaceId, id)
    const prepared = await invoke(client, ONTOLOGY.initOntology)
    if (!prepared.success) throw new Error(JSON.stringify(prepared))
    const tables = Array.from({ length: TABLES }, (_, n) => ({
      name: `t${n}`,
      business_domain: 'Large',
      base_table: { schema: 'public', table: `t${n}` },
    }))
    for (const { name } of tables)
      await shop.db.exec(`CREATE TABLE ${name} (a int, b int, c int, d int, e int)`)
    // One row describes all the tables, in the single domain `Large` that the measured call asks
    // for by name. It has to be in place before the ontology is built.
    await shop.db.query('INSERT INTO semantic.views (view_name, definition) VALUES ($1, $2)', [
      'large',
      JSON.stringify({ tables }),
    ])
    const built = await invoke(client, ONTOLOGY.buildOntology)
    if (!built.success) throw new Error(built.error)
    return await compare(
      async () => {
        const { nodes } = await invoke(client, ONTOLOGY.getOntologyGraph, 'Large')
        // With 100 tables this expects 601 nodes, which fits one for the domain and six per table:
        // the table itself and its columns a to e. The check runs with each measured call, so an
        // empty or partial graph can't pass for a fast one.
        if (nodes.length !== 1 + 6 * TABLES) throw new Error(`${nodes.length} nodes`)
      },
      () => invoke(client, DATA_SOURCES.executeTavrelSqlByDataSource, id, 'SELECT 1'),
      ROUNDS,
      3,
    )
  } finally {
    for (const each of [visitor, client]) each.destroy()
    await server.end('SIGTERM')
    await shop.close()
  }
}

async function measurePage(home: string) {
  const pageServer = await startPageServer({
    pagesFolder: 'build/gallery',
    iconFile: 'resources/brands/orvan-code/icon.png',
    portFile: join(home, 'page-port'),
  })
  const browser = await chromium.launch({ executablePath: findBrowser(), args: ['--disable-quic'] })
  try {
    const page = await browser.newPage({ viewport: { width: 1400, height: 900 } })
    let asked = 0
    // Counts the console lines that name the call. The listener is attached before the page loads,
    // so lines printed during loading count too.
    page.on('console', (line) => {
      if (line.text().includes('getOntologyGraph')) asked += 1
    })
    // An init script runs before the page's own scripts, but just for loads that follow, so it has
    // to be registered before `goto`.
    await page.addInitScript(watchKeys)
    await page.goto(`${pageServer.origin}/playground.html?sample=ontology-graph#large`)
    await openDomain(page)
    // Taken after the first opening, so that `asked - first` holds only what came later. If the
    // first opening logs one request and the second none, the result is 1 - 1 = 0; a single
    // further request exceeds the limit.
    const first = asked
    const ratios: number[] = []
    for (let round = 0; round < ROUNDS; round++) ratios.push(await compareTyping(page))
    await page.getByRole('button', { name: 'Back to overview' }).click()
    await openDomain(page)
    return [
      {
        name: 'a key press while 500 nodes are laid out, against one before',
        ratio: median(ratios),
        limit: 1.5,
      },
      { name: 'requests when a domain is opened again', ratio: asked - first, limit: 0 },
    ]
  } finally {
    await browser.close()
    pageServer.close()
  }
}

async function openDomain(page: Page): Promise<void> {
  await page.getByTitle(/^Sales — /).click()
  // The text also matches nodes such as `table_70`. Waiting on a locator with several matches
  // fails in Playwright, hence `first`.
  await page.locator('.react-flow__node', { hasText: 'table_7' }).first().waitFor()
}

/**
 * Types once while the page is at rest, then clicks a table to set off a new layout and types
 * again at once. The result is the slowdown: 12 during the layout against 10 at rest gives 1.2.
 */
async function compareTyping(page: Page): Promise<number> {
  const input = page.getByRole('textbox')
  await input.click()
  // The last layout and the way to it are done by then.
  await page.waitForTimeout(4000)
  const still = await typeKeys(page)
  await page
    .getByRole('button', { name: /^table_/ })
    .first()
    .click()
  // The click on the table took the focus away, and without it the keys wouldn't reach the text
  // box.
  await input.click()
  const during = await typeKeys(page)
  if (process.env.BENCH_SHOWS) console.log({ still, during })
  return during / still
}
