/*
 * Drives a sortable list in a real browser with mouse and keyboard, and checks the order of its
 * items, the controls inside them and the spoken announcements. One page serves all tests and is
 * loaded anew before each, so that each can count on the starting order.
 */
import type { Locator, Page } from 'playwright-core'
import { beforeAll, beforeEach, expect, test } from 'vitest'
import { openAppPage } from '../../../../../tests/browser/app-page'

let page: Page
let list: Locator

beforeAll(async () => {
  const server = { url: 'ws://127.0.0.1:9', token: '' }
  const opened = await openAppPage({ server, file: 'playground.html', query: { entry: 'sortable-list' } })
  page = opened.page
  // A locator searches again whenever it is used, so this one outlives the page loads in `show`.
  list = page.locator('#root .flex-col').first()
})

beforeEach(() => show())

/** With a copy that follows the pointer, or in the variant without one. */
async function show(variant = '') {
  // Only the variant is replaced; the rest of the address, with the entry to show, stays as it was
  // opened.
  const url = new URL(page.url())
  url.searchParams.set('variant', variant)
  await page.goto(url.href)
}

const names = (list: Locator) => list.locator('[data-sorting] > span:first-of-type').allInnerTexts()
const START = ['Backlog', 'In progress', 'In review', 'Done']

/**
 * Leaves the mouse button pressed, so that a test can look at the running drag or cancel it. The
 * caller has to release it.
 */
async function drag(from: Locator, to: Locator) {
  const [start, end] = [(await from.boundingBox())!, (await to.boundingBox())!]
  await page.mouse.move(start.x + start.width / 2, start.y + start.height / 2)
  await page.mouse.down()
  // Moves in 12 steps, as a hand would, and ends 4 px below the target's middle: for an item at y
  // 100 that is 40 high, at 124.
  await page.mouse.move(end.x + end.width / 2, end.y + end.height / 2 + 4, { steps: 12 })
  await page.waitForTimeout(100)
}

test('an item is dragged to another place, and back', async () => {
  for (const variant of ['', 'Without a copy']) {
    await show(variant)
    const text = (name: string) => list.getByText(name, { exact: true }).first()
    await drag(text('In progress'), text('Done'))
    expect(await page.locator('[data-sorting=true]').count()).toBeGreaterThanOrEqual(4)
    await page.mouse.up()
    await expect.poll(() => names(list)).toEqual(['Backlog', 'In review', 'Done', 'In progress'])
    await expect.poll(() => page.locator('[data-sorting=true]').count()).toBe(0)
  }
})

test('controls in an item work and drag nothing; Escape takes a drag back', async () => {
  const control = list.getByRole('switch', { name: 'Backlog' })
  await drag(control, list.getByText('Done', { exact: true }))
  await page.mouse.up()
  expect(await names(list)).toEqual(START)
  await control.click()
  await expect.poll(() => control.getAttribute('aria-checked')).toBe('true')

  await drag(list.getByText('Backlog', { exact: true }), list.getByText('Done', { exact: true }))
  // Has to come before the button is released, which would otherwise drop the item at its new
  // place.
  await page.keyboard.press('Escape')
  await page.mouse.up()
  await expect.poll(() => page.locator('[data-sorting=true]').count()).toBe(0)
  await expect.poll(() => names(list)).toEqual(START)
})

test('an item is moved from the keyboard, by ear too', async () => {
  await page.getByRole('button', { name: 'Move Backlog' }).focus()
  // Space picks the item up, two steps down take it from place 1 to 3, and Space puts it down.
  for (const key of ['Space', 'ArrowDown', 'ArrowDown', 'Space']) {
    await page.keyboard.press(key)
    await page.waitForTimeout(100)
  }
  // Waits for `attached` and not for visible, since a text meant for the ear need not be seen.
  await page.getByRole('status').getByText('Backlog: place 3 of 4').waitFor({ state: 'attached' })
  await expect.poll(() => names(list)).toEqual(['In progress', 'In review', 'Backlog', 'Done'])
})
