import { expect, test } from 'vitest'
import { openAppPage } from '../../../../../tests/browser/app-page'

test('a long query is typed over at once', async () => {
  const app = await openAppPage({
    server: { url: 'ws://127.0.0.1:9', token: '' },
    file: 'playground.html',
    query: { sample: 'sql-console' },
  })
  // Without the desktop's bridge, which the sample replaces.
  const page = await app.page.context().browser()!.newPage()
  await page.goto(app.page.url())
  const editor = page.getByRole('textbox', { name: 'SQL' }).first()
  await editor.click()
  await page.keyboard.press('Control+a')
  const columns = Array.from({ length: 600 }, (_, i) => `${i} as c${i}`)
  await page.keyboard.insertText(`select ${columns.join(', ')}`)
  await expect.poll(() => editor.innerText()).toContain('c599')
  await page.keyboard.press('Control+a')
  const start = Date.now()
  await page.keyboard.press('x')
  await expect.poll(() => editor.innerText()).toBe('x')
  expect(Date.now() - start).toBeLessThan(5000)
}, 60_000)
