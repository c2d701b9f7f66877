/*
 * Checks what the model is told about a session's data source. The warehouse call is mocked, so
 * learnVersion stores answers made up here, and describeDataSource reads them back from a map that
 * both share. The steps of the first test build on what the step before left in that map, so their
 * order matters.
 */
import { expect, test, vi } from 'vitest'
import { createDataSource } from './data-source-store'
import { describeDataSource, learnVersion } from './describe-data-source'
import { callTavrelMcpTool } from './warehouse-calls'

vi.mock('./warehouse-calls')

test('the next turn hears that a replica answers since a failover, and again the primary server', async () => {
  const input = { name: 'Shop', host: 'h', port: 1, user: 'u', password: 'p', database: 'd' }
  const dataSourceId = (await createDataSource(input)).id
  const learn = async (DBInstanceMode: string, EngineVersion = '15.1') => {
    const result = { EngineVersion, DBInstanceMode }
    vi.mocked(callTavrelMcpTool).mockResolvedValueOnce({ success: true, result })
    // A new object for each turn, as learnVersion asks once per object. The second call of the
    // pair returns early; if it asked, it would get the mock's undefined and throw.
    const turn = { workspaceId: 'w', dataSourceId }
    // A turn may ask the database many times.
    await Promise.all([learnVersion(turn), learnVersion(turn)])
    return describeDataSource(turn)
  }
  expect(await learn('single node')).toContain('version 15.1)')
  expect(await learn('read replica')).toContain('may be behind')
  // An empty version isn't stored, so the replica's entry from the step before still holds.
  expect(await learn('single node', '')).toContain('may be behind')
  expect(await learn('single node')).not.toContain('may be behind')
})

test('a data source is told with its address where another one has its name', async () => {
  const input = { name: 'Orders', user: 'u', password: 'p', database: 'd' }
  const { id } = await createDataSource({ ...input, host: 'live', port: 1 })
  const describe = () => describeDataSource({ workspaceId: 'w', dataSourceId: id })
  expect(describe()).toContain('"Orders"')
  await createDataSource({ ...input, host: 'trial', port: 1 })
  expect(describe()).toContain('"Orders (live)"')
})
