/*
 * Opens the built app twice, once with two workspaces and once with twenty more, and compares how
 * long a switch between the first two takes in each. Every app has its own home, server and page;
 * the switches alternate between the apps within a round. Around the rounds it also counts the
 * engine processes on the machine, so that any started by switching show up as a difference.
 */
import { createNodeRpcClient } from '@lumet/server-core/transport/node-rpc-client'
import { execFileSync } from 'node:child_process'
import { mkdirSync, mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import type { Page } from 'playwright-core'
import { prepareAppPage, startBuiltServer } from '../app-in-browser'
import { median } from '../median'

const ROUNDS = 9
const OTHERS = 20
const SESSIONS_EACH = 25
const ENGINE = join(process.cwd(), 'vendor/orvan-code/dist/cli.js')

/** Whether the workspaces that a window does not show cost anything when it goes from one to another. */
export async function bench(): Promise<{ name: string; ratio: number; limit: number }[]> {
  const root = mkdtempSync(join(tmpdir(), 'lumet-bench-workspaces-'))
  // One after the other, never in parallel: `openApp` sets HOME for the whole process, and two at
  // once would mix up their homes.
  const few = await openApp(join(root, 'few'), 0)
  const many = await openApp(join(root, 'many'), OTHERS)
  try {
    // The start itself asks the engine for models, and for the sessions of the first workspace.
    await few.page.waitForTimeout(6000)
    // Counted after the wait, so that engines from the start itself are not blamed on switching.
    const enginesBefore = countEngines()
    const ratios: number[] = []
    for (let round = 0; round <= ROUNDS; round++) {
      // The app opens on the first workspace, so round 0 goes to Second, round 1 to First, and so
      // on. Each switch thus leads to a workspace that is not shown.
      const name = round % 2 ? 'First' : 'Second'
      const alone = await switchTo(few.page, name)
      const beside = await switchTo(many.page, name)
      if (process.env.BENCH_SHOWS) console.log({ alone, beside })
      // The first round warms up.
      if (round > 0) ratios.push(beside / alone)
    }
    const engines = countEngines() - enginesBefore
    return [
      { name: 'switching workspaces beside 20 others, against none', ratio: median(ratios), limit: 1.2 },
      { name: 'engines started by switching', ratio: engines, limit: 0 },
    ]
  } finally {
    for (const app of [few, many]) await app.close()
    rmSync(root, { recursive: true, force: true, maxRetries: 3 })
  }
}

async function openApp(home: string, others: number): Promise<{ page: Page; close: () => Promise<void> }> {
  mkdirSync(home)
  process.env.HOME = home
  const server = await startBuiltServer()
  const client = createNodeRpcClient(server.url, { token: server.token })
  await client.invoke('onboarding:deferSetup')
  const names = ['First', 'Second', ...Array.from({ length: others }, (_, i) => `Other ${i}`)]
  const ids: string[] = []
  for (const name of names) {
    const { id } = (await client.invoke('server:createWorkspace', name)) as { id: string }
    ids.push(id)
    // Makes 24 numbered sessions; the one after the loop completes the 25 and bears the
    // workspace's own name, by which `switchTo` finds and recognises it.
    for (let i = 1; i < SESSIONS_EACH; i++)
      await client.invoke('sessions:create', id, { name: `${name} ${i}` })
    await client.invoke('sessions:create', id, { name })
  }
  client.destroy()
  const { page, origin, close } = await prepareAppPage(home, server, ids[0]!)
  await page.goto(`${origin}/index.html`)
  // Until this session is listed, the first switch would have nothing to click.
  await page.locator('[data-session][title="Second"]').waitFor()
  return {
    page,
    async close() {
      await close()
      await server.end('SIGTERM')
    },
  }
}

/** From the press on a chat of the other workspace until it is laid out: whole frames would be too coarse a measure. */
async function switchTo(page: Page, name: string): Promise<number> {
  // As long as a user looks at the last one.
  await page.waitForTimeout(1500)
  // Clock, click and observer all run inside the page, so no round trip to this process is timed.
  // The name is passed as an argument because the function cannot reach variables out here.
  return page.evaluate((name) => {
    const start = performance.now()
    return new Promise<number>((resolve) => {
      const observer = new MutationObserver(() => {
        const title = document.querySelector<HTMLElement>('[data-panel] h1')
        // Reading `offsetHeight` makes the browser lay out the page, so the time includes layout.
        // A height of 0 means the title is there but not yet visible.
        if (title?.textContent !== name || title.offsetHeight === 0) return
        observer.disconnect()
        resolve(performance.now() - start)
      })
      // Set up before the click, so that changes made during the click itself are noticed too.
      observer.observe(document.body, { subtree: true, childList: true, characterData: true })
      document.querySelector<HTMLElement>(`[data-session][title="${name}"]`)!.click()
    })
  }, name)
}

function countEngines(): number {
  // There is no `ps` on Windows. Both counts are then 0, and so is their difference.
  if (process.platform === 'win32') return 0
  const programs = execFileSync('ps', ['-A', '-o', 'args='], { encoding: 'utf8' })
  // Matches the engine's full path in the command line, so engines that other programs started
  // from this folder count too; only the difference between two counts tells something.
  return programs.split('\n').filter((program) => program.includes(ENGINE)).length
}
