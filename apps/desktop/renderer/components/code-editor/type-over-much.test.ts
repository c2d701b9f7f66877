/*
 * Checks in a browser page that typing over a long query takes the text away in one step. The page
 * and its DevTools session are opened once and shared by the cases, which run one after another in
 * the same editor, each selecting what the one before left there. Every case fills the editor,
 * types over the selection in its own way, then undoes once.
 */
import { beforeAll, expect, test } from 'vitest'
import type { CDPSession, Page } from 'playwright-core'
import { openGalleryPage } from '../../../../../tests/browser/app-page'

let page: Page
let devTools: CDPSession

beforeAll(async () => {
  ;({ page } = await openGalleryPage({ sample: 'sql-console' }))
  devTools = await page.context().newCDPSession(page)
})

/** As an input method does: letters that aren't final, and a word in their place. */
async function compose(): Promise<void> {
  for (const text of ['d', 'di']) {
    await devTools.send('Input.imeSetComposition', { text, selectionStart: 1, selectionEnd: 1 })
  }
  await devTools.send('Input.insertText', { text: '地' })
}

test.each([
  ['by a key', () => page.keyboard.press('x'), 'x'],
  ['with an input method', compose, '地'],
  [
    'by a command of a menu',
    () => devTools.send('Input.dispatchKeyEvent', { type: 'rawKeyDown', key: 'F13', commands: ['delete'] }),
    'Enter SQL query...',
  ],
])(
  'a long query is replaced at once %s, and back after one undo',
  async (_case, type, typed) => {
    const editor = page.getByRole('textbox', { name: 'SQL' }).first()
    await editor.click()
    await page.keyboard.press('Control+a')
    // Comes to 7585 characters, far over the 500 from which typeOver steps in.
    const columns = Array.from({ length: 600 }, (_, i) => `${i} as c${i}`)
    await page.keyboard.insertText(`select ${columns.join(', ')}`)
    await expect.poll(() => editor.textContent()).toContain('c599')
    await page.keyboard.press('Control+a')
    const start = Date.now()
    await type()
    // Once the text is gone, the editor's content is its placeholder, which the deleting case
    // expects.
    await expect.poll(() => editor.textContent()).toBe(typed)
    expect(Date.now() - start).toBeLessThan(5000)
    await page.keyboard.press('Control+z')
    await expect.poll(() => editor.textContent()).toContain('c599')
  },
  60_000,
)
