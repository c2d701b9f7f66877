import type { DbTable } from '@lumet/shared/protocol/contracts/ontology'

export interface SchemaTables {
  name: string
  tables: DbTable[]
}

export const tableKey = ({ schemaname, tablename }: DbTable) => JSON.stringify([schemaname, tablename])

/** The schemas in the order of their first tables. */
export function groupBySchema(tables: DbTable[]): SchemaTables[] {
  const schemas = new Map<string, DbTable[]>()
  for (const table of tables) schemas.set(table.schemaname, [...(schemas.get(table.schemaname) ?? []), table])
  return [...schemas].map(([name, own]) => ({ name, tables: own }))
}

const holds = (text: string, part: string) => text.toLowerCase().includes(part.toLowerCase())

export const isTableListed = ({ tablename }: DbTable, filter: string) => holds(tablename, filter)

export const isSchemaListed = ({ name, tables }: SchemaTables, filter: string) =>
  holds(name, filter) || tables.some((table) => isTableListed(table, filter))

export function toggleTable(selection: ReadonlySet<string>, table: DbTable): Set<string> {
  const next = new Set(selection)
  if (!next.delete(tableKey(table))) next.add(tableKey(table))
  return next
}

/** Takes all of a schema's tables, listed or not; when all are taken already, it lets them go. */
export function toggleSchema(selection: ReadonlySet<string>, { tables }: SchemaTables): Set<string> {
  const keys = tables.map(tableKey)
  const next = new Set(selection)
  const isWhole = keys.every((key) => next.has(key))
  for (const key of keys)
    if (isWhole) next.delete(key)
    else next.add(key)
  return next
}
