/*
 * Drives the app in a browser against one running server and one shop database, which the tests
 * share. Their order matters: the last test opens a data source that the one before it has added,
 * and then closes the database. Where something has to change behind the page's back, a separate
 * RPC client plays the colleague or the other window.
 */
import { createNodeRpcClient } from '@lumet/server-core/transport/node-rpc-client'
import { invoke } from '@lumet/shared/protocol/contract'
import { DATA_SOURCES } from '@lumet/shared/protocol/contracts/data-sources'
import type { Locator } from 'playwright-core'
import { beforeAll, expect, test } from 'vitest'
import { openAppPage } from '../../../../../tests/browser/app-page'
import { createWorkspace, startServer } from '../../../../../tests/running-server'
import type { RunningServer } from '../../../../../tests/server-program'
import { startShopDatabase } from '../../../../../tests/warehouse/shop-database.mjs'

let shop: Awaited<ReturnType<typeof startShopDatabase>>
let server: RunningServer
let workspaceId: string

beforeAll(async () => {
  const [running, database] = await Promise.all([startServer(), startShopDatabase({ graph: false })])
  server = running.server
  shop = database
  workspaceId = await createWorkspace(server, 'Shop')
  // Vitest runs the returned function after the tests. The last one closes the database itself,
  // hence the check before closing it here.
  return async () => {
    await running.end()
    if (!shop.db.closed) await shop.close()
  }
})

test('a user adds a database, looks into it and queries it', async () => {
  const { page, pageErrors } = await openAppPage({ server, workspaceId })
  await page.getByRole('button', { name: 'Not connected' }).click()
  await page.getByLabel('Name', { exact: true }).fill('Shop')
  // The host has an ideographic full stop and a blank at its end. Both must be put right on the
  // way to the config, or the connection test below cannot reach the server.
  await page.getByLabel('Host').fill('127。0.0.1 ')
  // Leaves the half-filled form and returns to it. Name and host are not typed again, so the later
  // steps succeed only if the begun form was kept.
  await page.getByRole('button', { name: 'New chat' }).first().click()
  await page.getByRole('button', { name: 'Data sources' }).click()
  // As Chinese input methods write it.
  const port = String(shop.port).replace(/./g, (digit) => String.fromCharCode(digit.charCodeAt(0) + 0xfee0))
  // Each digit was moved from the range at 0x30 to the full-width one at 0xff10. Left like that,
  // parseInt would give NaN, and readPort would fall back to 5432 instead of the shop's port.
  await page.getByLabel('Port').fill(port)
  await page.getByLabel('User').fill('postgres')
  await page.getByLabel('Password').fill('hidden-pass')
  await page.getByLabel('Default database').fill('postgres')
  await page.getByRole('button', { name: 'Test connection' }).press('Enter')
  await page.getByRole('status').filter({ hasText: 'Connected' }).waitFor()
  // It was disabled meanwhile, and the keyboard goes on from there.
  await expect.poll(() => page.evaluate(() => document.activeElement?.textContent)).toBe('Test connection')
  await page.getByRole('button', { name: 'Save' }).press('Enter')
  // The form has gone with its focused button, so the focus has to land on Edit for the keyboard
  // to go on.
  await page.getByRole('button', { name: 'Edit' }).and(page.locator(':focus')).waitFor()

  await page.getByRole('button', { name: /^public/ }).click()
  await page.getByRole('button', { name: 'order_items' }).click()
  await page.getByText('quantity').waitFor()
  expect(await page.content()).not.toContain('hidden-pass')

  // The first one is in use without a further step.
  const source = page.getByRole('button', { name: 'Switch data source' }).first()
  // The button's title is the bound source's name, so this locator matches only while Shop is
  // bound. Waiting for it to detach below thus means waiting for the binding to end.
  const bound = source.and(page.locator('[title="Shop"]'))
  await bound.waitFor()
  await source.click()
  await page.getByRole('menuitem', { name: 'Detach data source' }).click()
  await bound.waitFor({ state: 'detached' })
  await page.locator('[data-workspace]').hover()
  await source.click()
  await page.getByRole('menuitem', { name: 'Shop' }).click()
  await page.getByRole('button', { name: 'Confirm' }).click()
  await page.getByText('Now using Shop').waitFor()
  if (process.env.SHOTS) await page.screenshot({ path: `${process.env.SHOTS}/data-sources.png` })

  await page.getByRole('button', { name: 'New chat' }).first().click()
  await page.getByRole('button', { name: 'SQL Editor' }).click()
  await page.getByText('4 tables loaded').waitFor()
  await page.keyboard.press('Control+a')
  // Stops in the midst of a word, so that order_items is offered. The text typed after Escape
  // completes it to orders instead.
  await page.keyboard.type('select status, count(*) from or')
  await page.getByRole('option', { name: 'order_items' }).waitFor()
  // It closes the list, not the console.
  await page.keyboard.press('Escape')
  await page.keyboard.type('ders group by 1')
  await page.keyboard.press('Control+Enter')
  await page.getByRole('status').getByText('3 rows').waitFor()

  // What is typed stays: a completion is taken only by choice.
  const write = async (text: string) => {
    await page.keyboard.press('Control+a')
    await page.keyboard.type(text, { delay: 20 })
  }
  // These integers lie beyond 2 to the power of 53. Read as JavaScript numbers they would lose
  // their last digits, and the cell looked for below would not exist. Twelve of them also make a
  // row wide enough to show whether columns get squeezed.
  const ids = Array.from({ length: 12 }, (_, i) => `1234567890123456789 as id${i}`)
  await write(`select ${ids.join()}, timestamptz '2026-03-08 23:59:59.123456' as moment`)
  await page.keyboard.press('Control+Enter')
  await page.getByRole('cell', { name: '1234567890123456789' }).first().waitFor()
  // A cell whose content is wider than its box would show its value cut off.
  const cutCells = await page
    .getByRole('cell')
    .evaluateAll((cells) => cells.filter((cell) => cell.scrollWidth > cell.clientWidth))
  expect(cutCells).toHaveLength(0)
  await write('select n as done')
  // Gives a completion list the time to open. Enter must still break the line then, because
  // nothing in the list is selected yet.
  await page.waitForTimeout(200)
  await page.keyboard.press('Enter')
  await page.keyboard.type('from generate_series(1, 12000) n')
  await page.keyboard.press('Control+Enter')
  await page.getByText('10000 rows · Only the first 10000 rows').waitFor()
  // Of the 10,000 rows only a small part may be in the document at a time, which is why copying
  // has to be checked separately below.
  expect(await page.getByRole('row').count()).toBeLessThan(200)
  // Also those that aren't drawn are copied.
  await page.evaluate(() =>
    window.addEventListener('copy', ({ clipboardData }) => {
      // What was copied goes into titles, where the test can read it: the plain text into the
      // document's, the HTML into the body's. Up to five lines are written as JSON, so that tabs
      // and line breaks can be seen; of more, only the number is given.
      const text = clipboardData?.getData('text/plain') ?? ''
      document.body.title = clipboardData?.getData('text/html') ?? ''
      const lines = text.split('\n')
      // A title shows no two blanks beside each other.
      document.title = lines.length > 5 ? `${lines.length} rows` : JSON.stringify(text).replaceAll(' ', '_')
    }),
  )
  await page.getByRole('cell', { name: '3', exact: true }).click()
  await page.keyboard.press('Control+a')
  await page.keyboard.press('Control+c')
  // That is 10,000 rows and one line with the column names, which marking everything includes.
  await expect.poll(() => page.title()).toBe('10001 rows')
  // All are still marked after the rows are ordered, and when the menu opens.
  await page.evaluate(() => (document.title = ''))
  await page.getByRole('columnheader', { name: 'done' }).getByRole('button').click()
  await page.getByRole('cell', { name: '3', exact: true }).click({ button: 'right' })
  await page.getByRole('menuitem', { name: 'Copy' }).waitFor()
  await page.keyboard.press('Escape')
  await page.keyboard.press('Control+c')
  // The title was emptied before, so this number must come from the new copy and cannot be left
  // over from the first.
  await expect.poll(() => page.title()).toBe('10001 rows')
  // The press after that menu marks nothing, and may write elsewhere.
  await page.locator('.cm-content').click()
  await page.locator('.cm-content:focus').waitFor()
  // Pulled beyond the table's edge, and on by keys.
  await page.getByRole('cell', { name: '3', exact: true }).click()
  await page.mouse.down()
  // The editor lies above the table, so pulling from 3 up to it marks everything to the first row:
  // 1, 2 and 3.
  await page.locator('.cm-content').hover()
  await page.mouse.up()
  await page.keyboard.press('Control+c')
  await expect.poll(() => page.title()).toBe(String.raw`"1\n2\n3"`)
  // Row 3, where the pull began, stays fixed. The key moves the other end from 1 down to 2, which
  // leaves 2 and 3.
  await page.keyboard.press('Shift+ArrowDown')
  await page.keyboard.press('Control+c')
  await expect.poll(() => page.title()).toBe(String.raw`"2\n3"`)
  // Scrolled out of view, the marked rows are still those.
  await page.getByRole('cell', { name: '3', exact: true }).hover()
  await page.mouse.wheel(0, 90_000)
  // The range still starts at row 3, though that is no longer drawn: 3010 - 3 + 1 gives 3008 rows.
  // The column names are not copied with a part of the table.
  await page.getByRole('cell', { name: '3010', exact: true }).click({ modifiers: ['Shift'] })
  await page.keyboard.press('Control+c')
  await expect.poll(() => page.title()).toBe('3008 rows')
  // In the midst of a marked text, too, there are also those that aren't drawn.
  await page.evaluate(() => getSelection()?.selectAllChildren(document.querySelector('[role=dialog]')!))
  await page.keyboard.press('Control+c')
  // The dialog's other texts add some lines to the 10,000 rows, so the last two digits are left
  // open.
  await expect.poll(() => page.title()).toMatch(/^100\d\d rows$/)
  await page.getByRole('button', { name: 'Explain' }).click()
  await page.getByRole('status').filter({ hasText: 'Execution plan' }).waitFor()
  await page.keyboard.press('Control+Enter')
  await page.getByText('10000 rows · Only the first 10000 rows').waitFor()
  if (process.env.SHOTS) await page.screenshot({ path: `${process.env.SHOTS}/sql-console.png` })

  // The result that comes is that of the first one, whatever the editor says by then.
  await write("select 'first' as name")
  let answer = () => {}
  // Keeps the database occupied until answer is called, so the first query stays under way while
  // the editor gets another text.
  const busy = shop.db.runExclusive(() => new Promise<void>((resolve) => (answer = resolve)))
  await page.keyboard.press('Control+Enter')
  await write("select 'second' as name")
  // A run is still going on, so this press starts nothing. It only records that the text on its
  // way is another one, which brings up the alert.
  await page.keyboard.press('Control+Enter')
  const notRun = page.getByRole('alert').filter({ hasText: 'This query has not run' })
  await notRun.waitFor()
  answer()
  await busy
  await page.getByRole('cell', { name: 'first' }).waitFor()
  // The alert depends on the editor's text: it goes when the text is again the one that was
  // executed, and returns with the other one.
  await write("select 'first' as name")
  await notRun.waitFor({ state: 'detached' })
  await write("select 'second' as name")
  await notRun.waitFor()
  await page.keyboard.press('Control+Enter')
  await page.getByRole('cell', { name: 'second' }).waitFor()
  await notRun.waitFor({ state: 'detached' })

  const wide = Array.from({ length: 300 }, (_, i) => `${i} as c${i}`)
  await write('select ')
  // Inserted in one go, as typing 300 columns key by key would take long.
  await page.keyboard.insertText(wide.join())
  await page.keyboard.press('Control+Enter')
  await page.getByRole('columnheader', { name: 'c299' }).scrollIntoViewIfNeeded()
  const last = page.getByRole('cell', { name: '299', exact: true })
  await last.click()
  const placeOf = async (cell: Locator) => (await cell.boundingBox())?.x
  // Only some of the columns are drawn, so a cell far to the right could drift away from its
  // header. Both must start at the same x.
  expect(await placeOf(last)).toBe(await placeOf(page.getByRole('columnheader', { name: 'c299' })))
  expect(await page.getByRole('cell').count()).toBeLessThan(100)
  await page.keyboard.press('Control+a')
  await page.keyboard.press('Control+c')
  // The names and the values are two lines of 300 cells with 299 tabs each. Splitting at 598 tabs
  // gives 599 parts, as the line break between the lines is no tab. The title holds JSON, hence
  // the written-out backslash.
  await expect.poll(async () => (await page.title()).split('\\t').length).toBe(2 * 300 - 1)

  await page.locator('.cm-content').click()
  // One value each for what copying could spoil: blanks and a line break, null, an empty text, and
  // a number with a zero at its end.
  await write("select E' a  b\\nc' as x, null as y, '' as z, 1.50 as n")
  await page.keyboard.press('Control+Enter')
  await page.getByRole('cell', { name: 'a b c' }).click({ clickCount: 3 })
  await page.keyboard.press('Control+c')
  // The cell shows single blanks, but the copy must have the value's own: one at the start, two
  // between a and b, and the line break.
  await expect.poll(() => page.title()).toBe(String.raw`"_a__b\nc"`)
  // Of the text alone, a spreadsheet would make two cells.
  expect(await page.locator('body').getAttribute('title')).toContain('</td></tr></table>')
  await page.getByRole('cell', { name: '1.50' }).click()
  await page.getByRole('cell', { name: 'a b c' }).dragTo(page.getByRole('cell', { name: '1.50' }))
  await page.keyboard.press('Control+c')
  // Together with other cells, the text with a line break is put in quotes, so that it remains one
  // cell. Null and the empty text both leave nothing between their tabs, which makes three tabs in
  // a row before 1.50.
  await expect.poll(() => page.title()).toBe(String.raw`"\"_a__b\nc\"\t\t\t1.50"`)

  // Below the last row there is room to let go.
  await page.locator('.cm-content').click()
  await write('select n from generate_series(1, 3) n')
  await page.keyboard.press('Control+Enter')
  await page.getByRole('cell', { name: '2', exact: true }).hover()
  await page.mouse.down()
  await page.getByRole('region', { name: 'Results' }).hover()
  await page.mouse.up()
  await page.keyboard.press('Control+c')
  await expect.poll(() => page.title()).toBe(String.raw`"2\n3"`)

  await page.locator('.cm-content').click()
  await write('select nme from public.orders')
  await page.keyboard.press('Control+Enter')
  // The word nme follows the seven characters of "select ", so counted from one it starts at
  // position 8.
  await page.getByText('(line 1, position 8)').waitFor()
  expect(await page.locator('.cm-sql-error').textContent()).toBe('nme')
  if (process.env.SHOTS) await page.screenshot({ path: `${process.env.SHOTS}/sql-error.png` })
  await page.keyboard.press('Escape')
  // After Escape, Tab has to lead out of the editor to the next button, or the keyboard would be
  // caught in the text.
  await page.keyboard.press('Tab')
  await page.getByRole('button', { name: 'Format' }).and(page.locator(':focus')).waitFor()

  // A look elsewhere loses neither the query nor what it gave.
  await page.getByRole('dialog').getByRole('button', { name: 'Close' }).click()
  await page.getByRole('button', { name: 'Data sources' }).click()
  await page.getByRole('button', { name: 'New chat' }).first().click()
  await page.getByRole('button', { name: 'SQL Editor' }).click()
  await page.locator('.cm-line', { hasText: 'select nme' }).waitFor()
  await page.getByText('(line 1, position 8)').waitFor()
  // A reload empties the page's memory, so the query has to come from storage. Its result is not
  // asked for here.
  await page.reload()
  await page.getByRole('button', { name: 'SQL Editor' }).click()
  await page.locator('.cm-line', { hasText: 'select nme' }).waitFor()
  // Checked last, so that it covers the page's errors from the whole course of the test.
  expect(pageErrors).toEqual([])
})

test('who changes a data source keeps what a colleague has changed in it meanwhile', async () => {
  const colleague = createNodeRpcClient(server.url, { token: server.token, workspaceId })
  const place = { host: 'old.example', port: 5432, user: 'ana', database: 'sales' }
  const { id } = await invoke(colleague, DATA_SOURCES.createTavrelDataSource, {
    name: 'Sales',
    password: 'a',
    ...place,
  })
  const { page } = await openAppPage({ server, workspaceId })
  await page.getByRole('button', { name: 'Data sources' }).click()
  await page.getByRole('button', { name: 'Sales' }).click()
  await page.getByRole('button', { name: 'Edit' }).click()
  await page.getByLabel('Name', { exact: true }).fill('Revenue')
  // The page still has the edit form open with an unsaved name when these two fields change on the
  // server.
  await invoke(colleague, DATA_SOURCES.updateTavrelDataSource, id, {
    host: 'new.example',
    password: 'b',
  })
  // The host was not touched in the form, so it takes the new value, while the typed name has to
  // survive.
  await expect.poll(() => page.getByLabel('Host').inputValue()).toBe('new.example')
  await page.getByRole('button', { name: 'Save' }).click()
  await page.getByRole('button', { name: 'Edit' }).waitFor()
  const stored = await invoke(colleague, DATA_SOURCES.getTavrelDataSources)
  // Had the page sent its whole form as first loaded, old.example would have come back. The update
  // holds only what was changed in it.
  expect(stored.find((source) => source.id === id)).toMatchObject({ name: 'Revenue', host: 'new.example' })
  await invoke(colleague, DATA_SOURCES.deleteTavrelDataSource, id)
  colleague.destroy()
})

test('a chat’s console and its other windows go with it to another data source', async () => {
  const client = createNodeRpcClient(server.url, { token: server.token, workspaceId })
  const add = async (name: string) => {
    const address = {
      host: '127.0.0.1',
      port: shop.port,
      user: 'postgres',
      password: '',
      database: 'postgres',
    }
    return ((await client.invoke('tavrel:dataSources:create', { name, ...address })) as { id: string }).id
  }
  // Both point to the same database and differ in name only, so what the console displays tells
  // which of them is in use.
  const [north, south] = [await add('North'), await add('South')]
  const options = { name: 'Stock talk', dataSourceId: north }
  const session = (await client.invoke('sessions:create', workspaceId, options)) as { id: string }
  const { page } = await openAppPage({ server, workspaceId })
  await page.getByText('Stock talk').first().click()
  // Looks for the source and database that the console names, then closes it, so that the menu
  // behind the dialog can be reached again.
  const openConsole = async (source: string) => {
    await page.getByRole('button', { name: 'SQL Editor' }).click()
    await page.getByRole('dialog').getByText(source).waitFor()
    await page.getByRole('dialog').getByRole('button', { name: 'Close' }).click()
  }
  const choose = async (from: string, to: string) => {
    await page.getByRole('button', { name: from }).click()
    await page.getByRole('menuitem', { name: to }).click()
  }
  await openConsole('North / postgres')
  await choose('North', 'South')
  await openConsole('South / postgres')
  const getSource = () => client.invoke('tavrel:dataSources:getSessionDataSource', session.id)
  // The choice must have reached the server, too, and not just this page.
  expect(await getSource()).toBe(south)

  const setSource = 'tavrel:dataSources:setSessionDataSource'
  // Changed from outside, this time with a database other than the default. The open page has to
  // follow without a reload.
  await client.invoke(setSource, workspaceId, session.id, north, 'sales')
  await page.getByRole('button', { name: 'North' }).waitFor()
  await openConsole('North / sales')
  // The other one may have no such database, and is not asked for it while the line is slow.
  await page.evaluate(() => void (WebSocket.prototype.send = () => {}))
  // From here on nothing that the page sends goes out, so no answer can help it. It must drop
  // sales by itself and show South with its default database.
  await choose('North', 'South')
  await openConsole('South / postgres')
  client.destroy()
})

test('a table whose columns can’t be read says why', async () => {
  const { page } = await openAppPage({ server, workspaceId })
  await page.getByRole('button', { name: 'Data sources' }).click()
  // North was added by the test before this one.
  await page.getByText('North').click()
  await page.getByRole('button', { name: /^public/ }).click()
  // The list of tables is there by now and stays usable, so only the query for the columns meets
  // the closed database.
  await shop.close()
  await page.getByRole('button', { name: 'order_items' }).click()
  await page.getByRole('alert').getByText('Database connection error').waitFor()
})
