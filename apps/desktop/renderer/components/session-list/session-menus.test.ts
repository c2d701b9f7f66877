/*
 * Checks label menus, the filter menu and the labels in a row on samples of the playground page,
 * without starting a server. The first test reads the state of its sample as JSON from an `output`
 * element, so it sees what the menus have changed. The second goes by what the row itself shows.
 */
import { expect, test } from 'vitest'
import { openAppPage } from '../../../../../tests/browser/app-page'

test('labels go onto one session or all selected ones, and narrow the list like statuses', async () => {
  const server = { url: 'ws://127.0.0.1:9', token: '' }
  const { page, pageErrors } = await openAppPage({
    server,
    file: 'playground.html',
    query: { sample: 'session-menus' },
  })
  // Read anew at each poll. `toMatchObject` compares only the fields that are named, but arrays
  // must agree in length.
  const state = async () => JSON.parse((await page.locator('output').textContent())!) as object
  const press = (role: 'menuitem' | 'menuitemcheckbox', name: string) =>
    page.getByRole(role, { name }).click()

  const closeMenus = async () => {
    // One Escape may close only the innermost menu, so this goes on until none is left. The pause
    // gives a closing menu time to leave the page before the next count.
    while ((await page.getByRole('menu').count()) > 0) {
      await page.keyboard.press('Escape')
      await page.waitForTimeout(200)
    }
  }

  await page.getByRole('button', { name: 'One session' }).click()
  await press('menuitem', 'Labels')
  await press('menuitemcheckbox', 'Priority')
  await press('menuitem', 'Development')
  await press('menuitemcheckbox', 'Bug')
  // Now both sessions have `bug` and neither has another label, which the step with two sessions
  // builds on.
  await expect.poll(state).toMatchObject({ labels: [['bug'], ['bug']] })
  await closeMenus()

  // A press beside an open menu closes it, and presses nothing of the page.
  const { x, y } = (await page.getByRole('button', { name: 'Two sessions' }).boundingBox())!
  await page.getByRole('button', { name: 'One session' }).click()
  await page.getByRole('menu').waitFor()
  // Presses by position, since `click()` on the button would wait until nothing covers it.
  await page.mouse.click(x + 5, y + 5)
  await page.getByRole('menu').waitFor({ state: 'detached' })

  await page.getByRole('button', { name: 'Two sessions' }).click()
  await press('menuitem', 'Labels')
  await press('menuitem', 'Development')
  await press('menuitemcheckbox', 'Bug')
  // Both had the label, so one press takes it off both.
  await expect.poll(state).toMatchObject({ labels: [[], []] })
  await closeMenus()

  await page.getByRole('button', { name: 'Filter' }).click()
  const search = page.getByRole('searchbox')
  await search.fill('bug')
  await search.press('Alt+Enter')
  // The nearest comes first: "Done", and not "To do".
  await search.fill('do')
  const onlyDone = { filters: { statuses: { done: 'include' } } }
  await search.press('Enter')
  await expect.poll(state).toMatchObject(onlyDone)
  // The same key on the same hit takes the filter off again.
  await search.press('Enter')
  await expect.poll(state).not.toMatchObject(onlyDone)
  await search.fill('re')
  // Down and up end on the first hit again, so Enter takes `needs-review`.
  await search.press('ArrowDown')
  await search.press('ArrowUp')
  await search.press('Enter')
  // The `exclude` comes from Alt+Enter on `bug` above and must have outlasted the later searches.
  const filters = { statuses: { 'needs-review': 'include' }, labels: { bug: 'exclude' } }
  await expect.poll(state).toMatchObject({ filters })
  await search.fill('')
  await page.getByRole('menuitemcheckbox', { name: 'Needs review' }).hover()
  await press('menuitem', 'Exclude')
  await expect.poll(state).toMatchObject({ filters: { statuses: { 'needs-review': 'exclude' } } })
  await press('menuitemcheckbox', 'Needs review')
  await expect.poll(state).toMatchObject({ filters: { statuses: {} } })
  expect(pageErrors).toEqual([])
})

test('a label is changed in the row of its session, which stays where it is', async () => {
  const { page, pageErrors } = await openAppPage({
    server: { url: 'ws://127.0.0.1:9', token: '' },
    file: 'playground.html',
    query: { sample: 'labelled-sessions' },
  })
  const row = page.getByRole('option', { name: 'Labelled' })
  // The pattern also looks for `gone`, so a button with that name would break the comparison.
  await expect
    .poll(() => row.getByRole('button', { name: /Bug|Priority|gone/ }).allTextContents())
    .toEqual(['Bug', 'Priority·3'])
  await row.getByRole('button', { name: 'Bug' }).click()
  await page.getByRole('button', { name: 'Remove' }).click()
  await expect.poll(() => row.getByRole('button', { name: 'Bug' }).count()).toBe(0)
  expect(await row.getByRole('button', { name: 'Priority' }).count()).toBe(1)
  // A press on a label must not select the row around it.
  expect(await row.getAttribute('aria-selected')).toBe('false')
  expect(pageErrors).toEqual([])
})
