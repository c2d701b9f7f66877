/*
 * Walks through the page in a real browser, from an empty database to an explored graph, against a
 * running server, a shop database and scripted answers in place of a model. It is one long test
 * because each part needs what the part before left behind: files, sessions, edits in local
 * storage and rows in the database. Checks are made on the page, through the server's client and
 * by SQL.
 */
import { appendFileSync } from 'node:fs'
import { homedir } from 'node:os'
import { join } from 'node:path'
import { invoke } from '@lumet/shared/protocol/contract'
import { DATA_SOURCES } from '@lumet/shared/protocol/contracts/data-sources'
import { SESSIONS } from '@lumet/shared/protocol/contracts/sessions'
import { createNodeRpcClient } from '@lumet/server-core/transport/node-rpc-client'
import { beforeAll, expect, test, vi } from 'vitest'
import { openAppPage } from '../../../../../tests/browser/app-page'
import { createWorkspace, startServerWithEngine, type Running } from '../../../../../tests/running-server'
import { shopAnalyst } from '../../../../../tests/trial/shop-analyst'
import { startShopDatabase } from '../../../../../tests/warehouse/shop-database.mjs'

let running: Running
/**
 * Read at each request to the engine, so the test can make a run fail and then let the next one
 * succeed.
 */
let isCreditUsedUp = false
let shop: Awaited<ReturnType<typeof startShopDatabase>>
let workspaceId: string
let otherId: string
let client: ReturnType<typeof createNodeRpcClient>

beforeAll(async () => {
  ;[running, shop] = await Promise.all([
    startServerWithEngine({
      // Only a request whose last four messages mention `Customers.yaml` is refused, so the run
      // gets as far as that file before it breaks off. Other requests still get the usual answer.
      fallback: (request) =>
        isCreditUsedUp && JSON.stringify(request.messages.slice(-4)).includes('Customers.yaml')
          ? { status: 400, text: 'Your credit is used up' }
          : shopAnalyst(request),
    }),
    startShopDatabase(),
  ])
  const { server } = running
  workspaceId = await createWorkspace(server, 'Shop')
  client = createNodeRpcClient(server.url, { token: server.token, workspaceId })
  const connection = { host: '127.0.0.1', port: shop.port, user: 'postgres', password: 'pass' }
  // Both data sources have the same connection and differ only in name. That is why the graph
  // built through the first one is also there after the switch to the second.
  const create = (name: string) =>
    invoke(client, DATA_SOURCES.createTavrelDataSource, { name, ...connection, database: 'postgres' })
  const { id } = await create('Shop')
  otherId = (await create('Other shop')).id
  await invoke(client, DATA_SOURCES.bindTavrelDataSource, workspaceId, id)
  // Vitest runs a function returned from `beforeAll` as the teardown. The client goes first, then
  // the server, and the database they used last.
  return async () => {
    client.destroy()
    await running.end()
    await shop.close()
  }
})

async function stopRunningSession(): Promise<void> {
  // `find` gives undefined until a session is processing, and `waitUntil` asks again until it gets
  // a value, which it then returns.
  const busy = await vi.waitUntil(async () =>
    (await invoke(client, SESSIONS.getSessions)).find(({ isProcessing }) => isProcessing),
  )
  await invoke(client, SESSIONS.cancelProcessing, busy.id)
}

test('a user prepares a database, has an agent describe and build it, and explores its graph', async () => {
  const { page, pageErrors } = await openAppPage({ server: running.server, workspaceId })
  // Pictures are taken only when `SHOTS` names a folder; otherwise the calls do nothing.
  const shoot = async (name: string) => {
    if (process.env.SHOTS) await page.screenshot({ path: `${process.env.SHOTS}/ontology-${name}.png` })
  }
  await page.getByRole('button', { name: 'Semantic layer' }).click()
  // The sidebar lists the sessions that the page starts.
  const button = (name: string) => page.locator('[data-panel]').getByRole('button', { name })
  await page.getByText('Step 1: Initialize').waitFor()
  await button('Init').click()

  await page.getByText('Step 2: Generate Semantic').waitFor()
  await page.getByRole('checkbox', { name: 'public' }).check()
  await page.getByText('Tables selected: 4').waitFor()
  await shoot('generate')
  // The tables are read again when a colleague changes another data source, and after a cut line. They stay chosen.
  await invoke(client, DATA_SOURCES.updateTavrelDataSource, otherId, { name: 'Second shop' })
  // Some files are there, and still it is no time to sync them.
  isCreditUsedUp = true
  // The number in the label is the count of chosen tables. Finding the same label again after the
  // failure shows that the choice outlived both the change to the other data source and the broken
  // run.
  await button('Generate (4)').click()
  await page.getByText('Your credit is used up').waitFor()
  await button('Generate (4)').waitFor()
  isCreditUsedUp = false
  // Nor after a restart.
  await page.reload()
  // The reload drops the choice of tables, so the schema is ticked again.
  await page.getByRole('checkbox', { name: 'public' }).check()
  await button('Generate (4)').click()

  // `section:focus` matches only while the card itself has the focus, so this also checks that the
  // focus moves on to the next step.
  await page.locator('section:focus').getByText('Step 3: Sync YAML').waitFor()
  await page.getByRole('tab', { name: 'Sales.yaml' }).press('ArrowLeft')
  // Both conditions must hold for the same tab: the arrow key has to move the selection and the
  // focus together. The second arrow leads back to `Sales.yaml`.
  await page.getByRole('tab', { selected: true }).and(page.locator(':focus')).press('ArrowRight')
  await page.getByRole('tab', { name: 'Sales.yaml', selected: true }).waitFor()
  await button('Sync to DB').click()
  await page.getByRole('dialog').getByRole('button', { name: 'Sync to DB' }).click()
  await page.getByText('Synced').waitFor()
  await page.getByText('description: Orders and what they hold').click()
  await page.keyboard.press('End')
  // Quotes, `$$` and a backslash all have a meaning in SQL strings. The query near the end expects
  // them back from the database unchanged.
  await page.keyboard.type(" '$$' \\")
  await page.getByText('Without your edits of Sales.yaml').waitFor()
  await button('Save').click()
  await page.getByText('Sales.yaml saved').waitFor()
  await shoot('sync')
  // Another window's unsaved edits are not forgotten with this one's.
  const source = await invoke(client, DATA_SOURCES.getBoundTavrelDataSource, workspaceId)
  // Has to match the page's own key letter for letter, which joins the data source's id and the
  // database name.
  const storedEdits = `lumet-yaml-edits: ${source!.id}/postgres`
  await page.evaluate((key) => localStorage.setItem(key, '[]'), storedEdits)
  await page.getByRole('tab', { name: 'Customers.yaml' }).click()
  expect(await page.evaluate((key) => localStorage.getItem(key), storedEdits)).toBe('[]')
  await button('Done').click()

  await page.getByText('Step 4: Build').waitFor()
  await button('Build').click()
  await page.getByText('Build running in session').waitFor()
  await stopRunningSession()
  // A build that was stopped gets no next prompt; it can be begun again.
  await button('Build').click()
  await page.getByText('execute_select_sql').first().waitFor()
  await shoot('build')
  await page.getByText('已构建 4/4').waitFor()
  await page.locator('section:focus .react-flow').waitFor()
  const node = (name: string) => page.locator('.react-flow__node', { hasText: name })
  await node('Products').waitFor()
  await shoot('overview')
  // Opened by keyboard rather than by mouse; the node `Valid order` is waited for as the sign that
  // the domain's own view is shown.
  await node('Sales').getByRole('button').press('Enter')
  await node('Valid order').waitFor()
  await shoot('domain')

  // What came since is added by the session that built the rest.
  await shop.db.exec('CREATE TABLE visits (id int, customer_id int)')
  // The new table raises the total to 5 while the graph still has 4, which brings up the button
  // for the rest.
  await button('Refresh').click()
  await page.getByText('已构建 4/5').waitFor()
  await button('Build 剩余').click()
  // With the next list the session takes the engine's id, which the page has to follow.
  await page.getByText('Phase 2').waitFor()
  await invoke(client, SESSIONS.getSessions)
  await page.getByText('已构建 5/5').waitFor()
  // Asks the database directly, so the text is proven to have arrived there and not just in the
  // editor.
  const { rows } = await shop.db.query("SELECT description FROM semantic.views WHERE view_name = 'Sales'")
  expect(rows).toEqual([{ description: "Orders and what they hold '$$' \\" }])
  const names = (await invoke(client, SESSIONS.getSessions)).map(({ name }) => name)
  // The first name belongs to the session of the full build, the second to the one that `useBuild`
  // creates when it finds no earlier builder. Its absence proves that the builder was used again.
  expect(names).toContain('Ontology: ontology-build')
  expect(names).not.toContain('Ontology build (remaining)')

  // What was saved is there the next time, and an edit waits for the user's return.
  await page.getByRole('radio', { name: 'YAML' }).click()
  await page.getByText('description: Orders and what they hold').click()
  await page.keyboard.press('End')
  await page.keyboard.type(', not saved')
  await page.getByRole('button', { name: 'New chat' }).first().click()
  const folder = join(homedir(), '.orvan/ontology', source!.modelFolder, 'postgres')
  // Written straight to the file while the page is closed, so the line can only show up if the
  // page reads the folder again on its return.
  appendFileSync(join(folder, 'Customers.yaml'), '# By an agent\n')
  await page.getByRole('button', { name: 'Semantic layer' }).click()
  await page.getByRole('radio', { name: 'YAML' }).click()
  await page.getByText("what they hold '$$' \\, not saved").waitFor()
  await page.getByRole('tab', { name: 'Customers.yaml' }).click()
  await page.getByText('# By an agent').waitFor()
  await button('Pull from DB').click()
  // The dialog must name the file with unsaved edits. Escape then leaves without pulling, as the
  // edit is still needed after the reload.
  await page.getByRole('dialog').getByText('Without your edits of Sales.yaml').waitFor()
  await page.keyboard.press('Escape')
  // Also after the app has ended, beside all other files, and when the database has got another address.
  await invoke(client, DATA_SOURCES.updateTavrelDataSource, source!.id, {
    host: 'localhost',
    password: 'pass',
  })
  // Earlier versions kept it without the server.
  await page.evaluate((key) => {
    // Moves the value to the key without the space and deletes the current one, so after the
    // reload the edit can only come from the older key.
    localStorage.setItem(key.replace(' ', ''), localStorage.getItem(key)!)
    localStorage.removeItem(key)
  }, storedEdits)
  await page.reload()
  await page.getByRole('radio', { name: 'YAML' }).click()
  await page.getByText("what they hold '$$' \\, not saved").waitFor()
  await expect.poll(() => page.getByRole('tab').count()).toBeGreaterThan(1)
  await page.keyboard.press('ArrowLeft')

  // The click only asks. The workspace gets the other data source after the confirmation, which
  // the check of the bound id shows.
  await page.locator('[data-focus-zone="navigator"]').getByRole('button', { name: 'Second shop' }).click()
  await page.getByRole('dialog').getByRole('button', { name: 'Confirm' }).click()
  await page.locator('[data-panel]').getByText('Second shop').waitFor()
  await node('Products').waitFor()
  const bound = await invoke(client, DATA_SOURCES.getBoundTavrelDataSource, workspaceId)
  expect(bound?.id).toBe(otherId)
  // Collected since the page was opened, so an error in any earlier part fails the test here.
  expect(pageErrors).toEqual([])
})
