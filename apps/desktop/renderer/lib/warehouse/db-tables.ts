/*
 * Gives tables unique keys and groups them by schema.
 */
import type { DbTable } from '@lumet/shared/protocol/contracts/ontology'

export interface SchemaTables {
  name: string
  tables: DbTable[]
}

/**
 * As JSON, `a.b` with `c` differs from `a` with `b.c`; joined by a dot, both would be `a.b.c`.
 */
export const tableKey = ({ schemaname, tablename }: DbTable): string =>
  JSON.stringify([schemaname, tablename])

/** The schemas in the order of their first tables. */
export function groupBySchema(tables: readonly DbTable[]): SchemaTables[] {
  const schemas = new Map<string, DbTable[]>()
  for (const table of tables) {
    const others = schemas.get(table.schemaname)
    if (others) others.push(table)
    else schemas.set(table.schemaname, [table])
  }
  return [...schemas].map(([name, own]) => ({ name, tables: own }))
}
