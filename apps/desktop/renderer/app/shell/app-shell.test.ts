/*
 * Drives the whole window in a browser page against a running server: clicks, history, panels,
 * keys, menus and tooltips. The server and its workspace with two sessions are made once and
 * shared by the tests, while each test opens a page of its own. Places are found by
 * data-focus-zone for the columns and data-panel for the panels, whose value "focused" marks the
 * current one. The window follows input with a delay, so most steps wait for an element or poll a
 * value before the next key or click.
 */
import { beforeAll, expect, test } from 'vitest'
import { openAppPage } from '../../../../../tests/browser/app-page'
import { createWorkspace, startServer } from '../../../../../tests/running-server'
import type { RunningServer } from '../../../../../tests/server-program'

let server: RunningServer
let workspaceId: string

beforeAll(async () => {
  const running = await startServer()
  server = running.server
  workspaceId = await createWorkspace(server, 'Sales', ['Revenue', 'Churn'])
  // Vitest calls the function that beforeAll returns once the tests are through, which ends the
  // server.
  return running.end
})

test('the window goes where one clicks, and comes back there after a step or a reload', async () => {
  const { page } = await openAppPage({ server, workspaceId })
  // A session's name can stand both in the list and over its panel, so clicks look in the one and
  // checks in the other.
  const list = page.locator('[data-focus-zone="navigator"]')
  const panels = page.locator('[data-panel]')
  // Fails not only when no panel has the heading but also when two have it, as waitFor wants a
  // single match.
  const isAt = (name: string) => panels.getByRole('heading', { name }).waitFor()

  await list.getByText('Revenue').click()
  await isAt('Revenue')
  await list.getByText('Churn').click()
  await isAt('Churn')
  await panels.getByRole('textbox').waitFor()
  await page.getByRole('button', { name: 'Back' }).click()
  await isAt('Revenue')
  // The scripts start anew here, so the place has to come from something that outlives them.
  await page.reload()
  await isAt('Revenue')

  // Nothing is clicked before the typing: the new panel must take the focus by itself, and the
  // text must arrive in the last panel.
  await page.keyboard.press('Control+t')
  await page.keyboard.type('Next')
  await expect.poll(() => panels.last().getByRole('textbox').textContent()).toBe('Next')
  expect(await panels.count()).toBe(2)
  // With two panels the choice changes the new one only, so both headings have to be there
  // afterwards.
  await list.getByText('Churn').click()
  await isAt('Churn')
  await isAt('Revenue')
  // The first step takes back the choice of Churn, the second the opening of the panel, which
  // leaves one.
  await page.goBack()
  await page.goBack()
  await expect.poll(() => panels.count()).toBe(1)

  await page.goForward()
  await expect.poll(() => panels.count()).toBe(2)
  // Moves the focus to the panel on the left; the text typed next must land there and not in the
  // last one.
  await page.keyboard.press('Control+Shift+[')
  await page.keyboard.type('Left')
  await expect.poll(() => panels.first().getByRole('textbox').textContent()).toBe('Left')
  // Whatever has the focus stands in the focused panel, also when the Tab key leads from one to the next.
  await expect
    .poll(async () => {
      // How many controls lie in between isn't fixed, so each round of the poll presses Tab once
      // more until the last panel has the focus.
      await page.keyboard.press('Tab')
      return panels.last().evaluate((panel) => panel.contains(document.activeElement))
    })
    .toBe(true)
  expect(await panels.last().getAttribute('data-panel')).toBe('focused')
  await panels.first().getByRole('textbox').click()
  // Closing the focused panel must hand the focus to the one that is left, or the words typed next
  // would go nowhere. Only the end of the text is compared, since the field may hold something
  // from before.
  await panels.first().getByRole('button', { name: 'Close' }).click()
  await page.keyboard.type(' and right')
  await expect.poll(() => panels.getByRole('textbox').textContent()).toMatch(/ and right$/)
})

test('the keyboard alone reaches everything', async () => {
  const { page } = await openAppPage({ server, workspaceId })
  const focused = () => page.evaluate(() => document.activeElement?.textContent)
  const sidebar = page.locator('[data-focus-zone="sidebar"]')
  // Keys pressed before the sidebar is drawn would find nothing to focus.
  await sidebar.getByText('All sessions').waitFor()

  // Control+1 leads into the sidebar, and ArrowUp from there lands on Settings, the last of its
  // fixed entries.
  await page.keyboard.press('Control+1')
  await page.keyboard.press('ArrowUp')
  expect(await focused()).toBe('Settings')
  await page.keyboard.press('Enter')
  await page.locator('[data-focus-zone="navigator"]').getByRole('heading', { name: 'Settings' }).waitFor()
  // Home and Enter open the first entry again, and Tab then leads from the sidebar into the list.
  // Either session will do, as their order doesn't matter here.
  await page.keyboard.press('Home')
  await page.keyboard.press('Enter')
  await page.keyboard.press('Tab')
  expect(await focused()).toMatch(/Revenue|Churn/)

  // The colours are compared with one another and not with fixed values, so the test survives a
  // change of the palette.
  const getBackground = () => page.evaluate(() => getComputedStyle(document.body).backgroundColor)
  const light = await getBackground()
  await page.emulateMedia({ colorScheme: 'dark' })
  await expect.poll(getBackground).not.toBe(light)
  // The system's scheme stays dark from here on; the light background can only come back because
  // the app's own choice goes before it.
  await page.keyboard.press('Control+Shift+a')
  await expect.poll(getBackground).toBe(light)

  await page.keyboard.press('Control+,')
  // The key must bring the focus into the search field, as the word is typed without a click. In
  // small letters it still finds Churn, and nothing else.
  await page.keyboard.press('Control+f')
  await page.keyboard.type('churn')
  await page.getByText('1 result').waitFor()

  await page.getByRole('button', { name: 'App menu' }).press('Enter')
  await page.getByRole('menuitem', { name: 'New chat' }).press('Enter')
  // A menu that closes may give the focus back to its button, so the chat's field is checked only
  // after the menu has gone.
  await page.getByRole('menu').waitFor({ state: 'detached' })
  await page.locator('[data-tutorial="chat-input"]:focus').waitFor()

  await page.keyboard.press('Control+t')
  // The settings open in the new panel, and the one before it keeps its chat, which the Tab check
  // further down relies on.
  await page.keyboard.press('Control+,')
  await page.locator('[data-panel="focused"]').getByRole('heading', { name: 'Answers' }).waitFor()
  // The field that had the focus is gone: the page has it, and is heard by its name.
  await page.getByRole('main', { name: 'General' }).and(page.locator(':focus')).waitFor()
  await page.keyboard.press('Control+2')
  // The list leads to its own panel, though another stands before it.
  await expect
    .poll(async () => {
      await page.keyboard.press('Tab')
      return page.evaluate(() => document.activeElement?.closest('[data-panel]')?.textContent)
    })
    .toContain('Answers')

  await page.keyboard.press('Control+/')
  await page.getByRole('main', { name: 'Keyboard shortcuts' }).and(page.locator(':focus')).waitFor()
  // The focus is on the main element, and the key must still scroll the text in the scroll area.
  await page.keyboard.press('PageDown')
  const text = page.locator('[data-panel="focused"] [data-radix-scroll-area-viewport]')
  await expect.poll(() => text.evaluate(({ scrollTop }) => scrollTop)).toBeGreaterThan(0)

  await page.keyboard.press('Control+b')
  await sidebar.waitFor({ state: 'hidden' })
  await page.reload()
  // Right after the reload nothing is drawn, and isVisible doesn't wait: without this line the
  // sidebar would count as hidden in any case.
  await page.locator('[data-focus-zone="navigator"]').waitFor()
  expect(await sidebar.isVisible()).toBe(false)
})

test('a right-click where one writes offers what one does with text, and leads back there', async () => {
  const { page } = await openAppPage({ server, workspaceId })
  const field = page.locator('[data-tutorial="chat-input"]')
  await field.click()
  await page.keyboard.type('Some')
  await field.click({ button: 'right' })
  const items = page.getByRole('menuitem')
  // The whole list is compared, so neither an additional entry nor another order passes.
  await expect.poll(() => items.allTextContents()).toEqual(['Cut', 'Copy', 'Paste', 'Select all'])
  await items.getByText('Select all').click()
  await field.and(page.locator(':focus')).waitFor()
  await page.keyboard.type(' words')
  await expect.poll(() => field.textContent()).toBe('Some words')
})

test('a narrow window shows the list or one panel', async () => {
  // The width makes the window compact, and it starts with a panel: the way to the list is the
  // first thing pressed.
  const { page } = await openAppPage({ server, workspaceId, width: 600 })
  await page.getByRole('button', { name: 'Back to list' }).click()
  await page.getByText('Churn').click()
  await page.locator('[data-panel]').getByRole('heading', { name: 'Churn' }).waitFor()
  await page.getByRole('button', { name: 'Show or hide the sidebar' }).click()
  await page.getByRole('button', { name: 'Data sources' }).click()
  await page.locator('[data-focus-zone="navigator"]').getByRole('heading', { name: 'Data sources' }).waitFor()
  await page.keyboard.press('Control+b')
  await page.keyboard.press('Escape')
  await page.locator('[data-focus-zone="sidebar"]').waitFor({ state: 'hidden' })

  // Keys lead to what is not shown, and the focus comes along.
  await page.keyboard.press('Control+1')
  await page.getByRole('button', { name: 'All sessions' }).press('Enter')
  await page.locator('[data-focus-zone="navigator"] :focus').waitFor()
  await page.getByRole('option', { name: 'Churn' }).press('Enter')
  await page.locator('[data-panel] [role=textbox]:focus').waitFor()
  // In a narrow window the list is hidden while a panel is shown, so the key has to bring it back
  // before an option can get the focus.
  await page.keyboard.press('Control+2')
  await page.getByRole('option').and(page.locator(':focus')).waitFor()

  await page.keyboard.press('Control+1')
  // The sidebar holds sessions as well, and a click there leads straight to the panel.
  await page.locator('[data-focus-zone="sidebar"]').getByText('Revenue').click()
  await page.locator('[data-panel]').getByRole('heading', { name: 'Revenue' }).waitFor()
})

test('a control says more when the pointer or the focus comes to it, at once after another one', async () => {
  const { page } = await openAppPage({ server, workspaceId })
  const tip = page.getByRole('tooltip')
  const newChat = page.getByRole('button', { name: 'New chat' }).first()
  await newChat.hover()
  // getAttribute waits until the tooltip is there. The button must name its id in aria-describedby
  // for screen readers to read it out.
  const id = await tip.getAttribute('id')
  expect(await newChat.getAttribute('aria-describedby')).toBe(id)
  const toggle = (await page.getByRole('button', { name: 'Show or hide the sidebar' }).boundingBox())!
  // Moves in steps, so that the pointer crosses the space between the two buttons as a hand would.
  // Afterwards exactly one tooltip may be left, the second one.
  await page.mouse.move(toggle.x + 10, toggle.y + 10, { steps: 10 })
  await expect.poll(() => tip.allTextContents()).toEqual(['Show or hide the sidebar'])
  expect(await newChat.getAttribute('aria-describedby')).toBeNull()
  await page.mouse.move(700, 150, { steps: 5 })
  await expect.poll(() => tip.count()).toBe(0)

  // With the mouse the focus comes, too; then nothing more needs to be said.
  await newChat.click()
  await page.mouse.move(700, 150, { steps: 5 })
  await expect.poll(() => tip.count()).toBe(0)
  // After the click with the mouse, a key has to be pressed first, so that the focus set next
  // counts as one from the keyboard.
  await page.keyboard.press('Tab')
  await newChat.focus()
  await expect.poll(() => tip.allTextContents()).toEqual(['Ctrl+N'])
  await page.keyboard.press('Escape')
  await expect.poll(() => tip.count()).toBe(0)

  // What was pressed says nothing more, or it would cover the field that has opened.
  const search = page.getByRole('button', { name: 'Search', exact: true })
  // The first round clicks before the tooltip has come up, the second while it is shown; in both
  // it must be gone afterwards.
  for (const isQuick of [true, false]) {
    if (!isQuick) {
      await search.hover()
      await tip.waitFor()
    }
    await search.click()
    await search.hover({ position: { x: 5, y: 5 } })
    // A poll for 0 would pass at once, before a late tooltip had its chance, so the time is simply
    // waited out.
    await page.waitForTimeout(600)
    expect(await tip.count()).toBe(0)
    await page.mouse.move(700, 150, { steps: 5 })
  }
})
