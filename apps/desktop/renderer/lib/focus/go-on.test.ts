/*
 * Drives the real app in a browser, against a running server and a model whose answers are
 * scripted, to check where the focus goes after menus, dialogs and clicks. The tests share one
 * page and run in order, each starting from what the one before left open. The setup opens a
 * session and gets one answer, whose buttons and text the first tests then use.
 */
import type { Locator, Page } from 'playwright-core'
import { beforeAll, expect, test } from 'vitest'
import { openAppPage } from '../../../../../tests/browser/app-page'
import type { ModelEndpoint } from '../../../../../tests/model-endpoint/model-endpoint'
import { createWorkspace, startServerWithEngine } from '../../../../../tests/running-server'

let page: Page
let field: Locator
let model: ModelEndpoint

beforeAll(async () => {
  const running = await startServerWithEngine()
  const { server, end } = running
  model = running.model
  const workspaceId = await createWorkspace(server, 'Sales', ['Later', 'Orders'])
  ;({ page } = await openAppPage({ server, workspaceId }))
  // Locators are looked up anew at each use, so this means the field of whichever panel has the
  // focus at that moment.
  field = page.locator('[data-panel=focused] [data-tutorial="chat-input"]')
  // The tool call gives the turn a step, so that there is something to fold in the first test.
  model.answers = [{ toolCalls: [{ name: 'list_directory', arguments: { path: '.' } }] }]
  model.fallback = () => ({ text: 'It is there.' })
  await row('Orders').click()
  // Keys go to whatever has the focus, so typing has to wait until the field has it.
  await field.and(page.locator(':focus')).waitFor()
  await page.keyboard.type('Look')
  await page.keyboard.press('Enter')
  await page.locator('[data-turn]').getByText('It is there.').waitFor()
  // Vitest runs a function returned from beforeAll as the teardown, which ends what was started
  // here.
  return end
})

const row = (name: string) => page.getByRole('option', { name })
const button = (name: string | RegExp) => page.getByRole('button', { name }).first()
/**
 * Looks only in the last turn, so it follows the conversation as answers are added.
 */
const inAnswer = (name: string | RegExp) => page.locator('[data-turn]').last().getByRole('button', { name })
const item = (name: string) => page.getByRole('menuitem', { name })
const press = (key: string) => page.keyboard.press(key)

test('who works with the mouse writes on in the chat, whatever was pressed or closed', async () => {
  /** Each is left where an "r", a space or Enter would act or be lost. */
  const works: Record<string, () => Promise<void>> = {
    'a button': () => inAnswer('Copy').last().click(),
    // The double click marks a word first, so this covers a press on a button while a selection
    // exists.
    async 'a button, after a text was marked'() {
      await page
        .locator('[data-turn] p')
        .last()
        .dblclick({ position: { x: 9, y: 9 } })
      await inAnswer('Copy').last().click()
    },
    'the frame of the chat': () => page.locator('[data-panel] header').click({ position: { x: 40, y: 9 } }),
    'what folds': () => inAnswer(/step/).click(),
    async 'a menu that a key ends'() {
      await inAnswer('More').click()
      await item('View turn details').waitFor()
      await press('Escape')
    },
    async 'a menu above the list'() {
      await button('Group by').click()
      await page.getByRole('menu').getByText('No groups').click()
    },
    async 'a menu that a press beside it ends'() {
      await row('Later').click({ button: 'right' })
      await item('Rename').waitFor()
      await page.mouse.click(5, 500)
    },
    // Enter in the text box submits the name unchanged, so the row can still be found as "Later"
    // afterwards.
    async 'a dialog from a menu'() {
      await row('Later').click({ button: 'right' })
      await item('Rename').click()
      await page.getByRole('textbox', { name: 'Rename session' }).press('Enter')
    },
    async 'a menu of the title'() {
      await page.locator('[data-panel] header').getByRole('button').first().click()
      await item('Rename').click()
      await page.getByRole('dialog').getByRole('button', { name: 'Save' }).click()
    },
    async 'a menu of the sidebar'() {
      await page.locator('[data-session]').first().click({ button: 'right' })
      await item('Flag').click()
    },
    async 'a text in the page'() {
      await button('Edit message').click()
      await page.getByRole('textbox', { name: 'Edit message' }).and(page.locator(':focus')).waitFor()
      await press('Escape')
    },
    // "Orders" is open already, so adding "Later" with Control makes two.
    async 'several rows'() {
      await row('Later').click({ modifiers: ['Control'] })
      await page.getByText('Sessions selected: 2').click()
      await press('Escape')
    },
    // The X is typed while the rows are still selected. It must not turn up in the field, whose
    // text is compared as a whole afterwards.
    async 'several rows, typing before they are left'() {
      await row('Later').click({ modifiers: ['Control'] })
      await press('Shift+X')
      await press('Escape')
    },
  }
  // The cases run in the order they are written and on the same page, so each must leave no menu
  // or dialog open for the next.
  for (const [what, work] of Object.entries(works)) {
    await work()
    await field.and(page.locator(':focus')).waitFor()
    await page.keyboard.type('r x')
    // Lower case lets the composer capitalise the first letter. The name of the case is passed
    // along so that a failure tells which one it was.
    expect((await field.textContent())?.trim().toLowerCase(), what).toBe('r x')
    await field.clear()
  }
})

// The counterpart of the mouse test: after a menu or dialog opened by keys is closed, the focus
// must return to the control it came from and not jump to the chat.
test('who works by keys goes on from the control', async () => {
  const hasFocus = (control: Locator) =>
    expect.poll(() => control.evaluate((each) => each === document.activeElement)).toBe(true)
  await row('Orders').click()
  await press('Control+2')
  await hasFocus(row('Orders'))
  const dialog = page.getByRole('dialog', { name: 'Rename session' })
  // The same dialog is opened by its shortcut and through the context menu, since each way has to
  // give the focus back to the row.
  for (const open of [
    () => press('r'),
    async () => {
      await press('Shift+F10')
      await item('Rename').press('Enter')
    },
  ]) {
    await open()
    await dialog.waitFor()
    await press('Escape')
    await hasFocus(row('Orders'))
  }
  for (const control of [inAnswer('More'), button('Edit message')]) {
    // Pressing on a locator focuses it first, so no mouse is involved here.
    await control.press('Enter')
    await press('Escape')
    await hasFocus(control)
  }
})

test('a marked text stays marked until its menu has copied it', async () => {
  const readMarked = () => page.evaluate(() => String(getSelection()).trim())
  const answer = page.locator('[data-turn] p').last()
  await answer.dblclick({ position: { x: 40, y: 9 } })
  const marked = await readMarked()
  // Without this, two empty selections would pass as equal further down.
  expect(marked).not.toBe('')
  await answer.click({ button: 'right', position: { x: 40, y: 9 } })
  await item('Copy').click()
  // The selection is read only once the menu is gone, as closing it moves the focus and could lose
  // the mark.
  await item('Copy').waitFor({ state: 'detached' })
  expect(await readMarked()).toBe(marked)
  // Typing must still reach the field, although the mark lies in the answer.
  await page.keyboard.type('r x')
  expect(await field.textContent()).toMatch(/^r x$/i)

  await field.fill('one')
  await press('Control+a')
  await field.click({ button: 'right', position: { x: 20, y: 20 } })
  await item('Cut').click()
  await item('Cut').waitFor({ state: 'detached' })
  expect(await readMarked()).toBe('one')

  await page.getByRole('button', { name: 'App menu' }).click()
  // Hovering opens the submenu that holds Cut.
  await item('Edit').hover()
  await item('Cut').click()
  // The menu gives the mark back just after it has gone.
  await expect.poll(readMarked).toBe('one')
})

test('the text field turns the pages of its conversation, and Tab goes on from the one shown', async () => {
  // Two hundred paragraphs make the answer taller than the view, so there are pages to turn.
  model.fallback = () => ({ text: 'A line.\n\n'.repeat(200) })
  await field.fill('List them')
  await field.press('Enter')
  const last = page.locator('[data-turn]').last().getByText('A line.').last()
  await expect.poll(() => last.isVisible()).toBe(true)
  // The position is relative to the window: scrolling up pushes the last line down, so its y
  // grows.
  const getTop = async () => (await last.boundingBox())!.y
  // A click on a button of the answer hands the focus to the field, from which the page keys are
  // then pressed.
  await inAnswer('Copy').last().click()
  const top = await getTop()
  await press('PageUp')
  await expect.poll(getTop).toBeGreaterThan(top + 100)
  await press('PageDown')
  // Both steps are 0.9 of the visible height, so one up and one down end at the same place.
  await expect.poll(getTop).toBe(top)
  // The press focuses the conversation itself, which focusShownControl requires. Controls above
  // its upper edge are passed over, so Tab lands on the Copy button in view and not in the first
  // turn.
  await page.locator('[data-transcript]').press('Tab')
  await inAnswer('Copy').last().and(page.locator(':focus')).waitFor()
})

// With no text field to go to, the focus has to return to what opened the menu, even when that was
// done by mouse.
test('on a page without a chat, the keys go on where a menu was opened by mouse', async () => {
  await page
    .locator('[data-focus-zone=sidebar]')
    .getByRole('button', { name: /^Skills/ })
    .click()
  const skill = page.getByRole('option').first()
  await skill.click()
  await skill.click({ button: 'right' })
  await page.getByRole('menuitem').first().waitFor()
  await press('Escape')
  await skill.and(page.locator(':focus')).waitFor()

  await page.getByRole('button', { name: 'Settings' }).click()
  // Enter would press it again.
  await page.getByRole('switch').first().click()
  const encoding = page.getByRole('combobox').last()
  await encoding.click()
  // Choosing an option closes the list, and the focus must be back on its combobox.
  await page.getByRole('option', { name: 'UTF-8 with BOM' }).click()
  await encoding.and(page.locator(':focus')).waitFor()
})
