import { graphTable, MOST_ROWS } from './cypher'
import { callSqlRows, textOf as text, type WarehouseTarget } from './warehouse-queries'

/**
 * Where two schemas have a table of one name, that in the graph begins with the schema. Earlier builds wrote partitions, too.
 * Names are compared as the catalog's own type, so that its index finds them: as texts, each is compared with every relation.
 */
const GONE_TABLES = `SELECT vid, did FROM ${graphTable(
  'MATCH (t:Table)-[:IN_DOMAIN]->(d:Domain) RETURN id(t), t.name, t.schema, id(d)',
  ['vid', 'name', 'schema', 'did'],
)} WHERE NOT EXISTS (SELECT FROM pg_class c JOIN pg_namespace n ON n.oid = relnamespace
WHERE relkind IN ('r', 'p', 'v', 'm', 'f') AND NOT relispartition AND nspname = coalesce(schema, nspname) AND relname = ANY (ARRAY[name,
CASE WHEN starts_with(name, schema || '.') THEN substr(name, length(schema) + 2) END]::name[])) ${MOST_ROWS}`

/** Tables that the graph keeps though the database has them no more: their vertices, each with that of its domain. */
export async function readGoneTables(target: WarehouseTarget): Promise<Map<string, string>> {
  const rows = await callSqlRows(target, GONE_TABLES)
  return new Map(rows.map(({ vid, did }) => [text(vid), text(did)]))
}
