import { expect, test } from 'vitest'
import { openGalleryPage } from '../../../../../tests/browser/app-page'

test('a table keeps its order when it is copied or shown large', async () => {
  const { page, pageErrors } = await openGalleryPage({ entry: 'datatable-block' })
  const firstCell = () => page.getByRole('table').last().locator('tbody td').first().textContent()
  const first = await firstCell()
  await page.getByRole('button', { name: 'Revenue' }).click()
  await expect.poll(firstCell).not.toBe(first)
  const smallest = await firstCell()

  // A figure is marked with its signs.
  await page.getByRole('cell', { name: '-3.2%' }).dblclick()
  expect(await page.evaluate(() => String(getSelection()))).toBe('-3.2%')

  await page.evaluate(() => {
    navigator.clipboard.writeText = (text) => {
      document.title = text.split('\n')[1]!
      return Promise.resolve()
    }
  })
  await page.getByRole('button', { name: 'Copy as CSV' }).first().click()
  await expect.poll(() => page.title()).toMatch(new RegExp(`^${smallest},`))
  await page.getByRole('button', { name: 'View full screen' }).click()
  await page.getByRole('dialog').getByRole('table').waitFor()
  expect(await firstCell()).toBe(smallest)
  expect(pageErrors).toEqual([])
})
