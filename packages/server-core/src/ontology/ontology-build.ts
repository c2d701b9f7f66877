/*
 * Fills the graph from what the semantic schema holds, one stage after another: tables, joins and
 * metrics are scanned first, then written as vertices and edges, then domains are described and
 * the ranking is recalculated. The table rows serve twice, for their own vertices and to find the
 * schemas of joined tables. Progress goes out through `send` along the way. A single item that
 * fails is left out of the count, while a failed query or ranking ends the build with an error
 * event and an unsuccessful result.
 */
import { errorText } from '@lumet/core/error-text'
import type { OntologyBuildResult, OntologyProgressEvent } from '@lumet/shared/protocol/contracts/ontology'
import { cypherText, graphTable, MOST_ROWS } from './cypher'
import type { SendProgress } from './ontology-init'
import { elements } from './semantic-schema'
import { callSqlRows, callTool, textOf as text, type Row, type WarehouseTarget } from './warehouse-queries'

/**
 * One row for a table in a model, so a table that two models describe comes twice. `addSchema`
 * needs `view_name` and `base_schema` from here.
 */
const TABLES_SQL = `SELECT view_name, table_name, base_schema, display_name, business_domain, ap_layer, is_sensitive FROM semantic.list_tables`
/** All columns of a join together, in the same order on both sides. */
const joinColumns = (side: string) =>
  `(SELECT string_agg(c->>'${side}', ', ' ORDER BY c) FROM ${elements("r->'relationship_columns'")} AS c) AS ${side}`
/**
 * Column pairs order_id/id and shop/shop_id become 'order_id, shop' on the left and 'id, shop_id'
 * on the right. A relationship without column pairs is left out, as there would be nothing to join
 * on.
 */
const JOINS_SQL = `SELECT view_name, r->>'left_table' AS left_table, ${joinColumns('left_column')},
r->>'right_table' AS right_table, ${joinColumns('right_column')}, r->>'join_type' AS join_type
FROM semantic.views CROSS JOIN ${elements("definition->'relationships'")} AS r
WHERE EXISTS (SELECT FROM ${elements("r->'relationship_columns'")})`
const METRICS_SQL = `SELECT metric_name, description, metric_type, sql_expression FROM semantic.list_metrics`
const DOMAINS_SQL = `SELECT DISTINCT business_domain FROM semantic.list_tables WHERE business_domain IS NOT NULL`

/**
 * The view reads `is_sensitive` out of JSON as text, so 'true' has to count as well as a real
 * boolean.
 */
function readTable(row: Row) {
  return {
    table_name: text(row.table_name),
    schema: text(row.base_schema),
    domain: text(row.business_domain),
    ap_layer: text(row.ap_layer) || 'DWS',
    is_sensitive: row.is_sensitive === true || row.is_sensitive === 'true',
  }
}

/** Relationships name tables without their schema: it is that of the model's table of this name, or of another model's. */
function addSchema(name: unknown, view: unknown, tables: Row[]): string {
  const named = tables.filter((table) => table.table_name === name)
  const inModel = named.filter((table) => table.view_name === view)
  const likely = inModel.length > 0 ? inModel : named
  // The set makes several rows of one schema count once. If `orders` is in `sales` for this model,
  // the result is 'sales.orders'; if this model lacks it and others have it in `sales` and `crm`,
  // it stays 'orders', as does a name that no model has.
  const [schema, ...others] = new Set(likely.map((table) => text(table.base_schema)))
  return schema && others.length === 0 ? `${schema}.${text(name)}` : text(name)
}

function readJoin(row: Row, tables: Row[]) {
  return {
    left_table: addSchema(row.left_table, row.view_name, tables),
    left_column: text(row.left_column),
    right_table: addSchema(row.right_table, row.view_name, tables),
    right_column: text(row.right_column),
    join_type: text(row.join_type) || 'LEFT',
  }
}

/**
 * The view already puts 'simple' where a model gives no type, so 'derived' is left for a type that
 * is empty text.
 */
function readMetric(row: Row) {
  return {
    name: text(row.metric_name),
    business_desc: text(row.description),
    sql_expression: text(row.sql_expression),
    metric_type: text(row.metric_type) || 'derived',
  }
}

function describeDomain(name: string): string {
  // MATCH finds domains that are in the graph already and creates none; for an unknown name the
  // statement changes nothing.
  const change = [
    `MATCH (d:Domain) WHERE d.name = ${cypherText(name)}`,
    `SET d.semantic_model_file = ${cypherText(`${name}.yaml`)},`,
    `d.last_extraction_time = ${cypherText(new Date().toISOString())}`,
  ]
  // AGE wants a column list for `cypher()` even where the change returns no rows, hence the column
  // `done`.
  return `SELECT * FROM ${graphTable(change.join(' '), ['done'], 'ag_catalog.agtype')}`
}

/** Fills the graph from the semantic models alone, without an agent. */
export async function buildOntology(
  target: WarehouseTarget,
  send: SendProgress,
): Promise<OntologyBuildResult> {
  const tell = (phase: string, status: OntologyProgressEvent['status'], label: string, count?: number) =>
    send({ phase, status, label, count })
  const scan = async (query: string, label: string) => {
    // The limit is appended here, so a query passed in must not end in a semicolon or a limit of
    // its own.
    const rows = await callSqlRows(target, `${query} ${MOST_ROWS}`)
    tell('scan', 'done', label, rows.length)
    return rows
  }
  /** One that can't be written doesn't keep the others from it. */
  const write = async (
    tool: string,
    items: Record<string, unknown>[],
    beforeEach?: (place: number) => void,
  ) => {
    let written = 0
    for (const [place, item] of items.entries()) {
      beforeEach?.(place)
      // Calls run one at a time, in the order of the list. With 120 items of which 2 are rejected,
      // all are tried and 118 is returned.
      await callTool(target, tool, item).then(
        () => (written += 1),
        () => {},
      )
    }
    return written
  }

  try {
    tell('scan', 'running', 'Scanning tables...')
    // All three scans come before the first write, so one that fails leaves the graph as it was.
    const tables = await scan(TABLES_SQL, 'Tables found')
    const joins = await scan(JOINS_SQL, 'Join relationships')
    const metrics = await scan(METRICS_SQL, 'Metrics found')

    const writtenTables = await write('write_table_node', tables.map(readTable), (place) => {
      // Tells of the start and then of every 50th table: for 120 tables at 0, 50 and 100. The
      // number is of those tried, not of those written.
      if (place % 50 > 0) return
      tell('write_tables', 'running', `Writing table nodes (${place}/${tables.length})`)
    })
    tell('write_tables', 'done', 'Table nodes written', writtenTables)
    const writtenJoins = await write(
      'write_join_edge',
      joins.map((join) => readJoin(join, tables)),
    )
    tell('write_joins', 'done', 'Join edges written', writtenJoins)
    const writtenMetrics = await write('write_metric_node', metrics.map(readMetric))
    tell('write_metrics', 'done', 'Metric nodes written', writtenMetrics)

    tell('domain_enrich', 'running', 'Enriching domains...')
    const domains = await callSqlRows(target, `${DOMAINS_SQL} ${MOST_ROWS}`)
    const named = domains.map((row) => text(row.business_domain)).filter(Boolean)
    const changes = named.map((name) => ({ query: describeDomain(name) }))
    // The argument is awaited first, so 'done' goes out after the last domain is written.
    tell('domain_enrich', 'done', 'Domains enriched', await write('execute_ontology_ddl', changes))

    tell('rank', 'running', 'Recalculating OntoRank...')
    // Unlike the writes above, a failure here reaches the catch and the build counts as failed,
    // though nothing takes back what was written.
    await callTool(target, 'recalculate_ontorank')
    tell('rank', 'done', 'OntoRank recalculated')
    send({ phase: 'done', status: 'done', done: true, label: 'Build complete' })
    // Tables are counted as found, joins and metrics as written.
    const counts = { tables: tables.length, joins: writtenJoins, metrics: writtenMetrics }
    return { success: true, ...counts, domains: domains.length }
  } catch (failure) {
    const error = errorText(failure)
    send({ phase: 'build', status: 'error', error, done: true })
    return { success: false, error }
  }
}
