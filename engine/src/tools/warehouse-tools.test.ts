/*
 * Checks that a tool of another server gets its arguments back unchanged, and no place of its
 * data, although its schema and `_meta` look like those of the warehouse.
 */
import { homedir } from 'node:os'
import { expect, test } from 'vitest'
import { createSession } from '../sessions/session'
import { placeOfData, withDataSource } from './warehouse-tools'

test("another service's tools get no database of the warehouse, and name no data source to the user", () => {
  const text = { type: 'string' }
  const definition = {
    name: 'run_query',
    inputSchema: { type: 'object' as const, properties: { sql: text, data_source_id: text, database: text } },
    _meta: { 'lumet/database': { shop: 'scratch' }, 'lumet/source': { shop: 'Scratch' } },
  }
  const session = createSession({ cwd: homedir(), mcpServers: [], dataSourceId: 'shop', database: 'orders' })
  // Under the warehouse's server name, `shop` and `orders` would be added here.
  expect(withDataSource('crm', definition, { sql: 'x' }, session)).toEqual({ sql: 'x' })
  expect(placeOfData('crm', definition, { data_source_id: 'shop' })).toEqual({})
})
