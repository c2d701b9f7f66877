import { parseSqlResult } from './sql-result'
import type { SqlTarget } from './sql-target'

/** What completion knows of a database. */
export interface SchemaNamespace {
  /** The columns of each table of each schema. */
  schemas: Record<string, Record<string, string[]>>
  /** Schemas whose tables need no schema before them, in the order in which the database looks there. */
  searchPath: string[]
}

// Where there are too many columns, those of the search path are the ones to have.
const COLUMNS = `SELECT table_schema, table_name, column_name, place FROM information_schema.columns
LEFT JOIN (SELECT name, row_number() OVER () AS place FROM unnest(current_schemas(false)) AS name) path
ON path.name = table_schema
WHERE table_schema NOT IN ('pg_catalog', 'information_schema')
ORDER BY place, table_schema, table_name, ordinal_position LIMIT 8000`

const textOf = (value: unknown) => (typeof value === 'string' ? value : '')

export async function loadSchemaNamespace({
  workspaceId,
  dataSourceId,
  database,
}: SqlTarget): Promise<SchemaNamespace | undefined> {
  const answer = await window.desktopApi
    .executeTavrelSql(workspaceId, COLUMNS, database, dataSourceId)
    .catch(() => undefined)
  if (!answer?.success) return undefined
  // Names from the database may be names of the language's own objects.
  const schemas = Object.create(null) as SchemaNamespace['schemas']
  const searchPath = new Set<string>()
  for (const row of parseSqlResult(String(answer.result)).rows) {
    const [schema, table, column] = [row.table_schema, row.table_name, row.column_name].map(textOf)
    if (!schema || !table || !column) continue
    if (row.place != null) searchPath.add(schema)
    const tables = (schemas[schema] ??= Object.create(null) as Record<string, string[]>)
    const columns = (tables[table] ??= [])
    if (columns.at(-1) !== column && !columns.includes(column)) columns.push(column)
  }
  return Object.keys(schemas).length > 0 ? { schemas, searchPath: [...searchPath] } : undefined
}

export function countTables({ schemas }: SchemaNamespace): number {
  return Object.values(schemas).reduce((sum, tables) => sum + Object.keys(tables).length, 0)
}
