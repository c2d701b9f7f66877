/*
 * Drives the composer in a real page: mentions, statuses, folders, menus, permission modes and
 * dictated text. beforeAll starts one server and opens one page on the chat "Orders", and the
 * tests run on it in order. Only the text field is emptied between them, so the open chat, the
 * window's size and the chosen data source carry over, and a test that leaves "Orders" has to
 * return to it.
 */
import { mkdirSync, mkdtempSync, writeFileSync } from 'node:fs'
import { homedir } from 'node:os'
import { join } from 'node:path'
import type { Locator, Page } from 'playwright-core'
import { beforeAll, beforeEach, expect, test } from 'vitest'
import { createNodeRpcClient } from '@lumet/server-core/transport/node-rpc-client'
import { openAppPage } from '../../../../../tests/browser/app-page'
import { createWorkspace, startServer } from '../../../../../tests/running-server'

let page: Page
let field: Locator
let options: Locator
/**
 * mkdtempSync adds random characters to the name, so the tests look for /^other-/ and, for the
 * large folder, /^shop-/.
 */
const otherFolder = mkdtempSync(join(homedir(), 'other-'))

/** More files than a search gives, so that what is typed on has to be searched anew. */
function makeLargeFolder(): string {
  const folder = mkdtempSync(join(homedir(), 'shop-'))
  // A mention is written like [source:sums], so a path with "]" in it is a case of its own.
  mkdirSync(join(folder, 'app/[id]'), { recursive: true })
  writeFileSync(join(folder, 'app/[id]/page.tsx'), '')
  mkdirSync(join(folder, 'reports/old'), { recursive: true })
  for (let i = 0; i < 80; i++) writeFileSync(join(folder, `reports/sales ${i}.csv`), '')
  writeFileSync(join(folder, 'reports/old/sales-total.sql'), '')
  return folder
}

beforeAll(async () => {
  const { server, end } = await startServer()
  const workspaceId = await createWorkspace(server, 'Shop')
  const client = createNodeRpcClient(server.url, { token: server.token })
  const source = { host: '127.0.0.1', port: 1, user: 'ann', password: 'pass', database: 'shop' }
  for (const name of ['Shop', 'Archive']) {
    await client.invoke('tavrel:dataSources:create', { ...source, name })
  }
  const workspaces = (await client.invoke('workspaces:get')) as { id: string; rootPath: string }[]
  // The source is written straight into the workspace's folder, before the page opens. Its emoji
  // is what the test of the mention's icon looks for.
  const folder = join(workspaces.find(({ id }) => id === workspaceId)!.rootPath, 'sources/sums')
  mkdirSync(folder, { recursive: true })
  const local = { path: folder }
  const sums = { id: 's', slug: 'sums', name: 'Sums', provider: 'sums', type: 'local', local, icon: '🧮' }
  writeFileSync(join(folder, 'config.json'), JSON.stringify({ ...sums, enabled: true }))
  await client.invoke('sessions:create', workspaceId, { name: 'Orders', workingDirectory: makeLargeFolder() })
  ;({ page } = await openAppPage({ server, workspaceId }))
  await page.locator('[data-focus-zone="navigator"]').getByText('Orders').click()
  // A locator finds its element anew at each use, so this one still holds in another chat, and
  // finds two fields once the chat is open in two panels.
  field = page.locator('[data-tutorial="chat-input"]')
  options = page.locator('[data-inline-menu]').getByRole('option')
  return end
})

beforeEach(async () => {
  await field.click()
  await press('Control+a', 'Delete')
})

const type = (text: string) => page.keyboard.type(text)
async function press(...keys: string[]) {
  for (const key of keys) await page.keyboard.press(key)
}

test('a file of a large folder is mentioned in the middle of a text', async () => {
  await type('Compare  now')
  // The caret goes to the start, past "Compare" and past the first of the two spaces, so there is
  // text on both sides of the mention.
  await press('Home', 'Control+ArrowRight', 'ArrowRight')
  await type('@sales')
  // 81 files fit "sales", and the menu stops at 20. With "-to" the query is "sales-to", which fits
  // sales-total.sql alone.
  await expect.poll(() => options.count()).toBe(20)
  await type('-to')
  await expect.poll(() => options.allTextContents()).toEqual(['sales-total.sqlreports/old/'])
  await press('Enter')
  // Picking adds a space after the mention, hence the two before "now".
  expect(await field.textContent()).toBe('Compare sales-total.sql  now')
  expect(await field.locator('.mention-badge').count()).toBe(1)
  await type('and @page')
  await expect.poll(() => options.allTextContents()).toEqual(['page.tsxapp/[id]/'])
  // Tab picks as Enter did, but this file goes in as its plain path.
  await press('Tab')
  // Its path would end a mention too early.
  expect(await field.textContent()).toBe('Compare sales-total.sql and app/[id]/page.tsx  now')
})

test('a status is picked after "#", and a sentence goes on without any menu', async () => {
  // Picking the status takes "#do" out of the text, together with the space before it.
  await type('Finished #do')
  await press('Enter')
  await page.locator('[data-focus-zone="chat"]').getByRole('button', { name: 'Status: Done' }).waitFor()
  expect(await field.textContent()).toBe('Finished')
  // An "@" before a space, one inside an address and "#1:" are plain text and may leave no menu
  // open.
  await type(' meet @ 5, me@example.org #1: ')
  expect(await page.locator('[data-inline-menu]').count()).toBe(0)
  await press('Control+a', 'Delete')
  // In the second case "#" follows the word without a space, and the query "needs r" has a space
  // within it.
  for (const [typed, name] of [
    ['#todo', 'To do'],
    ['请看#needs r', 'Needs review'],
  ]) {
    await type(typed!)
    await expect.poll(() => options.allTextContents()).toEqual([name])
    await press('Control+a', 'Delete')
  }
  // One that is picked before the first message is the new session's.
  await page.getByRole('button', { name: 'New chat' }).first().click()
  await field.click()
  await type('#canc')
  await press('Enter')
  await page.locator('[data-focus-zone="chat"]').getByRole('button', { name: 'Status: Cancelled' }).waitFor()
  // The tests that follow expect this chat to be open.
  await page.locator('[data-focus-zone="navigator"]').getByText('Orders').click()
})

/** The next folder lies on a slow drive. The function that it gives lets the answer come. */
async function holdNextListing(): Promise<() => Promise<void>> {
  // The function stays in the page; the test gets a handle to it, through which evaluate() can
  // call it later.
  const answer = await page.evaluateHandle(() => {
    const { desktopApi } = window
    const { listServerDirectory } = desktopApi
    let answer = () => {}
    const held = new Promise<void>((resolve) => (answer = resolve))
    desktopApi.listServerDirectory = async (folder) => {
      // The real function is put back before the wait, so only one call is held. A listing that is
      // asked for meanwhile goes straight through and can overtake it.
      desktopApi.listServerDirectory = listServerDirectory
      await held
      return listServerDirectory(folder)
    }
    return answer
  })
  return () => answer.evaluate((answer) => answer())
}

test('an agent is sent to another folder and back to its own', async () => {
  const chat = page.locator('[data-focus-zone="chat"]')
  const answerFirst = await holdNextListing()
  await chat.getByRole('button', { name: /^shop-/ }).click()
  await page.getByRole('button', { name: 'Choose folder…' }).click()
  const dialog = page.getByRole('dialog')
  const path = dialog.getByRole('textbox')
  // Typed while the dialog's first listing is still held: the answer that comes late may not write
  // over it.
  await path.fill('/')
  await answerFirst()
  // Read before the listing is drawn, the field would hold "/" in any case.
  await dialog.getByRole('navigation').waitFor()
  expect(await path.inputValue()).toBe('/')
  // Nobody lets this answer come, so the listing of "/" stays open. The one for the other folder,
  // asked for after it, has to show all the same.
  await holdNextListing()
  await press('Enter')
  await path.fill(otherFolder)
  await press('Enter')
  await dialog.getByRole('button', { name: /^other-/ }).waitFor()
  await dialog.getByRole('button', { name: 'Select' }).click()
  await chat.getByRole('button', { name: /^other-/ }).click()
  await page.getByRole('button', { name: 'Reset' }).click()
  // One that is opened again while it fades away leaves the focus where it is.
  await page.locator('[data-slot=popover-content]').waitFor({ state: 'detached' })
  await chat.getByRole('button', { name: 'Work in Folder' }).click()
  await page.getByRole('option', { name: /^other-/ }).waitFor()
  // No click comes before it: Enter picks the folder only if the opened list already has the keys.
  await press('Enter')
  await chat.getByRole('button', { name: /^other-/ }).waitFor()
})

test('one goes on writing after each menu and dialog of the composer', async () => {
  const chat = page.locator('[data-focus-zone="chat"]')
  const button = (name: string) => chat.getByRole('button', { name, exact: true })
  // After each choice its letter is typed without a click into the field, so a focus that doesn't
  // come back would leave a gap in "A q s d". Their order matters: the SQL editor has to show
  // "Archive", which the first one picked.
  const choices: [text: string, choose: () => Promise<void>][] = [
    [
      'A ',
      async () => {
        await button('Not connected').click()
        await page.getByRole('menuitem', { name: 'Archive' }).click()
        await button('Archive').waitFor()
      },
    ],
    [
      'q ',
      async () => {
        await button('SQL Editor').click()
        // It asks what the chat asks.
        await page.getByRole('dialog').getByText('Archive / shop').waitFor()
        await page.getByRole('dialog').getByRole('button', { name: 'Close' }).click()
      },
    ],
    [
      's ',
      async () => {
        await button('Pin passages of the knowledge base to this chat').click()
        await page.getByRole('dialog').getByRole('button', { name: 'Close' }).click()
      },
    ],
    [
      'd ',
      async () => {
        // The wait begins before the click, or the event could pass before anyone listens.
        const [picker] = await Promise.all([page.waitForEvent('filechooser'), button('Attach files').click()])
        await picker.setFiles([])
      },
    ],
  ]
  for (const [text, choose] of choices) {
    await choose()
    // The focus may come back a moment after the menu or dialog has closed.
    await expect.poll(() => page.locator('[data-tutorial="chat-input"]:focus').count()).toBe(1)
    await type(text)
  }
  expect((await field.textContent())?.trim()).toBe('A q s d')

  // One that lingered would take the first letters.
  await button('Archive').click()
  // Runs wholly inside the page, so that a single timer turn lies between Escape and the look at
  // the menu. A round trip to the test would give a slow close the time to finish unseen.
  const lingers = await page.getByRole('menu').evaluate(async (menu) => {
    menu.dispatchEvent(new KeyboardEvent('keydown', { key: 'Escape', bubbles: true }))
    await new Promise((resolve) => setTimeout(resolve))
    return menu.isConnected
  })
  expect(lingers).toBe(false)
})

test('a mention shows the own icon of its source, in the field and in the message', async () => {
  await type('Use [source:sums]')
  const badge = field.locator('.mention-badge')
  // The icon is the content of a pseudo-element and not text of the node, so it is read from the
  // computed style, which gives it in quotes.
  await expect.poll(() => badge.evaluate((node) => getComputedStyle(node, '::before').content)).toBe('"🧮"')
  await press('Enter')
  await page.locator('[data-panel]').getByText('🧮').waitFor()
})

test('a narrow window offers the permission modes in a drawer', async () => {
  await page.setViewportSize({ width: 600, height: 800 })
  // The name ends with the mode in force, so only its beginning is matched.
  await page.getByRole('button', { name: /^Permission mode/ }).click()
  await page.getByRole('dialog').getByRole('button', { name: 'Plan' }).click()
  await page.getByRole('button', { name: 'Permission mode: Plan' }).waitFor()
})

test('a chat in two panels takes once what is dictated', async () => {
  // The window is still narrow from the test before.
  await page.setViewportSize({ width: 1400, height: 900 })
  await page.locator('[data-focus-zone="navigator"]').getByText('Orders').click({ button: 'right' })
  await page.getByRole('menuitem', { name: 'Open in new panel' }).click()
  await expect.poll(() => field.count()).toBe(2)
  await page.evaluate(() => {
    // Takes what follows "session/" in the decoded address, up to the next "/" or "&".
    const sessionId = /session\/([^/&]+)/.exec(decodeURIComponent(location.href))![1]
    dispatchEvent(new CustomEvent('lumet:insert-text', { detail: { text: 'Best sellers', sessionId } }))
  })
  // Both fields show the same chat, so a text taken in by each panel would stand there twice.
  await expect.poll(() => field.allTextContents()).toEqual(['Best sellers', 'Best sellers'])
})
