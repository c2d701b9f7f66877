/*
 * Reads a database's tables, and the columns of single tables on request, by sending catalog
 * queries through the desktop API. Columns are kept by table, so one that was read is not asked
 * for again. Failures end up in state, separately for the list and for the columns, and are not
 * thrown at the caller.
 */
import type { DbTable } from '@lumet/shared/protocol/contracts/ontology'
import { useEffect, useEffectEvent, useState } from 'react'
import { tableKey } from '@/lib/warehouse/db-tables'
import { parseSqlResult } from '@/lib/warehouse/sql-result'

export interface ColumnInfo {
  column_name: string
  data_type: string
  is_nullable: 'YES' | 'NO'
  column_default: string | null
}

// Without a limit of its own, a query gives 10,000 rows.
const TABLES = `SELECT schemaname, tablename FROM pg_catalog.pg_tables
ORDER BY schemaname IN ('pg_catalog', 'information_schema'), schemaname <> 'public', schemaname, tablename LIMIT 100000`

/**
 * Inner quotes are doubled, so it's becomes 'it''s' and a name cannot end the literal early.
 */
const literal = (text: string) => `'${text.replaceAll("'", "''")}'`

async function query<Row>(dataSourceId: string, sql: string, database?: string): Promise<Row[]> {
  const answer = await window.desktopApi.executeTavrelSqlByDataSource(dataSourceId, sql, database)
  if (!answer.success) throw new Error(answer.error || 'Failed to load tables')
  const { rows, error } = parseSqlResult(typeof answer.result === 'string' ? answer.result : '')
  if (error) throw new Error(error.startsWith('Parse failed') ? 'Failed to parse table list' : error)
  return rows as Row[]
}

/** The tables of a database, the user's own first, and the columns of those that were opened. */
export function useSchemaTables(dataSourceId: string, database?: string) {
  const [tables, setTables] = useState<DbTable[]>()
  const [isLoading, setIsLoading] = useState(false)
  const [error, setError] = useState<string>()
  const [columns, setColumns] = useState<ReadonlyMap<string, ColumnInfo[]>>(new Map())
  const [loadingTable, setLoadingTable] = useState<string>()
  const [columnFailure, setColumnFailure] = useState<{ key: string; text: string }>()

  async function loadTables(): Promise<void> {
    if (!dataSourceId) return
    setIsLoading(true)
    setError(undefined)
    try {
      // False sorts before true, so public comes first, then the other schemas by name, and the
      // two system schemas last.
      setTables(await query<DbTable>(dataSourceId, TABLES, database))
    } catch (failure) {
      setError((failure as Error).message)
      // A failed first load ends with an empty list, while a failed reload keeps the tables
      // already shown.
      setTables((known) => known ?? [])
    } finally {
      setIsLoading(false)
    }
  }

  const loadFirst = useEffectEvent(() => void loadTables())
  useEffect(() => {
    // This runs once per mount, so the hook expects one data source and database for its lifetime.
    loadFirst()
  }, [])

  async function loadColumns(table: DbTable): Promise<void> {
    const key = tableKey(table)
    // A failed read stores no columns, so opening the table again tries again.
    if (!dataSourceId || columns.has(key)) return
    setLoadingTable(key)
    const sql = `SELECT column_name, data_type, is_nullable, column_default FROM information_schema.columns
WHERE table_schema = ${literal(table.schemaname)} AND table_name = ${literal(table.tablename)} ORDER BY ordinal_position`
    setColumnFailure(undefined)
    try {
      const found = await query<ColumnInfo>(dataSourceId, sql, database)
      setColumns((known) => new Map(known).set(key, found))
    } catch (failure) {
      setColumnFailure({ key, text: (failure as Error).message })
    }
    // Another table may have been opened meanwhile, and its loading mark must stay.
    setLoadingTable((current) => (current === key ? undefined : current))
  }

  return { tables, isLoading, error, columns, columnFailure, loadingTable, loadTables, loadColumns }
}
