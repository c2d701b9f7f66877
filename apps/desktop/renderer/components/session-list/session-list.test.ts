/*
 * Drives the session list in a browser page with keyboard and mouse, against one server that all
 * tests share. Each test opens its list through `openList`, which makes a workspace of its own, so
 * sessions that one test archives or deletes are not missed by another. The page changes some time
 * after an input, so the steps wait for visible effects with `waitFor` and `expect.poll` before
 * they go on.
 */
import type { Page } from 'playwright-core'
import { beforeAll, expect, test } from 'vitest'
import { openAppPage } from '../../../../../tests/browser/app-page'
import { createWorkspace, startServer } from '../../../../../tests/running-server'
import type { RunningServer } from '../../../../../tests/server-program'

/**
 * Set in `beforeAll`, so only code that runs within a test may read it.
 */
let server: RunningServer

beforeAll(async () => {
  const running = await startServer()
  server = running.server
  // Vitest calls a function that `beforeAll` returns once the tests of the file are done.
  return running.end
})

/** A workspace of its own with sessions of these names, the last one first in the list. */
async function openList(...names: string[]) {
  // The names are handed over in reverse, and the tests then find them in the list in the order
  // given here. Confirm dialogs get a fixed answer, so that deleting goes through without anyone
  // at the screen.
  const opened = await openAppPage({
    server,
    workspaceId: await createWorkspace(server, `W${names.join('')}`, names.toReversed()),
    answers: { 'dialog:confirm': () => ({ response: 1 }) },
  })
  const { page } = opened
  // A name matches in part and without regard to case: `Two` still finds the row after it is
  // renamed to `Two of four`.
  const row = (name: string) => page.getByRole('option', { name })
  await row(names[0]!).waitFor()
  return { ...opened, row, isAt: isAt(page) }
}

/**
 * `waitFor` rejects if the heading does not come in time, so a call of `isAt` is a check in
 * itself.
 */
const isAt = (page: Page) => (name: string) =>
  page.locator('[data-panel]').getByRole('heading', { name }).waitFor()
/**
 * Counts at once without waiting, so something else must first show that the selection has
 * settled.
 */
const selected = (page: Page) => page.locator('[role="option"][aria-selected="true"]').count()

test('the keyboard alone goes through the list, selects and acts', async () => {
  const { page, row, isAt, pageErrors } = await openList('Alpha', 'Beta', 'Gamma')
  // The list needs the focus before the arrows mean anything to it. They then lead from Alpha over
  // Beta to Gamma.
  await page.keyboard.press('Control+2')
  await page.keyboard.press('ArrowDown')
  await page.keyboard.press('ArrowDown')
  await isAt('Gamma')
  // Past the last row the arrow starts again at the first.
  await page.keyboard.press('ArrowDown')
  await isAt('Alpha')
  // The keys act on the chat that is shown again, and one sees it.
  await page.keyboard.press('Control+[')
  await row('Gamma').and(page.locator(':focus')).waitFor()
  await page.keyboard.press('Control+]')
  await row('Alpha').and(page.locator(':focus')).waitFor()

  // Extends the selection from Alpha to Beta, which makes 2.
  await page.keyboard.press('Shift+ArrowDown')
  await page.getByText('Sessions selected: 2').waitFor()
  // On the page of a chat, it would change the permission mode.
  await page.keyboard.press('Tab')
  await page.keyboard.press('Shift+Tab')
  // Selects all three only if the focus has come back to the list with the two Tab presses above.
  await page.keyboard.press('Control+a')
  await page.getByText('Sessions selected: 3').waitFor()
  // Leaves the multiple selection and keeps one session, which is Alpha again.
  await page.keyboard.press('Escape')
  await isAt('Alpha')
  expect(await selected(page)).toBe(1)

  await page.keyboard.press('r')
  await page.getByRole('textbox', { name: 'Rename session' }).waitFor()
  // With the dialog open this shortcut must not draw the typing away: the text still has to become
  // the new name.
  await page.keyboard.press('Control+n')
  await page.keyboard.type('  Omega ')
  await page.keyboard.press('Enter')
  await row('Omega').waitFor()
  // The inner `row` is the DOM element, not the locator function of the same name, as this
  // callback runs in the page.
  const hasFocus = () => row('Omega').evaluate((row) => row === document.activeElement)
  // Shift+F10 below opens the menu of whatever has the focus, so the row must have it back first.
  await expect.poll(hasFocus).toBe(true)

  await page.keyboard.press('Shift+F10')
  await page.getByRole('menuitem', { name: 'Status' }).press('ArrowRight')
  await page.getByRole('menuitem', { name: 'Done' }).press('Enter')
  await row('Omega').getByRole('button', { name: 'Status: Done' }).waitFor()
  await expect.poll(hasFocus).toBe(true)

  // Deletes one of three, and the archive step below takes one more, which leaves a single row.
  await page.keyboard.press('Delete')
  await expect.poll(() => page.getByRole('option').count()).toBe(2)
  await page.keyboard.press('Control+2')
  await page.keyboard.press('Shift+F10')
  await page.getByRole('menuitem', { name: 'Archive' }).press('Enter')
  await expect.poll(() => page.getByRole('option').count()).toBe(1)
  // `Element.role` reflects only the attribute, so the focused row has to carry `role` in its
  // markup. After archiving, the focus must be on the row that is left, or Enter would have
  // nothing to open.
  await expect.poll(() => page.evaluate(() => document.activeElement?.role)).toBe('option')
  await page.keyboard.press('Enter')
  await expect.poll(() => page.evaluate(() => document.activeElement?.role)).toBe('textbox')
  expect(pageErrors).toEqual([])
})

test('presses with Ctrl and Shift select several, and their menu acts on all of them', async () => {
  const { page, row, isAt } = await openList('One', 'Two', 'Three', 'Four')
  await row('Two').click()
  await isAt('Two')
  // Who opened a chat with the mouse writes to it: no letter is a key of the list.
  await page.locator('[data-tutorial="chat-input"]:focus').waitFor()
  await page.keyboard.type('r')
  // The typed `r` stands in the input as a capital, which also shows that it did not start a
  // rename.
  await expect.poll(() => page.locator('[data-tutorial="chat-input"]').textContent()).toBe('R')
  await row('Two').click()
  // Takes the letter out again: here too the key belongs to the input and not to the list.
  await page.keyboard.press('Backspace')
  await expect.poll(() => page.locator('[data-tutorial="chat-input"]').textContent()).toBe('')
  // The one that is left is also the one on show.
  await row('Four').click({ modifiers: ['Control'] })
  // Two and Four were selected, and this press takes Two out, so Four alone remains.
  await row('Two').click({ modifiers: ['Control'] })
  await isAt('Four')
  await row('Two').click({ modifiers: ['Control'] })
  await page.locator('[data-session]', { hasText: 'Four' }).click()
  await isAt('Four')
  await row('Two').click()
  await row('Four').click({ modifiers: ['Control'] })
  await page.getByText('Sessions selected: 2').waitFor()
  // The range runs from Four, pressed last, to Three and replaces what was selected. Two drops
  // out, so the count is still 2.
  await row('Three').click({ modifiers: ['Shift'] })
  expect(await selected(page)).toBe(2)
  // A right click on a row outside the selection adds it: One, Three and Four make 3, and
  // archiving them leaves Two.
  await row('One').click({ button: 'right' })
  // The text may stand in more than one place, and `waitFor` fails when a locator matches several
  // elements.
  await page.getByText('Sessions selected: 3').first().waitFor()
  await page.getByRole('menuitem', { name: 'Archive' }).click()
  await expect.poll(() => page.getByRole('option').count()).toBe(1)
  await isAt('Two')

  await page.locator('[data-panel] header').getByText('Two').click()
  await page.getByRole('menuitem', { name: 'Rename' }).click()
  await page.getByRole('textbox', { name: 'Rename session' }).fill('Two of four')
  await page.getByRole('button', { name: 'Save' }).click()
  await isAt('Two of four')

  await row('Two').hover()
  await row('Two').getByRole('button', { name: 'More' }).click()
  await page.getByRole('menuitem', { name: 'Flag' }).click()
  await page.locator('[data-tutorial="chat-input"]:focus').waitFor()
  await row('Two')
    .getByRole('button', { name: /^Status/ })
    .click()
  // The typed part narrows the statuses, and Enter takes the one that is found.
  await page.getByPlaceholder('Filter statuses').fill('canc')
  await page.keyboard.press('Enter')
  await row('Two').getByRole('button', { name: 'Status: Cancelled' }).waitFor()

  await page.getByRole('button', { name: 'Group by' }).click()
  // With Alt the status is excluded. The only session left is Cancelled, so the list becomes empty
  // until the filters are cleared.
  await page.getByRole('menuitemcheckbox', { name: 'Cancelled' }).click({ modifiers: ['Alt'] })
  await page.keyboard.press('Escape')
  await expect.poll(() => page.getByRole('option').count()).toBe(0)
  await page.getByRole('button', { name: 'Clear filters' }).click()
  await row('Two').waitFor()
})

test('several that are selected take the place of one panel only', async () => {
  const { page, row, isAt } = await openList('One', 'Two', 'Three')
  await row('One').click()
  // Opens Two in a panel beside One instead of in its place.
  await row('Two').click({ modifiers: ['Control', 'Shift'] })
  await isAt('Two')
  await row('Three').click({ modifiers: ['Control'] })
  // Two and Three are the selection of the focused panel, while One must stay on show in the
  // other.
  await page.locator('[data-panel=focused]').getByText('Sessions selected: 2').waitFor()
  await isAt('One')
})

test('what a search hides is not selected with what it shows', async () => {
  const { page, row, isAt } = await openList('Costs', 'Sales May', 'Sales June')
  await row('Costs').click()
  await isAt('Costs')
  await page.keyboard.press('Control+2')
  await page.keyboard.press('Control+f')
  await page.keyboard.type('Sales')
  await expect.poll(() => page.getByRole('option').count()).toBe(2)
  // Costs is still on show but hidden by the search. If it counted as selected, this press would
  // make two and the page of Sales May would not open.
  await row('Sales May').click({ modifiers: ['Control'] })
  await isAt('Sales May')
  await row('Sales June').click({ modifiers: ['Shift'] })
  await page.getByText('Sessions selected: 2').waitFor()
  // One press deletes both selected sessions, not only the row that gets the key, so Costs is the
  // only one left.
  await row('Sales May').press('Delete')
  await page.getByRole('button', { name: 'Clear search' }).first().click()
  await row('Costs').waitFor()
  expect(await page.getByRole('option').count()).toBe(1)
})

test('what was archived by mistake is found again, and all of it taken out at once', async () => {
  const { page } = await openList('Red', 'Green', 'Blue')
  const archiveAll = async () => {
    // Control+a selects sessions only with the focus in the list, so this has to come first each
    // time.
    await page.keyboard.press('Control+2')
    await page.keyboard.press('Control+a')
    await page.locator('[data-panel]').getByRole('button', { name: 'Archive' }).click()
    await expect.poll(() => page.getByRole('option').count()).toBe(0)
  }
  await archiveAll()
  await page.getByRole('button', { name: 'Undo' }).click()
  await expect.poll(() => page.getByRole('option').count()).toBe(3)
  // The notice gives back the focus when it is gone.
  await page.getByRole('button', { name: 'Undo' }).waitFor({ state: 'detached' })
  await archiveAll()
  await page.getByRole('button', { name: 'Show archive' }).click()
  await expect.poll(() => page.getByRole('option').count()).toBe(3)
  await page.keyboard.press('Control+2')
  await page.keyboard.press('Control+a')
  await page.locator('[data-panel]').getByRole('button', { name: 'Unarchive' }).click()
  // This is the archive, which is empty once all three have left it. They are counted again under
  // all sessions below.
  await expect.poll(() => page.getByRole('option').count()).toBe(0)
  await page.getByRole('button', { name: 'All sessions' }).click()
  await expect.poll(() => page.getByRole('option').count()).toBe(3)
})

test('a search finds titles and messages, also outside of the list', async () => {
  const { page, row, isAt } = await openList('Orders of May', 'Customers', 'Orders of June')
  await row('Orders of June').click({ button: 'right' })
  await page.getByRole('menuitem', { name: 'Archive' }).click()
  await expect.poll(() => page.getByRole('option').count()).toBe(2)
  await page.keyboard.press('Control+f')
  await page.keyboard.type('orders')
  // One hit is in the list, and the other is the archived session, which stands under its own
  // heading.
  await page.getByText('2 results').waitFor()
  await page.getByText('Found elsewhere').waitFor()
  await page.keyboard.press('ArrowDown')
  // Both titles contain this text, so it does not matter which hit the arrow opens.
  await isAt('Orders of')
  expect(await page.getByRole('searchbox').inputValue()).toBe('orders')
  // The arrow has left the focus in the field, so this makes `ordersx`, which matches nothing.
  await page.keyboard.type('x')
  await page.getByText('No sessions found').waitFor()
  // In the search field these keys select and delete its text, not sessions. Escape then closes
  // the empty search.
  await page.keyboard.press('Control+a')
  await page.keyboard.press('Delete')
  await page.keyboard.press('Escape')
  await expect.poll(() => page.getByRole('option').count()).toBe(2)
  expect(await page.getByRole('searchbox').count()).toBe(0)
  await page.keyboard.press('Control+f')
  await page.keyboard.type('orders')
  // Starting a chat ends the search as well, even with text in it.
  await page.getByRole('button', { name: 'New chat' }).first().click()
  await expect.poll(() => page.getByRole('searchbox').count()).toBe(0)
})

test('the list comes back to the session that is shown', async () => {
  // The names run from `No. 10` to `No. 49`. With two digits in each, none is part of another,
  // which matters as rows are found by part of their name.
  const names = Array.from({ length: 40 }, (_, i) => `No. ${i + 10}`)
  const { page, row, isAt } = await openList(...names)
  await page.keyboard.press('Control+2')
  await page.keyboard.press('End')
  await isAt('No. 49')
  await page.getByRole('button', { name: 'Settings' }).click()
  await row('No. 49').waitFor({ state: 'detached' })
  await page.getByRole('button', { name: 'All sessions' }).click()
  await row('No. 49').waitFor()
  // A row below the edge of the window is attached too, so `waitFor` would not notice that the
  // list had failed to scroll.
  const isInView = () =>
    row('No. 49').evaluate((element) => element.getBoundingClientRect().bottom <= innerHeight)
  await expect.poll(isInView).toBe(true)
  await page.reload()
  // The selection has to outlast the reload, not only the way through the settings.
  await page.locator('[role="option"][aria-selected="true"]', { hasText: 'No. 49' }).waitFor()
})
