/*
 * Drives the real app in browser pages against one running server, to check the badges above the
 * composer. Both tests open the same session of one workspace, so a mode or status that the first
 * sets is still there for the second. They find controls by their roles and visible names, and
 * wait for changes since these arrive later.
 */
import type { Page } from 'playwright-core'
import { beforeAll, expect, test } from 'vitest'
import { openAppPage } from '../../../../../tests/browser/app-page'
import { createWorkspace, startServer } from '../../../../../tests/running-server'
import type { RunningServer } from '../../../../../tests/server-program'

let server: RunningServer
let workspaceId: string

// Vitest runs the returned function after the last test, which ends the server.
beforeAll(async () => {
  const running = await startServer()
  server = running.server
  workspaceId = await createWorkspace(server, 'Sales', ['Orders'])
  return running.end
})

async function openChat(): Promise<Page> {
  const { page } = await openAppPage({ server, workspaceId })
  await page.locator('[data-focus-zone="navigator"]').getByText('Orders').click()
  return page
}

test('the mode and the status chosen above the composer hold in all windows', async () => {
  const page = await openChat()
  const other = await openChat()
  const chat = page.locator('[data-panel]')
  await chat.getByRole('button', { name: 'To do' }).click()
  // Typed without a click into the menu: it must have the focus as soon as it opens, and Enter
  // must take the match.
  await page.keyboard.type('done')
  await page.keyboard.press('Enter')
  await other.locator('[data-panel]').getByRole('button', { name: 'Done' }).waitFor()
  const isFocused = (element: Element) => element === document.activeElement
  // It stays there: a space on the button would open the menu again.
  expect(await chat.getByRole('textbox').evaluate(isFocused)).toBe(true)
  await chat.getByRole('button', { name: 'Ask before edits' }).click()
  await page.getByRole('menuitem', { name: 'Plan' }).click()
  await other.locator('[data-panel]').getByRole('button', { name: 'Plan' }).waitFor()
  // Polled, as the focus may come back to the text field only after the menu has closed.
  await expect.poll(() => chat.getByRole('textbox').evaluate(isFocused)).toBe(true)
})

test('Shift+Tab changes the mode in the text field, and elsewhere goes back', async () => {
  const page = await openChat()
  const chat = page.locator('[data-panel]')
  // Names several modes, so the locator still finds the button after its text has changed.
  const mode = chat.getByRole('button', { name: /Ask before edits|Plan|YOLO|Auto/ })
  const before = await mode.textContent()
  await chat.getByRole('textbox').click()
  await page.keyboard.press('Shift+Tab')
  await expect.poll(() => mode.textContent()).not.toBe(before)
  const changed = await mode.textContent()
  // Tab leaves the text field, so the next Shift+Tab starts elsewhere and has to move the focus
  // back without touching the mode.
  await page.keyboard.press('Tab')
  await page.keyboard.press('Shift+Tab')
  await page.keyboard.type('Back')
  await expect.poll(() => chat.getByRole('textbox').textContent()).toBe('Back')
  expect(await mode.textContent()).toBe(changed)
})
