/*
 * Goes through all entries of the settings list five times, then 45 times more, and divides the
 * page's memory at the end by that after the fifth pass. What loads once is mostly there by the
 * first measurement, so later growth points to something that the pages leave behind. The
 * workspace is created over RPC before the page opens, as the page is prepared with its id.
 */
import { createNodeRpcClient } from '@lumet/server-core/transport/node-rpc-client'
import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import type { Page } from 'playwright-core'
import { prepareAppPage, startBuiltServer } from '../app-in-browser'
import { measureMemory } from '../page-memory'

/** Whether the settings pages leave anything behind. */
export async function bench(): Promise<{ name: string; ratio: number; limit: number }[]> {
  const home = mkdtempSync(join(tmpdir(), 'lumet-bench-settings-'))
  process.env.HOME = home
  const server = await startBuiltServer()
  const client = createNodeRpcClient(server.url, { token: server.token })
  await client.invoke('onboarding:deferSetup')
  const { id } = (await client.invoke('server:createWorkspace', 'Bench')) as { id: string }
  client.destroy()
  const { page, origin, close } = await prepareAppPage(home, server, id)
  try {
    await page.goto(`${origin}/index.html?route=settings/general`)
    await openAllPages(page, 5)
    const early = await measureMemory(page)
    await openAllPages(page, 45)
    const late = await measureMemory(page)
    if (process.env.BENCH_SHOWS) console.log({ early, late })
    const name = 'the memory after opening all settings pages 50 times, against 5'
    return [{ name, ratio: late / early, limit: 1.2 }]
  } finally {
    await close()
    await server.end('SIGTERM')
    rmSync(home, { recursive: true, force: true, maxRetries: 3 })
  }
}

async function openAllPages(page: Page, times: number): Promise<void> {
  const entries = page.locator('[data-focus-zone="navigator"] li > button:first-of-type')
  await entries.first().waitFor()
  // Counted once, after the first entry has appeared. The locator searches anew at each use, so
  // `nth` still finds its entry if the list has been drawn again.
  const count = await entries.count()
  // One loop covers passes and entries: with eight entries, `i = 10` is index 2 in the second
  // pass.
  for (let i = 0; i < times * count; i++) {
    const entry = entries.nth(i % count)
    await entry.click()
    const title = (await entry.locator('span span').first().textContent())!
    // Makes sure that the page was really drawn before the next click. It relies on each page
    // repeating its entry's label as its main heading.
    await page.locator('[data-panel]').getByRole('heading', { name: title, level: 1 }).waitFor()
  }
}
