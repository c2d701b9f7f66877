/*
 * Writes a short and a long file of four kinds of text into a session's folder, opens them by
 * turns in the page and reports the median of long over short for each kind. The session is
 * created over RPC first, since its answer names the folder to write to. The names given while
 * writing, such as `small.log`, are those that `openFile` later looks for as buttons, so the two
 * loops have to agree on them. The time is taken inside the page.
 */
import { createNodeRpcClient } from '@lumet/server-core/transport/node-rpc-client'
import type { Session } from '@lumet/shared/sessions/session-projection'
import { mkdtempSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import type { Page } from 'playwright-core'
import { prepareAppPage, startBuiltServer } from '../app-in-browser'
import { median } from '../median'

const ROUNDS = 9
const SIZES = { small: 10_000, large: 990_000 }

const TEXTS: Record<string, (i: number) => string> = {
  log: (i) => `2026-03-01 12:00:00 INFO request ${i} took ${i % 90} ms\n`,
  ts: (i) => `export const value${i} = { name: 'Order ${i}', total: ${i} * 2 }\n`,
  md: (i) => (i % 8 ? `The revenue of month ${i} rose in **every** region.\n\n` : `## Month ${i}\n\n`),
  json: (i) => `${i ? ',' : '['}{"id": ${i}, "name": "Order ${i}", "total": ${i * 2}}\n`,
}

/** What it costs to look at a long text, against a short one. */
export async function bench(): Promise<{ name: string; ratio: number; limit: number }[]> {
  const home = mkdtempSync(join(tmpdir(), 'lumet-bench-previews-'))
  process.env.HOME = home
  const server = await startBuiltServer()
  const client = createNodeRpcClient(server.url, { token: server.token })
  await client.invoke('onboarding:deferSetup')
  const { id } = (await client.invoke('server:createWorkspace', 'Bench')) as { id: string }
  const session = (await client.invoke('sessions:create', id, { name: 'Files' })) as Session
  const folder = session.sessionFolderPath!
  for (const [kind, lineOf] of Object.entries(TEXTS)) {
    for (const [name, size] of Object.entries(SIZES)) {
      let text = ''
      // Adds whole lines, so a text may exceed the size by part of its last line. The length
      // counts characters, which equals bytes here because the texts are plain ASCII.
      for (let i = 0; text.length < size; i++) text += lineOf(i)
      // The closing bracket is added here, as the loop doesn't know in advance which line will be
      // the last.
      writeFileSync(join(folder, `${name}.${kind}`), kind === 'json' ? `${text}]` : text)
    }
  }
  client.destroy()
  const { page, origin, close } = await prepareAppPage(home, server, id)
  try {
    await page.goto(`${origin}/index.html`)
    await page.getByText('Files', { exact: true }).first().click()
    await page.getByRole('button', { name: 'Info', exact: true }).click()
    const results = []
    for (const kind of Object.keys(TEXTS)) {
      const ratios: number[] = []
      for (let round = 0; round < ROUNDS; round++) {
        const small = await openFile(page, `small.${kind}`)
        const large = await openFile(page, `large.${kind}`)
        if (process.env.BENCH_SHOWS) console.log(kind, { small, large })
        // Round 0 warms up and is dropped, which leaves eight ratios for the median.
        if (round > 0) ratios.push(large / small)
      }
      results.push({
        name: `opening a .${kind} file of 1 MB, against 10 kB`,
        ratio: median(ratios),
        // Some 30 ms against 110: both are there at once.
        limit: 4,
      })
    }
    return results
  } finally {
    await close()
    await server.end('SIGTERM')
    rmSync(home, { recursive: true, force: true, maxRetries: 3 })
  }
}

/** From the click until the text is painted and the page answers again. */
async function openFile(page: Page, name: string): Promise<number> {
  const row = page.getByRole('button', { name, exact: true })
  await row.waitFor()
  // Runs as one function inside the page, so that no round trip between this process and the
  // browser counts in the time. The function is sent over as text and can't see variables from
  // here, so the name is passed as an argument.
  const time = await row.evaluate(async (element, fileName) => {
    const nextFrame = () => new Promise(requestAnimationFrame)
    const start = performance.now()
    ;(element as HTMLElement).click()
    // Reading the whole text would cost more than showing it.
    const isShown = () => {
      // Matches the end of the label, so a preview of the file opened before, still on screen,
      // isn't taken for the new one.
      const preview = document.querySelector(`section[aria-label$="${fileName}"]`)
      const texts = preview && document.createTreeWalker(preview, NodeFilter.SHOW_TEXT)
      let length = 0
      while (length <= 1000 && texts?.nextNode()) length += (texts.currentNode as Text).length
      return length > 1000
    }
    while (!isShown()) await nextFrame()
    // A frame callback runs before its frame is painted, so the text found above is on screen only
    // by the next one. The timeout then has to wait for its turn, which adds the time of a page
    // that is still busy.
    await nextFrame()
    await new Promise((resolve) => setTimeout(resolve))
    return performance.now() - start
  }, name)
  // Lies outside the measured time and gives work left over from this file a chance to end before
  // the next click.
  await page.waitForTimeout(600)
  return time
}
