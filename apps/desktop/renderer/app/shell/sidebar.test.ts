/*
 * Checks the sidebar in a browser page: the sessions under each workspace, the search, the places
 * below an entry, and orders changed by hand. The tests share one server with two workspaces, and
 * what they store stays for the next one. The order of the workspaces, for instance, is another
 * one after the third test. So a new test shouldn't count on the order in which they were made.
 */
import { readFileSync, writeFileSync } from 'node:fs'
import { getConfigPath } from '@lumet/shared/config/global-config'
import type { Page } from 'playwright-core'
import { beforeAll, expect, test, vi } from 'vitest'
import { openAppPage } from '../../../../../tests/browser/app-page'
import { createWorkspace, startServer } from '../../../../../tests/running-server'
import type { RunningServer } from '../../../../../tests/server-program'

let server: RunningServer
let workspaceId: string

beforeAll(async () => {
  const running = await startServer()
  server = running.server
  workspaceId = await createWorkspace(server, 'Sales', ['Revenue'])
  // Six sessions, the oldest first: one more than the section shows, so Old is the one left out.
  await createWorkspace(server, 'Stock', ['Old', 'Six', 'Five', 'Four', 'Three', 'Two'])
  return running.end
})

const section = (page: Page, name: string) => page.getByRole('region', { name })
const isAt = (page: Page, name: string) =>
  page.locator('[data-panel]').getByRole('heading', { name }).waitFor()

test('any chat of any workspace is one press away, and can be changed from afar', async () => {
  const { page, pageErrors } = await openAppPage({ server, workspaceId })
  const stock = section(page, 'Stock')
  // Must come before the count, which doesn't wait: in a section not yet drawn, Old would be
  // missing, too.
  await stock.getByText('Two').waitFor()
  expect(await stock.getByText('Old').count()).toBe(0)

  await stock.getByText('Three').click({ button: 'right' })
  await page.getByRole('menuitem', { name: 'Flag' }).click()
  // A flagged session moves to the front of its section.
  await expect.poll(() => stock.locator('[data-session]').first().textContent()).toMatch('Three')

  await page.getByRole('button', { name: 'Search sessions' }).click()
  // The blank and the capitals are there on purpose, as the search has to overlook both.
  await page.keyboard.type(' OLD')
  await page.getByText('1 result').waitFor()
  await page.getByRole('dialog').getByRole('button', { name: 'Old' }).click()
  await isAt(page, 'Old')
  // Once it is open, Old gets a place in the section that left it out before.
  await stock.locator('[aria-current]', { hasText: 'Old' }).waitFor()
  await page.getByRole('textbox').and(page.locator(':focus')).waitFor()
  await page.keyboard.type('Hello')
  await expect.poll(() => page.getByRole('textbox').textContent()).toBe('Hello')

  await section(page, 'Sales').getByText('Revenue').click()
  await isAt(page, 'Revenue')
  expect(pageErrors).toEqual([])
})

/** From the keyboard, once the code for that is there. */
async function moveUp(page: Page, name: string) {
  const item = page.locator('[data-item]', { hasText: name })
  const handle = item.getByRole('button', { name: `Move ${name}` })
  // The index among its siblings, read anew at each call, as the item moves.
  const place = () => item.evaluate((element) => [...element.parentElement!.children].indexOf(element))
  const start = await place()
  // A list that has just been drawn anew takes no key for a moment.
  await vi.waitFor(
    async () => {
      // Pressed again until the handle says that it is grabbed; each try has two seconds out of
      // twenty in all.
      await handle.press('Space')
      await expect.poll(() => handle.getAttribute('aria-grabbed'), { timeout: 2000 }).toBe('true')
    },
    { timeout: 20_000 },
  )
  await page.keyboard.press('ArrowUp')
  // Waits for the move before the item is dropped. An item that is already first can't pass here.
  await expect.poll(place).toBe(start - 1)
  await page.keyboard.press('Space')
}

test('the statuses are places of the list, in an order of the user’s own', async () => {
  const { page, pageErrors } = await openAppPage({ server, workspaceId })
  const entry = page.getByRole('button', { name: 'All sessions' })
  await entry.hover()
  await entry.locator('[data-chevron]').click()
  const places = page.locator('nav[aria-label="Sub navigation"] button')
  await places.getByText('Archived').click()
  await page.locator('[data-focus-zone="navigator"]').getByRole('heading', { name: 'Archived' }).waitFor()

  // Done goes one place up and so stands before Needs review; the reload then shows that the order
  // was stored.
  await moveUp(page, 'Done')
  const isMoved = () =>
    expect
      .poll(() => places.allTextContents())
      .toEqual([...['Backlog', 'To do', 'Done', 'Needs review', 'Cancelled'], ...['Flagged', 'Archived']])
  await isMoved()
  await page.reload()
  await isMoved()
  expect(pageErrors).toEqual([])
})

test('workspaces keep the order into which they are moved, in all windows, unless it can’t be stored', async () => {
  const [{ page }, other] = [
    await openAppPage({ server, workspaceId }),
    await openAppPage({ server, workspaceId }),
  ]
  const isOrder = (page: Page, ...names: string[]) =>
    expect.poll(() => page.locator('[data-workspace]').allTextContents()).toEqual(names)
  await isOrder(other.page, 'Sales', 'Stock')
  const config = readFileSync(getConfigPath())
  // Half a JSON object can't be read, so the new order can't be stored. The window must say so and
  // go back to the old order.
  writeFileSync(getConfigPath(), '{ "half a ')
  await moveUp(page, 'Stock')
  await page.getByText('Could not save: Workspaces').waitFor()
  await isOrder(page, 'Sales', 'Stock')
  // The same bytes return, so that the second move can be stored and the server has its workspaces
  // again.
  writeFileSync(getConfigPath(), config)
  await moveUp(page, 'Stock')
  // The other window was neither touched nor reloaded, so the new order must have been sent to it.
  for (const each of [page, other.page]) await isOrder(each, 'Stock', 'Sales')
})

test('automations have a place for each type, and a chat begun beside its workspace gets the list’s room', async () => {
  const { page } = await openAppPage({ server, workspaceId })
  const list = page.locator('[data-focus-zone="navigator"]')
  const entry = page.getByRole('button', { name: 'Automations' })
  await entry.hover()
  await entry.locator('[data-chevron]').click()
  await page.getByRole('button', { name: 'Event-based' }).click()
  await list.getByRole('heading', { name: 'Event-based' }).waitFor()
  await page.reload()
  // The section was open before the reload and has to be open again, or this button wouldn't be
  // there.
  await page.getByRole('button', { name: 'Event-based' }).waitFor()

  // After a reload, what loads above moves the row away from the pointer, and its button hides again.
  await vi.waitFor(async () => {
    // Each try hovers anew, since the button shows only under the pointer. The short limit on the
    // click leaves time for further tries.
    await page.locator('[data-workspace]', { hasText: 'Sales' }).hover()
    await section(page, 'Sales').getByRole('button', { name: 'New chat' }).first().click({ timeout: 2000 })
  }, 60_000)
  // The chat begun from the sidebar takes the list's room until an entry is chosen again.
  await list.waitFor({ state: 'hidden' })
  await page.getByRole('button', { name: 'All sessions' }).click()
  await list.getByText('Revenue').waitFor()
})
