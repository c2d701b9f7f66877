/*
 * Drives the settings pages in a browser against one running server. The tests share that server,
 * its workspace and the files under the home folder, and change those files both through the page
 * and behind its back. They count on the order in which they are written: the provider that
 * earlier tests look for is removed near the end. Many checks poll, because a change reaches the
 * page or the file only some time later.
 */
import { mkdirSync, readFileSync, rmSync, symlinkSync, writeFileSync } from 'node:fs'
import { homedir } from 'node:os'
import { join } from 'node:path'
import { beforeAll, expect, test } from 'vitest'
import { openAppPage } from '../../../../../tests/browser/app-page'
import { createWorkspace, startServerWithEngine } from '../../../../../tests/running-server'
import type { RunningServer } from '../../../../../tests/server-program'

let server: RunningServer
let workspaceId: string

beforeAll(async () => {
  const running = await startServerWithEngine()
  server = running.server
  workspaceId = await createWorkspace(server, 'Sales')
  // Vitest calls a function that beforeAll returns once the tests are done, so this is the
  // clean-up.
  return running.end
})

/**
 * Goes straight to one settings page through the route, so that a test need not click its way
 * there.
 */
const openSettings = (subpage: string) =>
  openAppPage({ server, workspaceId, query: { route: `settings/${subpage}` } })

test('a page is loaded once the user goes there, and a chat beside it follows what they change', async () => {
  const { page, pageErrors, outsideLinks } = await openAppPage({ server, workspaceId })
  const loaded: string[] = []
  // Set before the reload, so that the first requests are seen too. A URL with InputSettingsPage
  // in it adds that name to the list; one without such a name adds an empty text.
  page.on('request', (request) => loaded.push(/\w+SettingsPage\b/.exec(request.url())?.[0] ?? ''))
  await page.reload()
  await page.getByRole('button', { name: 'Settings' }).click()
  await page.getByRole('switch', { name: 'Name the agent in commits' }).waitFor()
  // The first settings page is on screen by now, and the code of another must not have been asked
  // for yet.
  expect(loaded).not.toContain('InputSettingsPage')
  await page.getByRole('button', { name: /^Input/ }).click()
  await page.getByRole('switch', { name: 'Spell check' }).waitFor()
  expect(loaded).toContain('InputSettingsPage')
  // The keys move the focus through the list of pages: down, up again, then End to the last entry,
  // which has to be Server.
  await page.keyboard.press('ArrowDown')
  await page.keyboard.press('ArrowUp')
  await page.keyboard.press('End')
  expect(await page.evaluate(() => document.activeElement?.textContent)).toContain('Server')
  await page.getByRole('button', { name: /^Hooks/ }).click()
  await page.getByRole('button', { name: 'Add hook' }).click()
  // Nothing but the page itself scrolls to the form.
  await expect.poll(() => page.getByRole('textbox', { name: 'Command' }).isVisible()).toBe(true)
  // The panel around the page must not have moved while the form came into view.
  expect(await page.evaluate(() => document.querySelector('.panel-scroll')!.scrollTop)).toBe(0)
  await page.getByRole('button', { name: /^Input/ }).click()
  await page.getByRole('listitem').filter({ hasText: 'Hooks' }).getByRole('button', { name: 'More' }).click()
  await page.getByText('Open in new window').click()
  await expect.poll(() => outsideLinks).toEqual(['rozavuvorar://settings/hooks?window=focused'])

  await page.keyboard.press('Control+t')
  const field = page.locator('[data-tutorial="chat-input"]')
  await field.pressSequentially('hello')
  // Typed small and read back with a capital: the chat input raises the first letter by itself.
  await expect.poll(() => field.textContent()).toBe('Hello')
  await page.getByRole('button', { name: 'Send messages with: Enter' }).click()
  await page.getByRole('button', { name: 'Ctrl + Enter' }).click()
  await page.getByRole('button', { name: 'Send messages with: Ctrl + Enter' }).waitFor()
  // Sending now takes Ctrl + Enter, so a plain Enter must only break the line and both words stay
  // in the field.
  await field.press('Enter')
  await field.pressSequentially('again')
  await expect.poll(() => field.innerText()).toMatch(/^Hello\n+again$/)
  expect(pageErrors).toEqual([])
})

test('own colours hold over every theme as soon as they are written, also in the dark', async () => {
  const { page } = await openSettings('appearance')
  // The computed value shows which style wins in the end, not just that the file was read.
  const accent = () =>
    page.evaluate(() => getComputedStyle(document.documentElement).getPropertyValue('--accent').trim())
  await page.getByRole('heading', { name: 'Appearance' }).first().waitFor()
  const file = join(homedir(), '.lumet-dadud', 'theme.json')
  // The outer accent holds in the light, and the one under "dark" takes its place once the colour
  // scheme changes.
  writeFileSync(file, JSON.stringify({ accent: '#123456', dark: { accent: '#654321' } }))
  await expect.poll(accent).toBe('#123456')
  await page.emulateMedia({ colorScheme: 'dark' })
  await expect.poll(accent).toBe('#654321')
  // Without the file its colours must go as well.
  rmSync(file)
  await expect.poll(accent).not.toBe('#654321')
})

test('bad input is refused beside its field, and an edited server keeps what has no field', async () => {
  const file = join(homedir(), '.orvan', 'settings.json')
  const { page } = await openSettings('mcpServers')
  const add = page.getByRole('button', { name: 'Add server' })
  await add.press('Enter')
  await page.locator('form :focus').waitFor()
  await page.getByRole('button', { name: 'Clear' }).press('Enter')
  // Matches only while this same button has the focus, so it proves that clearing the form brings
  // the focus back.
  await add.and(page.locator(':focus')).press('Enter')
  await page.getByLabel('Name', { exact: true }).fill('shop')
  // Two fields are wrong at once: both messages must show, and nothing of the server may reach the
  // file.
  await page.getByLabel('URL').fill('ftp://shop')
  await page.getByLabel('Time-out').fill('soon')
  await page.keyboard.press('Enter')
  await page.getByText('A number greater than 0').waitFor()
  await page.getByText('An address that begins with http').waitFor()
  expect(readFileSync(file, 'utf8')).not.toContain('shop')

  await page.getByLabel('URL').fill('http://shop/')
  // Left empty, the time-out is no error, unlike the word before.
  await page.getByLabel('Time-out').fill('')
  await page.keyboard.press('Enter')
  await page.getByText('All workspaces · http · http://shop/').waitFor()
  // Each round tries the taken name first and then its own, so the list ends as shop, first,
  // second.
  for (const name of ['first', 'second']) {
    await page.getByRole('button', { name: 'Add server' }).click()
    await page.getByLabel('Name', { exact: true }).fill('shop')
    await page.getByLabel('URL').fill(`http://${name}/`)
    await page.keyboard.press('Enter')
    await page.getByText('Another server has this name').waitFor()
    await page.getByLabel('Name', { exact: true }).fill(name)
    await page.keyboard.press('Enter')
    await page.getByText(`http://${name}/`).waitFor()
  }
  // Index 1 is the row of "first". A double click must remove that row alone, though "second"
  // moves up into its place under the pointer.
  await page.getByRole('button', { name: 'Remove' }).nth(1).dblclick({ delay: 100 })
  await page.getByText('http://first/').waitFor({ state: 'detached' })
  await page.getByRole('button', { name: 'Remove' }).last().click()
  await page.getByText('http://second/').waitFor({ state: 'detached' })
  const settings = JSON.parse(readFileSync(file, 'utf8')) as { mcpServers: { shop: object } }
  // The form has no fields for these two, so they are written into the file by hand, and Refresh
  // makes the page take them in.
  Object.assign(settings.mcpServers.shop, { includeTools: ['find'], oauth: { enabled: true } })
  writeFileSync(file, JSON.stringify(settings))
  await page.getByRole('button', { name: 'Refresh' }).click()
  // Only shop is left by now, so the name fits a single button.
  await page.getByRole('button', { name: 'Edit' }).click()
  await page.getByLabel('Description').fill('Our shop')
  await page.keyboard.press('Enter')
  await page.getByText('Our shop').waitFor()
  expect(JSON.parse(readFileSync(file, 'utf8'))).toMatchObject({
    mcpServers: { shop: { description: 'Our shop', includeTools: ['find'], oauth: { enabled: true } } },
  })
})

test('a server that is half filled in outlasts a look at another page', async () => {
  const { page } = await openSettings('mcpServers')
  await page.getByRole('button', { name: 'Add server' }).click()
  await page.getByLabel('URL').fill('http://half/')
  await page.getByRole('button', { name: /^Hooks/ }).click()
  await page.getByRole('button', { name: 'Add hook' }).waitFor()
  await page.getByRole('button', { name: /^MCP/ }).click()
  // The form has to come back open and filled in, without another click on "Add server".
  expect(await page.getByLabel('URL').inputValue()).toBe('http://half/')
})

test('a change that fails says why and shows what is stored, and a damaged file stays as it is', async () => {
  const file = join(homedir(), '.orvan', 'settings.json')
  // Held here so that the damaged file can be made whole again further down.
  const intact = readFileSync(file, 'utf8')
  const { page } = await openSettings('general')
  const toggle = page.getByRole('switch', { name: 'Name the agent in commits' })
  await toggle.waitFor()
  // JSON that breaks off can't be parsed, so the change has to fail and must not write over what
  // the file still holds.
  writeFileSync(file, '{ "general": ')
  await toggle.click()
  const notice = page.locator('[data-sonner-toast]')
  await notice.getByText('The setting was not saved').waitFor()
  expect(await notice.innerText()).toMatch(/settings\.json/)
  // Whoever goes elsewhere after marking a word of a notice stays there.
  await notice.getByText('The setting was not saved').dblclick()
  const next = page.getByRole('button', { name: 'Search sessions' })
  // The mouse goes down on the button and up over the notice, so the button gets the focus but no
  // click of its own.
  await next.hover()
  await page.mouse.down()
  expect(await next.evaluate((control) => control === document.activeElement)).toBe(true)
  await notice.hover()
  await page.mouse.up()
  // The switch was clicked off, but nothing was stored, so it has to stand at on again.
  expect(await toggle.isChecked()).toBe(true)
  expect(readFileSync(file, 'utf8')).toBe('{ "general": ')
  // This page meets the damaged file while it loads; the first one met it while saving.
  const other = await openSettings('ai')
  await other.page.getByRole('alert').getByText('settings.json').waitFor()
  writeFileSync(file, intact)
  await other.page.getByRole('button', { name: 'Retry' }).click()
  await other.page.getByText('1 model', { exact: true }).waitFor()
  // The first page was not reloaded, yet its next change must go through now that the file is
  // whole.
  await toggle.click()
  await expect.poll(() => toggle.isChecked()).toBe(false)
})

test('rules that came into the workspace from elsewhere are marked as not in force', async () => {
  const folder = join(homedir(), '.lumet-dadud', 'workspaces', 'sales', '.orvan')
  mkdirSync(folder, { recursive: true })
  writeFileSync(join(folder, 'settings.json'), '{"permissions":{"allow":["Bash(make)"],"deny":["Bash(rm)"]}}')
  const { page } = await openSettings('permissions')
  const warning = page.getByText('allowing rules are not in force')
  await warning.waitFor()
  // With this choice the warning must go, though the test leaves the file with the rules as it is.
  await page.getByRole('radio', { name: 'Never' }).click()
  await expect.poll(() => warning.count()).toBe(0)
  // Later tests open the same workspace and should not find these rules.
  rmSync(folder, { recursive: true })
})

test('nothing is shown in place of settings that can not be read, and what is written last is kept', async () => {
  const file = join(homedir(), '.lumet-dadud', 'preferences.json')
  rmSync(file, { force: true })
  // A link to itself can be neither read nor written, since following it never reaches a file.
  symlinkSync(file, file)
  const { page } = await openSettings('preferences')
  await page.getByText('The settings could not be read').waitFor()
  // Empty fields would look like the stored settings, and typing in them could replace what the
  // page never saw.
  expect(await page.getByRole('textbox').count()).toBe(0)
  // Removes the link itself, so that the next write makes a plain file.
  rmSync(file)
  // The page follows its file.
  writeFileSync(file, '{"includeCoAuthoredBy":false}')
  await page.getByLabel('City').waitFor()
  // Written from outside just before the edit: the page's save must change the city and leave
  // these notes alone.
  writeFileSync(file, '{"includeCoAuthoredBy":false,"notes":"From the agent"}')
  await page.getByLabel('City').fill('Rome')
  // Follows the typing at once, without waiting for the 500 ms pause after which the form saves,
  // so the save on pagehide has to write the city.
  await page.reload()
  await expect
    .poll(() => JSON.parse(readFileSync(file, 'utf8')) as unknown)
    .toMatchObject({
      location: { city: 'Rome' },
      includeCoAuthoredBy: false,
      notes: 'From the agent',
    })
  // Whoever goes on writing there must not put back what they first read.
  writeFileSync(file, '{"notes":"More from the agent"}')
  await expect.poll(() => page.getByRole('textbox').last().inputValue()).toBe('More from the agent')

  // What can't be saved is not lost with the page that is left.
  rmSync(file)
  // The same loop again, now under an open form, so that its save fails.
  symlinkSync(file, file)
  await page.getByLabel('City').fill('Oslo')
  // Leaving unmounts the form, which saves without waiting for the pause. The failure is then told
  // in a notice, as the page itself is gone.
  await page.getByRole('button', { name: /^Input/ }).click()
  await page.getByText('The setting was not saved').waitFor()
  rmSync(file)
  writeFileSync(file, '{}')
  // The form takes up the edits it kept and saves them before it reads the file, so Oslo ends up
  // both in the field and on disk.
  await page.goBack()
  expect(await page.getByLabel('City').inputValue()).toBe('Oslo')
  await expect.poll(() => readFileSync(file, 'utf8')).toContain('Oslo')
})

test('a workspace gets a name, an icon and a folder of the server to work in', async () => {
  const { page } = await openSettings('workspace')
  await page.getByRole('button', { name: 'Edit: Name' }).click()
  await page.getByRole('textbox').fill('Shop')
  await page.keyboard.press('Enter')
  await page.locator('section [aria-current]', { hasText: 'Shop' }).waitFor()

  // Gives the bytes to the file input directly, so no system dialog opens. The stated type is SVG
  // for either call.
  const chooseIcon = (name: string, text: string) =>
    page
      .locator('input[type=file][accept*=svg]')
      .setInputFiles({ name, mimeType: 'image/svg+xml', buffer: Buffer.from(text) })
  await chooseIcon('icon.svg', '<svg xmlns="http://www.w3.org/2000/svg" viewBox="0 0 1 1"/>')
  const icon = page.locator('[data-layout=settings-control] img')
  await icon.waitFor()
  await page.locator('section [aria-current] img').waitFor()
  // Name and type are right but there is no image inside, so it is refused and the icon from
  // before stays.
  await chooseIcon('other.svg', 'no drawing')
  await page.getByText('The file is no readable image').waitFor()
  expect(await icon.count()).toBe(1)

  await page.getByRole('button', { name: 'Working folder of new chats: Change' }).click()
  const dialog = page.getByRole('dialog')
  // A double click opens a folder, while a single one marks it for Select.
  await dialog.getByRole('button', { name: '.lumet-dadud' }).dblclick()
  await dialog.getByRole('button', { name: 'workspaces' }).click()
  await dialog.getByRole('button', { name: 'Select' }).click()
  await page.getByText(join(homedir(), '.lumet-dadud', 'workspaces'), { exact: true }).waitFor()
  await page.getByRole('button', { name: 'Clear' }).click()
  await page.getByText("The workspace's own folder").waitFor()
})

test('a chosen theme colours the window at once, and again after a reload', async () => {
  const { page } = await openSettings('appearance')
  const background = () => page.evaluate(() => getComputedStyle(document.body).backgroundColor)
  await page.getByRole('radio', { name: 'Dark' }).click()
  // Taken after the choice of dark, so that the next change is the theme's doing.
  const before = await background()
  await page.getByRole('button', { name: /^Colour theme/ }).click()
  await page.getByRole('button', { name: 'Dracula' }).click()
  await expect.poll(background).not.toBe(before)
  const chosen = await background()
  await page.reload()
  await expect.poll(background).toBe(chosen)
})

test('a language chosen in another window is taken at once', async () => {
  const { page } = await openSettings('appearance')
  await page.getByRole('heading', { name: 'Appearance' }).waitFor()
  await page.evaluate(() => {
    // A storage event goes to the other documents of the same origin, not to the one that wrote. A
    // blank iframe shares the page's origin, so its write arrives as one from another window
    // would.
    const other = document.body.appendChild(document.createElement('iframe'))
    other.contentWindow!.localStorage.setItem('i18nextLng', 'de')
  })
  await page.getByRole('heading', { name: 'Darstellung' }).waitFor()
})

test('of a theme from elsewhere, colours alone reach the page', async () => {
  // This value would close its own rule and begin another. The others leave a bracket or a comment
  // open, or bring in a url, so none of them is a plain colour.
  const escape = 'red; } body { display: none } x {'
  const theme = { name: 'Found', background: '#123456', accent: escape, info: 'rgb(1, 2', success: 'red /*' }
  const folder = join(homedir(), '.lumet-dadud', 'themes')
  mkdirSync(folder, { recursive: true })
  writeFileSync(join(folder, 'found.json'), JSON.stringify({ ...theme, destructive: 'var(--x) url(//a)' }))
  const { page } = await openSettings('appearance')
  await page.getByRole('button', { name: /^Colour theme/ }).click()
  await page.getByRole('button', { name: 'Found' }).waitFor()
  await page.keyboard.type('found')
  await page.keyboard.press('ArrowDown')
  await page.keyboard.press('Enter')
  const sheet = page.locator('#lumet-theme-overrides')
  await expect.poll(() => sheet.textContent()).toContain('--background: #123456;')
  // Of the five values only the background may get through. It is waited for first, because before
  // the sheet is filled a missing name proves nothing.
  expect(await sheet.textContent()).not.toMatch(/--(accent|info|success|destructive):/)
  await page.getByText('Found').first().waitFor()
})

test('a provider that is removed in one window goes from the others too', async () => {
  const [{ page: other }, { page }] = await Promise.all([openSettings('ai'), openSettings('ai')])
  // The other page must have shown the provider before it is removed, or it might simply load the
  // newer state.
  await other.getByText('1 model', { exact: true }).waitFor()
  await page.getByRole('button', { name: /^Remove/ }).click()
  await page.getByRole('dialog').getByRole('button', { name: 'Remove' }).click()
  await other.getByText('No provider yet').waitFor()
})

test('a mode that a colleague switches off is off in every open page', async () => {
  const [{ page: colleague }, { page }] = await Promise.all([openSettings('ai'), openSettings('workspace')])
  const isOn = (mode: string) => page.getByRole('switch', { name: mode }).isChecked()
  // The mode has to be on first, or finding it off later would prove nothing.
  await expect.poll(() => isOn('YOLO')).toBe(true)
  // On another machine, whose page tells this one nothing.
  await colleague.evaluate(
    (id) =>
      window.desktopApi.updateWorkspaceSetting(id, 'cyclablePermissionModes', ['safe', 'ask', 'auto-edit']),
    workspaceId,
  )
  // The list sent above lacks this mode, and the page must take that in without a reload.
  await expect.poll(() => isOn('YOLO')).toBe(false)
})
