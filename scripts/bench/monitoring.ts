/*
 * Points `HOME` to a temporary folder, starts the built server and a shop database, opens the
 * monitoring page on that database and divides the page's memory after 100 refreshes by that after
 * ten. The ratio stays near 1 as long as a redraw releases what the one before it held. The
 * instance has to exist before the page opens, and `refresh` returns with a chart on screen, so
 * both measurements see the page in the same state.
 */
import { createNodeRpcClient } from '@lumet/server-core/transport/node-rpc-client'
import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import type { Page } from 'playwright-core'
import { startShopDatabase } from '../../tests/warehouse/shop-database.mjs'
import { prepareAppPage, startBuiltServer } from '../app-in-browser'
import { measureMemory } from '../page-memory'

/** Whether the charts of an instance leave anything behind when they are drawn anew. */
export async function bench(): Promise<{ name: string; ratio: number; limit: number }[]> {
  const home = mkdtempSync(join(tmpdir(), 'lumet-bench-monitoring-'))
  // Set before the server starts, so that whatever reads `HOME` from here on gets the temporary
  // folder.
  process.env.HOME = home
  const [server, shop] = await Promise.all([startBuiltServer(), startShopDatabase({ graph: false })])
  const workspaceId = await prepareInstance(server, shop.port)
  const { page, origin, close } = await prepareAppPage(home, server, workspaceId)
  try {
    await page.goto(`${origin}/index.html?route=monitoring`)
    await page.getByRole('button', { name: /^Shop.*Running/ }).click()
    await refresh(page, 10)
    const early = await measureMemory(page)
    // Ten refreshes are done already, so these 90 make 100. A first measurement of 200 and a
    // second of 230 would give 1.15, just within the limit.
    await refresh(page, 90)
    const late = await measureMemory(page)
    if (process.env.BENCH_SHOWS) console.log({ early, late })
    const name = 'the memory after 100 refreshes of an instance’s charts, against 10'
    return [{ name, ratio: late / early, limit: 1.2 }]
  } finally {
    await close()
    await server.end('SIGTERM')
    await shop.close()
    rmSync(home, { recursive: true, force: true, maxRetries: 3 })
  }
}

/**
 * Sets everything up over RPC instead of through the page, so that none of these steps adds to the
 * memory measured there.
 */
async function prepareInstance({ url, token }: { url: string; token: string }, port: number) {
  const client = createNodeRpcClient(url, { token })
  await client.invoke('onboarding:deferSetup')
  const { id } = (await client.invoke('server:createWorkspace', 'Bench')) as { id: string }
  const connection = { host: '127.0.0.1', port, user: 'postgres', password: 'pass', database: 'postgres' }
  await client.invoke('tavrel:dataSources:create', { name: 'Shop', ...connection })
  await client.invoke('tavrel:dataSources:setCloudCredentials', 'bench', 'none-needed', '')
  client.destroy()
  return id
}

async function refresh(page: Page, times: number): Promise<void> {
  const chart = page.locator('[data-panel] canvas').first()
  await chart.waitFor()
  for (let i = 0; i < times; i++) {
    await page.getByRole('button', { name: '刷新', exact: true }).click()
    // Without this wait the old canvas would satisfy the next one at once, and the clicks could
    // run ahead of the redraws that they are meant to cause.
    await chart.waitFor({ state: 'detached' })
    await chart.waitFor()
  }
}
