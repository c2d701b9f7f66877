import { isRecord } from '@lumet/core/is-record'
import type { TavrelToolResult } from '@lumet/shared/warehouse/data-source-types'
import { loadDataSources } from '../warehouse/data-source-store'
import { parseJsonOrText } from '../warehouse/tool-results'
import { callTavrelMcpTool, NOT_BOUND } from '../warehouse/warehouse-calls'

export type Row = Record<string, unknown>

/** A value of a text column; empty where there is none. */
export const textOf = (value: unknown): string => (typeof value === 'string' ? value : '')

/** What a database without the ontology says: to ask it there is no fault, and gives no rows. */
const IS_MISSING = /\b(graph|schema|relation|function|type)\b.* does not exist|\bag_catalog\.cypher\b/i

/** Where calls go. The workspace may get another data source before the last of them. */
export interface WarehouseTarget {
  workspaceId: string
  dataSourceId?: string
  /** Without one, the data source's own. */
  database?: string
  /** That of the data source when the work began. */
  movedAt?: number
}

export const findMovedAt = (dataSourceId: string | undefined) =>
  loadDataSources().find(({ id }) => id === dataSourceId)?.movedAt

/** Hundreds of models over a slow line take longer than a query may, and no window waits for more. */
const SYNC_TIMEOUT_MS = 140_000

/** What was begun on one database never goes on in another, to which its data source was changed meanwhile. */
export async function askWarehouse(
  { workspaceId, dataSourceId, database, movedAt }: WarehouseTarget,
  tool: string,
  args: Record<string, unknown> = {},
): Promise<TavrelToolResult> {
  if (findMovedAt(dataSourceId) !== movedAt)
    return { success: false, error: 'The data source was changed meanwhile. Begin again.' }
  const place = { ...(dataSourceId && { data_source_id: dataSourceId }), ...(database && { database }) }
  const timeoutMs = tool === 'sync_semantic_models' ? SYNC_TIMEOUT_MS : undefined
  return callTavrelMcpTool(workspaceId, tool, { ...args, ...place }, timeoutMs)
}

/** A warehouse tool's answer; its failure is raised. */
export async function callTool(
  target: WarehouseTarget,
  tool: string,
  args?: Record<string, unknown>,
): Promise<unknown> {
  const answer = await askWarehouse(target, tool, args)
  if (!answer.success) throw new Error(answer.error || `MCP tool '${tool}' failed`)
  return answer.result
}

/** The JSON in a text that may say something before and after it. */
function findJson(text: string): [start: number, end: number] | undefined {
  const start = text.search(/[[{]/)
  const end = text.lastIndexOf(text[start] === '[' ? ']' : '}') + 1
  return start >= 0 && end > start ? [start, end] : undefined
}

/** The rows in an answer of the warehouse. One that holds less than was asked for is a failure. */
export function readRows(answer: unknown): Row[] {
  if (Array.isArray(answer)) return answer as Row[]
  if (isRecord(answer)) {
    if (answer.success === false) throw new Error(textOf(answer.message) || 'The query failed.')
    return [answer]
  }
  const text = textOf(answer)
  const span = findJson(text)
  if (!span) return []
  const note = text.slice(span[1]).trim()
  if (/^Only the first \d+ rows/.test(note)) throw new Error(note)
  const json = parseJsonOrText(text.slice(...span))
  return typeof json === 'string' ? [] : readRows(json)
}

/** The rows of one query. Where what it asks for isn't set up there are none; any other failure is raised. */
export async function callSqlRows(target: WarehouseTarget, query: string): Promise<Row[]> {
  const answer = await askWarehouse(target, 'execute_select_sql', { query })
  if (answer.success) return readRows(answer.result)
  if (answer.error === NOT_BOUND || IS_MISSING.test(answer.error)) return []
  throw new Error(answer.error || 'The query failed.')
}
