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

  await page.context().grantPermissions(['clipboard-read'])
  await page.getByRole('button', { name: 'Copy as CSV' }).first().click()
  const copied = (type: string) =>
    page.evaluate(async (type) => {
      const [item] = await navigator.clipboard.read()
      return (await item!.getType(type)).text()
    }, type)
  await expect.poll(() => copied('text/plain')).toMatch(new RegExp(`\n${smallest},`))
  // Spreadsheets of any language take its figures for what they are worth.
  expect(await copied('text/html')).toMatch(/<td[^>]*>-0\.032</)
  await page.getByRole('button', { name: 'View full screen' }).click()
  await page.getByRole('dialog').getByRole('table').waitFor()
  expect(await firstCell()).toBe(smallest)
  expect(pageErrors).toEqual([])
})
