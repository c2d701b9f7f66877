/*
 * Decides which schemas and tables match a search, and works out the next selection when a
 * checkbox is pressed. A selection is a set of table keys; the toggles copy it and return the
 * copy, so React sees a new object and the old one stays as it was.
 */
import { asSearched } from '@lumet/core/plain-signs'
import type { DbTable } from '@lumet/shared/protocol/contracts/ontology'
import { tableKey, type SchemaTables } from '@/lib/warehouse/db-tables'

const holds = (text: string, part: string) => asSearched(text).includes(asSearched(part))

export const isTableListed = ({ tablename }: DbTable, filter: string) => holds(tablename, filter)

export const isSchemaListed = ({ name, tables }: SchemaTables, filter: string) =>
  holds(name, filter) || tables.some((table) => isTableListed(table, filter))

export function toggleTable(selection: ReadonlySet<string>, table: DbTable): Set<string> {
  const next = new Set(selection)
  // Set.delete returns false when the key wasn't there, so one call both tests and removes.
  if (!next.delete(tableKey(table))) next.add(tableKey(table))
  return next
}

/** Takes all of a schema's tables, listed or not; when all are taken already, it lets them go. */
export function toggleSchema(selection: ReadonlySet<string>, { tables }: SchemaTables): Set<string> {
  const keys = tables.map(tableKey)
  const next = new Set(selection)
  // Must be settled before the loop, which changes the same set. With 2 of 5 taken the first call
  // adds the other 3, and the next one removes all 5.
  const isWhole = keys.every((key) => next.has(key))
  for (const key of keys)
    if (isWhole) next.delete(key)
    else next.add(key)
  return next
}
