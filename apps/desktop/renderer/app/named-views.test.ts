/*
 * Opens every place of the main navigation and every settings page, and checks what a screen
 * reader would find there. `findGaps` gathers the faults of the current page as readable lines,
 * and an empty list means that it passes. The checks are polled, because a page may still be
 * drawing itself when the first one runs.
 */
import { createNodeRpcClient } from '@lumet/server-core/transport/node-rpc-client'
import { SETTINGS_PAGES } from '@lumet/shared/config/menus/settings-pages'
import type { Page } from 'playwright-core'
import { beforeAll, expect, test } from 'vitest'
import { openAppPage } from '../../../../tests/browser/app-page'
import { createWorkspace, startServerWithEngine } from '../../../../tests/running-server'
import type { RunningServer } from '../../../../tests/server-program'

let server: RunningServer
let workspaceId: string

beforeAll(async () => {
  const running = await startServerWithEngine()
  server = running.server
  workspaceId = await createWorkspace(server, 'Shop', ['Revenue'])
  // The sources' page shows an entry, and that of the automations has none.
  const client = createNodeRpcClient(server.url, { token: server.token, workspaceId })
  // The source only has to appear as an entry, so no service needs to answer at this address.
  const api = { baseUrl: 'http://127.0.0.1:9', authType: 'none' }
  await client.invoke('sources:create', workspaceId, {
    name: 'Wiki',
    provider: 'wiki',
    type: 'api',
    enabled: true,
    api,
  })
  client.destroy()
  return running.end
})

const NAMED =
  'button|checkbox|combobox|dialog|heading|img|link|listbox|menuitem|navigation|option|radio|radiogroup|region|searchbox|slider|switch|tab|textbox'

/** What a screen reader would call by its role alone, or say twice, and headings that leave out a level. */
async function findGaps(page: Page): Promise<string[]> {
  const lines = (await page.locator('body').ariaSnapshot()).split('\n').map((line) => line.trim())
  // A role must be followed by a quoted name: `- button "Send"` passes, `- button [disabled]` is
  // reported.
  const unnamed = lines.filter((line) => new RegExp(`^- (${NAMED})\\b(?! "\\S)`).test(line))
  const headings = await page
    .locator('[data-panel] :is(h1, h2, h3, h4)')
    .evaluateAll((all) => all.map((each) => each.outerHTML))
  // Reads the digit from the markup: `<h2 class=…` has 2 at index 2. The default stands in before
  // the first heading and counts as level 0, so a page has to begin with an `h1`.
  const levelOf = (heading = '<h0') => Number(heading[2])
  // An `h3` after an `h1` is reported, as 3 > 1 + 1. Going back up by several levels is fine.
  const skipping = headings.filter((heading, i) => levelOf(heading) > levelOf(headings[i - 1]) + 1)
  const tools = await page.context().newCDPSession(page)
  const { nodes } = await tools.send('Accessibility.getFullAXTree')
  // Polling calls this function again and again, and each call opens a session of its own.
  await tools.detach()
  const twice = nodes
    .filter(({ name, description }) => name?.value && name.value === description?.value)
    .map(({ name }) => `twice: ${JSON.stringify(name)}`)
  // A page that isn't drawn yet would show no gaps at all, so the lack of headings counts as one.
  return headings.length > 0 ? [...unnamed, ...skipping, ...twice] : ['a page without a heading']
}

test('each page is headed by its name, and all that one can press or fill in has one', async () => {
  const { page } = await openAppPage({ server, workspaceId })
  const places = page.getByRole('navigation', { name: 'Main navigation' }).getByRole('button')
  await places.first().waitFor()
  const readTitle = () => page.locator('[data-panel] h1').first().innerText()
  let title = ''
  for (const place of await places.all()) {
    await place.click()
    // Waits for the title to change, or the checks could still run on the page before. Two
    // neighbouring places therefore can't share a title.
    await expect.poll(readTitle).not.toBe(title)
    title = await readTitle()
    await expect.poll(() => findGaps(page), { message: title }).toEqual([])
  }
  for (const { id } of SETTINGS_PAGES) {
    const url = new URL(page.url())
    url.searchParams.set('route', `settings/${id}`)
    await page.goto(url.href)
    await page.locator('[data-panel] h2').first().waitFor()
    await expect.poll(() => findGaps(page), { message: id }).toEqual([])
  }
})
