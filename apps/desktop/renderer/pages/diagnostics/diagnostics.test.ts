/*
 * Checks how databases are named in a prompt, and then the diagnostics page in a real browser
 * against a running server and a shop database. The browser test is one long story in which each
 * step builds on the session left by the one before, so its parts can't be reordered or run alone.
 * Two data sources are set up for it, one that answers and one that can't be reached.
 */
import { invoke } from '@lumet/shared/protocol/contract'
import { DATA_SOURCES } from '@lumet/shared/protocol/contracts/data-sources'
import { SESSIONS } from '@lumet/shared/protocol/contracts/sessions'
import { createNodeRpcClient } from '@lumet/server-core/transport/node-rpc-client'
import { beforeAll, expect, test } from 'vitest'
import { openAppPage } from '../../../../../tests/browser/app-page'
import { createWorkspace, startServerWithEngine, type Running } from '../../../../../tests/running-server'
import { shopAnalyst } from '../../../../../tests/trial/shop-analyst'
import { startShopDatabase } from '../../../../../tests/warehouse/shop-database.mjs'
import { nameDatabases } from './scenarios'

test('all databases are called so, and odd names are quoted', () => {
  const all = ['shop', 'a b"。\n', 'c']
  // The names come in the order of choice, not in that of the full list.
  expect(nameDatabases(['c', 'shop'], all)).toBe('c, shop')
  // A blank, a quote, a full stop or a line break would blur where the name ends, so it is written
  // as a JSON string with its escapes.
  expect(nameDatabases(['a b"。\n'], all)).toBe('"a b\\"。\\n"')
  // Three chosen of three make the phrase for all. The counts are compared, so the order plays no
  // part.
  expect(nameDatabases(['c', 'shop', all[1]!], all)).toBe('所有可访问的数据库')
})

let running: Running
let shop: Awaited<ReturnType<typeof startShopDatabase>>
let workspaceId: string
let client: ReturnType<typeof createNodeRpcClient>
let goneId: string

beforeAll(async () => {
  ;[running, shop] = await Promise.all([
    startServerWithEngine({ fallback: shopAnalyst }),
    startShopDatabase({ graph: false }),
  ])
  const { server } = running
  workspaceId = await createWorkspace(server, 'Shop')
  client = createNodeRpcClient(server.url, { token: server.token, workspaceId })
  const connection = { host: '127.0.0.1', user: 'postgres', password: 'pass', database: 'postgres' }
  // Same login as the shop, but a port where no database listens: the page has to show the failed
  // connection.
  const gone = await invoke(client, DATA_SOURCES.createTavrelDataSource, {
    name: 'Gone',
    ...connection,
    port: 1,
  })
  goneId = gone.id
  await invoke(client, DATA_SOURCES.createTavrelDataSource, { name: 'Shop', ...connection, port: shop.port })
  // Vitest runs a function returned from `beforeAll` as the teardown. The client goes first, then
  // the server it talks to, then the database.
  return async () => {
    client.destroy()
    await running.end()
    await shop.close()
  }
})

test('a user has an agent diagnose a database, asks on, and begins anew', async () => {
  const { page, pageErrors } = await openAppPage({ server: running.server, workspaceId })
  const shoot = async (name: string) => {
    // Pictures are taken only if `SHOTS` names a folder.
    if (process.env.SHOTS) await page.screenshot({ path: `${process.env.SHOTS}/diagnostics-${name}.png` })
  }
  const button = (name: string | RegExp) => page.getByRole('button', { name })
  const dialog = page.getByRole('dialog')
  await button('DBA diagnostics').click()
  await page.getByText('请从左侧选择一个数据源以开始诊断').waitFor()
  await button(/^Gone/).click()
  await page.getByText('数据源不可用').hover()
  await page
    .getByText(/connection error at/)
    .first()
    .waitFor()
  // The workspace is called Shop as well, so the pattern runs on into the host.
  await button(/^Shop 127/).click()
  await page.getByRole('combobox', { name: '选择数据库' }).waitFor()
  await shoot('begin')

  await button('表膨胀检查').click()
  // No database is chosen yet, so there is nothing to start with.
  expect(await dialog.getByRole('button', { name: '开始诊断' }).isDisabled()).toBe(true)
  await dialog.getByRole('button', { name: '全选' }).click()
  await shoot('databases')
  await dialog.getByRole('button', { name: '开始诊断' }).click()
  await page.getByRole('heading', { name: 'check_table_bloat' }).waitFor()
  await page.getByRole('cell', { name: 'order_items' }).first().waitFor()
  await shoot('answer')

  // The session has taken another id since.
  await page.getByRole('textbox').last().fill('Where do our customers live?')
  await page.keyboard.press('Enter')
  await page.getByText('Customers by city').first().waitFor()
  // Leaving the page and coming back must show the same conversation.
  await page.getByRole('button', { name: 'All sessions' }).click()
  await button('DBA diagnostics').click()
  await page.getByText('Customers by city').first().waitFor()

  // The page asks the data source that it names, whatever another window chose for the chat.
  const [session] = await invoke(client, SESSIONS.getSessions)
  // The session now points to the unreachable source. The next question can be answered only if
  // sending points it back first.
  await invoke(client, DATA_SOURCES.setSessionDataSource, workspaceId, session!.id, goneId)
  // With this answer, the page has heard of it.
  await page.evaluate('desktopApi.getSessions()')
  await page.getByRole('textbox').last().fill('Where do our customers live?')
  await page.keyboard.press('Enter')
  // Counted from zero, so this waits for a second answer beside the earlier one.
  await page.getByText('Customers by city').nth(1).waitFor()

  await button('场景模板').click()
  await button('SQL 诊断优化').click()
  await dialog.getByRole('textbox', { name: 'SQL 语句' }).fill("SELECT * FROM orders WHERE status = 'paid'")
  await shoot('form')
  await dialog.getByRole('button', { name: '分析' }).click()
  await page.getByText('Seq Scan on').first().waitFor()
  await button('新诊断').click()
  // A new diagnosis clears the old conversation away, and the scenarios are offered again.
  await page.getByText('Customers by city').first().waitFor({ state: 'detached' })
  await button('锁等待分析').waitFor()
  expect(pageErrors).toEqual([])
})
