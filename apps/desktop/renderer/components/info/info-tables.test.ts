/*
 * Drives the tables of the sample info page in a real browser: search, sorting and the dragging of
 * a column edge. The tests share one page, opened once and loaded anew before each of them. They
 * read the shown cells as text, and mostly poll, as the table may be drawn a moment after the
 * input.
 */
import type { Locator, Page } from 'playwright-core'
import { beforeAll, beforeEach, expect, test } from 'vitest'
import { openGalleryPage } from '../../../../../tests/browser/app-page'

let page: Page

beforeAll(async () => {
  page = (await openGalleryPage({ sample: 'info-page' })).page
})

// Without the reload, a closed label, a sorting or a widened column would carry over into the next
// test.
beforeEach(async () => {
  await page.reload()
})

const section = (title: string) =>
  page.locator('section').filter({ has: page.getByRole('heading', { name: title, exact: true }) })
/**
 * The column counts from 1, as nth-child does.
 */
const names = (table: Locator, column: number) =>
  table.locator(`tbody td:nth-child(${column})`).allInnerTexts()

test('a search finds a label below a closed one, and shows where it stands', async () => {
  const labels = section('Labels')
  await labels.getByRole('button', { name: 'Collapse' }).first().click()
  expect(await names(labels, 2)).toEqual(['Work', 'Idea'])
  await labels.getByRole('searchbox').fill('BUG')
  // Bug lies under Ticket, which lies under the closed Work, so both are shown above it though
  // neither holds the text.
  await expect.poll(() => names(labels, 2)).toEqual(['Work', 'Ticket', 'Bug'])
  await labels.getByRole('searchbox').fill('nothing like it')
  await labels.getByText('There are no labels yet').waitFor()
  await labels.getByRole('searchbox').fill('')
  await expect.poll(() => names(labels, 2)).toEqual(['Work', 'Idea'])
})

test('a header sorts up and down, never by two columns, and a search reads columns that begin empty', async () => {
  const permissions = section('Permissions')
  // Keeps what stands before the first underscore or space, enough to tell the four rows apart.
  const patterns = async () => (await names(permissions, 3)).map((text) => text.split(/[_ ]/)[0])
  const sortBy = (name: string) => permissions.getByRole('button', { name, exact: true }).click()
  await sortBy('Pattern')
  // GET between delete and git shows that case is ignored.
  await expect.poll(patterns).toEqual(['delete', 'GET', 'git', 'list'])
  await sortBy('Pattern')
  await expect.poll(patterns).toEqual(['list', 'git', 'GET', 'delete'])
  await sortBy('Pattern')
  await expect.poll(patterns).toEqual(['delete', 'GET', 'git', 'list'])
  await sortBy('Access')
  // Were Pattern still the first key, the order of the step before would stay.
  await expect.poll(patterns).toEqual(['list', 'GET', 'git', 'delete'])

  const rules = section('Rules')
  await rules.getByRole('searchbox').fill('$1')
  await expect.poll(() => names(rules, 1)).toEqual(['Ticket'])
})

test('the edge of a column follows the pointer from where it is seen', async () => {
  const head = section('Permissions').getByRole('columnheader', { name: 'Pattern' })
  await head.scrollIntoViewIfNeeded()
  const before = (await head.boundingBox())!
  // Grabs 2 pixels inside the right edge and moves to 38 beyond it: 40 in all, which is what the
  // width must gain.
  await page.mouse.move(before.x + before.width - 2, before.y + 9)
  await page.mouse.down()
  await page.mouse.move(before.x + before.width + 38, before.y + 9)
  await expect.poll(async () => Math.round((await head.boundingBox())!.width - before.width)).toBe(40)
  await page.mouse.up()
})
