/*
 * Drives the label editors in a browser, on the gallery's labels sample. The page is shared and
 * the steps build on one another: edits that are stored, then edits that must change nothing, then
 * clearing and removing.
 */
import type { Page } from 'playwright-core'
import { beforeAll, expect, test } from 'vitest'
import { openGalleryPage } from '../../../../../tests/browser/app-page'

let page: Page

beforeAll(async () => {
  page = (await openGalleryPage({ sample: 'labels' })).page
})

const applied = () => page.getByRole('main').locator('output').first().textContent()
/**
 * Without keys the editor stays open, for the caller to leave it in its own way.
 */
async function edit(name: string, text: string, ...keys: string[]) {
  await page.getByRole('button', { name, exact: false }).first().click()
  await page.getByRole('dialog').getByRole('textbox').fill(text)
  for (const key of keys) await page.keyboard.press(key)
}

test('values are stored when they fit their type, and left alone otherwise', async () => {
  await edit('Priority', '4', 'Enter')
  await edit('Project', ' Spring sale ', 'Enter')
  await edit('Due', 'February 3, 2026', 'Enter')
  const changed = 'bug priority::4 project::Spring sale due::2026-02-03 gone::x'
  await expect.poll(applied).toBe(changed)

  await edit('Priority', '5', 'Escape')
  await edit('Priority', 'high', 'Enter', 'Escape')
  await edit('Due', 'whenever', 'Enter')
  // Elsewhere, which leaves the field.
  await page.mouse.click(5, 5)
  // The text should not change, so polling for it would pass too early; the closed dialog is the
  // sign to wait for.
  await page.getByRole('dialog').waitFor({ state: 'detached' })
  expect(await applied()).toBe(changed)

  await edit('Priority', '')
  await page.mouse.click(5, 5)
  // The popover of a label without a value type has only the remove button, which Enter presses.
  await page.getByRole('button', { name: 'Bug' }).first().click()
  await page.keyboard.press('Enter')
  await expect.poll(applied).toBe('priority project::Spring sale due::2026-02-03 gone::x')
})
