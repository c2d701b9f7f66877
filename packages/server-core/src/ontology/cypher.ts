import { callSqlRows, type Row, type WarehouseTarget } from './warehouse-queries'

/** As many rows as the warehouse server gives at most; without a limit it stops earlier. */
export const MOST_ROWS = 'LIMIT 100000'

/** A text as a value inside a graph query, which itself stands between dollar signs: nothing in it can end either. */
export function cypherText(value: string): string {
  const escape = (sign: string) => `\\u${sign.charCodeAt(0).toString(16).padStart(4, '0')}`

  return `'${value.replace(/[\\'"`$\0-\x1f\x7f]/g, escape)}'`
}

/** What a graph query gives, as a table of SQL; the columns stand in the order of their names. */
export function graphTable(query: string, columns: string[], type = 'text'): string {
  const typed = columns.map((name) => `${name} ${type}`).join(', ')
  return `ag_catalog.cypher('ontology_graph', $$ ${query} $$) AS (${typed})`
}

/** The names of the result's columns follow the query. */
export type GraphReader = (query: string, columns: string) => Promise<Row[]>

export function createGraphReader(target: WarehouseTarget): GraphReader {
  return (query, columns) =>
    callSqlRows(target, `SELECT * FROM ${graphTable(query, columns.split(', '))} ${MOST_ROWS}`)
}
