/*
 * Checks that a target stays tied to the database it was made for, because askWarehouse compares
 * its movedAt with the data source's present one before it calls a tool.
 */
import { expect, test } from 'vitest'
import { createDataSource, updateDataSource } from '../warehouse/data-source-store'
import { askWarehouse, findMovedAt } from './warehouse-queries'

test('work that began on one database writes nothing to another', async () => {
  const place = { host: 'staging.example', port: 5432, user: 'postgres', database: 'shop' }
  const { id: dataSourceId } = await createDataSource({ name: 'Shop', ...place })
  const target = { workspaceId: 'none', dataSourceId, movedAt: findMovedAt(dataSourceId) }
  const write = async () => (await askWarehouse(target, 'write_table_node')) as { error: string }
  // A new name leaves movedAt as it was, so the call gets past that comparison and fails only
  // later, for want of a binding.
  await updateDataSource(dataSourceId, { name: 'The shop' })
  expect((await write()).error).toContain('not bound')
  await updateDataSource(dataSourceId, { host: 'production.example' })
  expect((await write()).error).toContain('changed meanwhile')
})
