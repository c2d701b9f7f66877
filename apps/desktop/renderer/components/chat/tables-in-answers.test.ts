/*
 * Opens gallery pages in a browser, clicks their copy buttons and reads back what has reached the
 * clipboard, as plain text and as HTML. The clipboard is filled a little after the click, so the
 * first look at a new copy polls. Reading needs a permission that is granted before the first
 * copy.
 */
import type { Page } from 'playwright-core'
import { expect, test } from 'vitest'
import { openGalleryPage } from '../../../../../tests/browser/app-page'

/**
 * Gives an empty text where the clipboard lacks the type, so that a test can also expect that
 * there is no HTML.
 */
const readCopied = (page: Page, type: string) =>
  page.evaluate(async (type) => {
    const [item] = await navigator.clipboard.read()
    return item!.types.includes(type) ? (await item!.getType(type)).text() : ''
  }, type)

test('a table keeps its order when it is copied or shown large', async () => {
  const { page, pageErrors } = await openGalleryPage({ entry: 'datatable-block' })
  // The table is looked up anew at each call, so the same helper reads the page before and after
  // sorting and the last table once the dialog is open.
  const firstCell = () => page.getByRole('table').last().locator('tbody td').first().textContent()
  const first = await firstCell()
  await page.getByRole('button', { name: 'Revenue' }).click()
  // Sorting has taken effect once the first cell differs. Reading the smallest value earlier could
  // give the old order.
  await expect.poll(firstCell).not.toBe(first)
  const smallest = await firstCell()

  // A figure is marked with its signs.
  await page.getByRole('cell', { name: '-3.2%' }).dblclick()
  expect(await page.evaluate(() => String(getSelection()))).toBe('-3.2%')

  await page.context().grantPermissions(['clipboard-read'])
  await page.getByRole('button', { name: 'Copy as CSV' }).first().click()
  const copied = (type: string) => readCopied(page, type)
  // The line break in front of the value asks for a row that begins with it, below an earlier
  // line.
  await expect.poll(() => copied('text/plain')).toMatch(new RegExp(`\n${smallest},`))
  // Spreadsheets of any language take its figures for what they are worth.
  expect(await copied('text/html')).toMatch(/<td[^>]*>-0\.032</)
  await page.getByRole('button', { name: 'View full screen' }).click()
  await page.getByRole('dialog').getByRole('table').waitFor()
  expect(await firstCell()).toBe(smallest)
  expect(pageErrors).toEqual([])
})

test('an answer is copied as Markdown, and for letters as the page shows it', async () => {
  const { page } = await openGalleryPage({ entry: 'turn-card', variant: 'Complete (Long)' })
  await page.context().grantPermissions(['clipboard-read', 'clipboard-write'])
  // Without waiting for coloured code, the check for colours below could pass because there were
  // none yet.
  await page.locator('.code-line [style*=color]').first().waitFor()
  const copyAnswer = () => page.getByRole('article').getByRole('button', { name: /^Cop/ }).last().click()
  await copyAnswer()
  await expect.poll(() => readCopied(page, 'text/html')).toMatch(/<h2>.*<strong>/s)
  // On a letter's white, the colors of a dark page could hardly be read.
  expect(await readCopied(page, 'text/html')).not.toMatch(/color: rgb/)
  expect(await readCopied(page, 'text/plain')).toContain('\n## Overview\n')
  // What stands in a closed section would be missing.
  await page.getByRole('button', { name: 'Overview' }).press('Enter')
  await page.getByText('Three parts share the work').waitFor({ state: 'hidden' })
  await copyAnswer()
  // The copy before this one had HTML, so an empty text shows that the new copy has replaced it.
  await expect.poll(() => readCopied(page, 'text/html')).toBe('')
})

test('an answer with a diff is copied as Markdown only, whose signs tell what was removed', async () => {
  const { page } = await openGalleryPage({ entry: 'turn-card', variant: 'Complete (Diff)' })
  await page.context().grantPermissions(['clipboard-read', 'clipboard-write'])
  await page.locator('.diff').waitFor()
  await page.getByRole('article').getByRole('button', { name: /^Cop/ }).last().click()
  // This is polled first: HTML is also missing before anything is copied, which would prove
  // nothing.
  await expect.poll(() => readCopied(page, 'text/plain')).toContain('\n-const LIFETIME = 86400\n+')
  expect(await readCopied(page, 'text/html')).toBe('')
})
