import type { DbTable, OntologyCompletenessResult } from '@lumet/shared/protocol/contracts/ontology'
import { graphTable, MOST_ROWS } from './cypher'
import { callSqlRows, type WarehouseTarget } from './warehouse-queries'

const OWN_SCHEMAS = [
  'information_schema',
  'ag_catalog',
  'semantic',
  'hint_plan',
  'pgsearch',
  'tavreladmin',
  'ontology_graph',
  'imv_delta',
]

/** The user's tables: none of the database's own, nor of its extensions, nor partitions, of which each day may bring one. */
const USER_TABLES = `FROM information_schema.tables WHERE table_type = 'BASE TABLE'
${['pg', 'gp', 'tavrel', 'IMV'].map((prefix) => `AND table_schema NOT LIKE '${prefix}\\_%'`).join(' ')}
AND table_schema NOT IN (${OWN_SCHEMAS.map((name) => `'${name}'`).join(', ')})
AND (table_schema, table_name) NOT IN (
  SELECT nspname, relname FROM pg_class JOIN pg_namespace n ON n.oid = relnamespace WHERE relispartition)`

export async function listDbTables(target: WarehouseTarget): Promise<DbTable[]> {
  const query = `SELECT table_schema AS schemaname, table_name AS tablename ${USER_TABLES} ORDER BY 1, 2 ${MOST_ROWS}`
  return (await callSqlRows(target, query)) as unknown as DbTable[]
}

const TABLE_NAMES = `SELECT DISTINCT table_name AS name ${USER_TABLES}`

/** The graph knows tables by their bare names, and keeps those that were dropped: so names are compared. */
const BUILT_TABLES = `SELECT count(*) AS amount FROM (${TABLE_NAMES}) t
WHERE t.name IN (SELECT name FROM ${graphTable('MATCH (t:Table) RETURN t.name', ['name'])})`

/** Each build ranks what it has written at its end; one that was broken off has its tables, and not yet their joins and metrics. */
const RANKED_TABLES = `SELECT count(*) AS amount
FROM ${graphTable('MATCH (t:Table) WHERE t.authority_score IS NOT NULL RETURN t.name', ['name'])}`

/** How many of the user's tables the graph has. */
export async function checkCompleteness(target: WarehouseTarget): Promise<OntologyCompletenessResult> {
  const count = async (query: string) => {
    const [row] = await callSqlRows(target, query)
    return Number(row?.amount ?? 0)
  }
  const total = await count(`SELECT count(*) AS amount FROM (${TABLE_NAMES}) t`)
  const semanticTotal = await count('SELECT count(*) AS amount FROM semantic.list_tables')
  const done = await count(BUILT_TABLES)
  const isUnfinished = done > 0 && (await count(RANKED_TABLES)) === 0
  const semanticDone = Math.min(done, semanticTotal)
  return { total, done, semanticTotal, semanticDone, missing: [], ...(isUnfinished && { isUnfinished }) }
}
