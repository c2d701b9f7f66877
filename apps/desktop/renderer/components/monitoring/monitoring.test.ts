/*
 * Tests the seven-day limit and the metrics parser by themselves, then follows a user through the
 * monitoring page in a browser. For the latter, `beforeAll` starts a server and a database and
 * registers the database as a data source, which the module's variables hand on. The steps of the
 * browser test build on one another: the database is watched, closed, started again, and at last
 * the data source is pointed elsewhere.
 */
import { invoke } from '@lumet/shared/protocol/contract'
import { DATA_SOURCES } from '@lumet/shared/protocol/contracts/data-sources'
import { createNodeRpcClient } from '@lumet/server-core/transport/node-rpc-client'
import { beforeAll, expect, test } from 'vitest'
import { openAppPage } from '../../../../../tests/browser/app-page'
import { createWorkspace, startServer, type Running } from '../../../../../tests/running-server'
import { startShopDatabase } from '../../../../../tests/warehouse/shop-database.mjs'
import { parseMetricsTrend } from './metrics'
import { limitRange } from './time-range'

test('a range of more than seven days begins later, in whatever time zone', () => {
  // From 20 to 31 August are eleven days, so the start moves to 31 - 7 = 24 August at midnight,
  // while the end keeps its time of day.
  const end = '2026-08-31T19:30'
  for (const zone of ['Asia/Shanghai', 'America/New_York', 'UTC']) {
    process.env.TZ = zone
    expect(limitRange({ start: '2026-08-20T10:00', end })).toEqual({
      range: { start: '2026-08-24T00:00', end },
      adjusted: ['2026-08-24', '2026-08-31'],
    })
  }
  // Only the dates are compared. From 24 to 31 August are exactly seven days, which is still
  // allowed, and a start after the end gives a negative length. Both come back unchanged and
  // without `adjusted`.
  for (const start of ['2026-08-24T18:00', '2026-09-02T00:00'])
    expect(limitRange({ start, end })).toEqual({ range: { start, end } })
})

test('what is missing in the measurements becomes a gap', () => {
  const pointsOf = (...points: unknown[]) => points.map((Point) => ({ Point }))
  // The first entry is whole, the second has a time but no number and becomes null, and the third
  // has no readable time and is left out.
  const values = pointsOf(['2026-08-31T19:30:05Z', '12.5 ms'], ['2026/08/31 19:31:00', '-'], ['x'])
  // Series `a` has no `Values`, so it gives no line at all, not an empty one.
  const Series = [{ Name: 'a' }, { Name: 'b', Role: 'master', Values: values }]
  const answer = { PerformanceKeys: [{ Name: 'qps', Series }, { Name: 'tps' }] }
  // The second time names no zone and is read as local time. Parsing the same text here keeps the
  // expected number right in whichever zone the test runs.
  const times = ['2026-08-31T19:30:05Z', '2026/08/31 19:31:00'].map((time) => Date.parse(time))
  expect(parseMetricsTrend(answer, 'qps')).toEqual([
    {
      name: 'b',
      role: 'master',
      points: [
        [times[0], 12.5],
        [times[1], null],
      ],
    },
  ])
  // A metric without series, a metric that is not in the answer, and an answer that is not a
  // record all give an empty list.
  for (const [data, key] of [
    [answer, 'tps'],
    [answer, 'cpu'],
    ['text', 'qps'],
  ] as const)
    expect(parseMetricsTrend(data, key)).toEqual([])
})

let running: Running
let shop: Awaited<ReturnType<typeof startShopDatabase>>
let workspaceId: string
let client: ReturnType<typeof createNodeRpcClient>
let sourceId: string

// The data source comes last because it needs both the server's address and the database's port.
// Vitest runs the returned function after all tests.
beforeAll(async () => {
  ;[running, shop] = await Promise.all([startServer(), startShopDatabase({ graph: false })])
  const { server } = running
  workspaceId = await createWorkspace(server, 'Shop')
  client = createNodeRpcClient(server.url, { token: server.token, workspaceId })
  const input = { name: 'Shop', host: '127.0.0.1', port: shop.port, user: 'postgres', password: 'pass' }
  const source = { ...input, database: 'postgres' }
  sourceId = (await invoke(client, DATA_SOURCES.createTavrelDataSource, source)).id
  return async () => {
    client.destroy()
    await running.end()
    // The browser test closes `shop` itself and may fail before it has started another, so this
    // can be a second closing, whose failure doesn't matter.
    await shop.close().catch(() => {})
  }
})

test('a user watches an instance, and sees it go and come back', async () => {
  const { page, pageErrors } = await openAppPage({ server: running.server, workspaceId })
  // Takes pictures only when `SHOTS` names a folder for them.
  const shoot = async (name: string) => {
    if (process.env.SHOTS) await page.screenshot({ path: `${process.env.SHOTS}/monitoring-${name}.png` })
  }
  const button = (name: string | RegExp) => page.getByRole('button', { name })
  const chart = (title: string) =>
    page.locator('section', { has: page.getByRole('heading', { name: title }) })
  await page.getByRole('button', { name: 'Monitoring', exact: true }).click()
  await button(/^Shop.*Running/).click()
  await page.getByText('1 (健康 1)').waitFor()
  await chart('实例连接数').locator('canvas').waitFor()
  await chart('查询失败率').getByText('No data').waitFor()
  await shoot('instance')

  await page.getByRole('radio', { name: '节点监控' }).click()
  await chart('存储使用量').locator('canvas').waitFor()
  // The override holds for this page and not for the server, so the two can differ in their zones
  // when the range is asked for.
  const timeZone = await page.context().newCDPSession(page)
  await timeZone.send('Emulation.setTimezoneOverride', { timezoneId: 'America/Los_Angeles' })
  await page.getByRole('radio', { name: '自选' }).click()
  await page.getByRole('button', { name: 'Last 24 hours' }).first().click()
  await chart('存储使用量').locator('canvas').waitFor()
  await shoot('range')
  // Clearing returns to the minutes that were kept beside the range, here 30.
  await button('Clear').click()
  await page.getByText('(30min)').waitFor()

  await shop.close()
  // Who comes back in the morning sees no figures of yesterday.
  await page.evaluate(() => {
    const { now } = Date
    // The listeners run within `dispatchEvent`, so they see a clock that is one day ahead, and the
    // true one is back right after them.
    Date.now = () => now() + 86_400_000
    window.dispatchEvent(new Event('focus'))
    Date.now = now
  })
  await button(/^Shop.*Unreachable/).waitFor()
  await page.getByText('运行中').waitFor({ state: 'detached' })
  await page.getByText('1 (健康 0, 异常 1)').waitFor()
  // What led to it stays to be seen.
  await page.getByText('现在无法测量').waitFor()
  await chart('存储使用量').locator('canvas').waitFor()
  await shoot('gone')

  // It takes the former port, so that the registered data source leads to it again without a
  // change.
  shop = await startShopDatabase({ graph: false, port: shop.port })
  await button('刷新实例列表').click()
  await button(/^Shop.*Running/).waitFor()
  await page.getByText('1 (健康 1)').waitFor()
  await button('刷新').last().click()
  await chart('存储使用量').locator('canvas').waitFor()

  // Another window changes where it leads: the charts of the former server go.
  await invoke(client, DATA_SOURCES.updateTavrelDataSource, sourceId, { port: 1 })
  await page.locator('[data-panel]').getByRole('alert').waitFor()
  expect(pageErrors).toEqual([])
})
