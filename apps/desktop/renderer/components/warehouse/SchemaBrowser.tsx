/*
 * Draws the schemas, tables and columns of a database as a tree that can be searched.
 * `useSchemaTables` holds the tables, the columns and their loading and failure states, while this
 * component keeps the search text and what is open. The tables are grouped by schema and filtered,
 * and cut into chunks for drawing. Columns are asked for when a table is opened, and the table's
 * branch then shows a spinner, the failure or the columns.
 */
import { asSearched } from '@lumet/core/plain-signs'
import type { DbTable } from '@lumet/shared/protocol/contracts/ontology'
import { useTranslation } from 'react-i18next'
import { Button } from '@lumet/ui/controls/Button'
import { Input } from '@lumet/ui/controls/Input'
import { Spinner } from '@lumet/ui/controls/Spinner'
import { cn } from '@lumet/ui/lib/cn'
import { explainError } from '@lumet/ui/lib/explain-error'
import { ChevronRight, Columns3, Database, RefreshCw, Table, type LucideIcon } from 'lucide-react'
import { useDeferredValue, useState, type ReactNode } from 'react'
import { ListChunk, toChunks } from '@/components/entity-list/ListChunk'
import { groupBySchema, tableKey } from '@/lib/warehouse/db-tables'
import { useSchemaTables, type ColumnInfo } from './use-schema-tables'

interface SchemaBrowserProps {
  dataSourceId: string
  /** In place of the data source's own. */
  database?: string
}

/** A schema may hold thousands of tables; only the pieces near the view are drawn. */
const CHUNK_SIZE = 50
/**
 * An estimate for a closed table row: a full chunk of 50 counts as 50 * 28 = 1400. Change it
 * together with the padding or text size in `Branch`.
 */
const ROW_HEIGHT = 28

interface BranchProps {
  icon: LucideIcon
  label: ReactNode
  isOpen: boolean
  onToggle: () => void
  children: ReactNode
}

/**
 * One level of the tree, used for schemas and tables alike. It keeps no state: the parent says
 * whether it is open. Children are mounted only while it is open, so state inside them is lost on
 * closing. Their elements are still created by the parent at each render, which is why a
 * `ListChunk` gets a function instead of finished rows.
 */
function Branch({ icon: Icon, label, isOpen, onToggle, children }: BranchProps) {
  return (
    <li>
      <button
        type="button"
        aria-expanded={isOpen}
        onClick={onToggle}
        className="flex w-full items-center gap-1.5 rounded-md px-1.5 py-1 text-left text-sm -outline-offset-2 transition-colors hover:bg-foreground/4"
      >
        <ChevronRight className={cn('size-3.5 shrink-0 transition-transform', isOpen && 'rotate-90')} />
        <Icon className="size-3.5 shrink-0 text-muted-foreground" />
        <span className="truncate">{label}</span>
      </button>
      {isOpen && <div className="ml-3 border-l border-border pl-2">{children}</div>}
    </li>
  )
}

/**
 * Columns that were not loaded and an empty list give the same text, so the caller must deal with
 * loading and failure before it comes here.
 */
function ColumnList({ columns }: { columns: ColumnInfo[] | undefined }) {
  if (!columns?.length) return <p className="px-2 py-1 text-xs text-muted-foreground">No columns</p>
  return (
    <ul>
      {columns.map(({ column_name: name, data_type: type, is_nullable: nullable }) => (
        <li key={name} className="flex items-center gap-1.5 px-1.5 py-0.5 text-xs">
          <Columns3 className="size-3 shrink-0 text-muted-foreground" />
          <span className="truncate font-mono">{name}</span>
          <span className="truncate text-muted-foreground">{type}</span>
          {nullable === 'YES' && <span className="text-warning-text">NULL</span>}
        </li>
      ))}
    </ul>
  )
}

/** The tables of a data source as a tree; give it a `key` of both properties, so that no tree outlives its database. */
export function SchemaBrowser({ dataSourceId, database }: SchemaBrowserProps) {
  const { t } = useTranslation()
  const schema = useSchemaTables(dataSourceId, database)
  // A translation key for errors that are recognized. It is shown above the raw text, which
  // appears in either case.
  const meaning = schema.error ? explainError(schema.error) : undefined
  const [search, setSearch] = useState('')
  // A single name, so opening one schema closes the other. `openTable` is left alone then, and its
  // table is still open when its schema is opened again.
  const [openSchema, setOpenSchema] = useState<string>()
  // Holds a `tableKey`, not the bare table name, as two schemas may each have a table of the same
  // name.
  const [openTable, setOpenTable] = useState<string>()
  // Typing never waits for a long tree.
  const wanted = asSearched(useDeferredValue(search))
  // Both sides pass through `asSearched`, so that they are compared in the same form.
  const matches = (name: string) => asSearched(name).includes(wanted)
  // One matching table is enough to keep a schema whose own name does not match. Before the tables
  // arrive the list is empty, so the drawing below asks for `isLoading` before it says that
  // nothing was found.
  const groups = groupBySchema(schema.tables ?? []).filter(
    ({ name, tables }) => matches(name) || tables.some(({ tablename }) => matches(tablename)),
  )

  // Opens a table or closes the open one, and loads columns only on opening.
  function toggleTable(table: DbTable): void {
    const key = tableKey(table)
    setOpenTable(openTable === key ? undefined : key)
    // `openTable` still has the value of this render, despite the call above, so this is true
    // exactly when the table is being opened. Each opening calls `loadColumns` again, even if the
    // columns are already in `schema.columns`.
    if (openTable !== key) void schema.loadColumns(table)
  }

  // The order of the cases matters: loading hides an earlier failure of the same table, and a
  // failure comes before the columns, which would otherwise read "No columns". Both states carry a
  // table key and are compared with this table's, so one table's trouble does not show in another.
  const renderTable = (table: DbTable) => (
    <Branch
      key={table.tablename}
      icon={Table}
      label={table.tablename}
      isOpen={openTable === tableKey(table)}
      onToggle={() => toggleTable(table)}
    >
      {schema.loadingTable === tableKey(table) ? (
        <Spinner />
      ) : schema.columnFailure?.key === tableKey(table) ? (
        <p role="alert" className="px-2 py-1 text-xs wrap-anywhere text-destructive-text">
          {schema.columnFailure.text}
        </p>
      ) : (
        <ColumnList columns={schema.columns.get(tableKey(table))} />
      )}
    </Branch>
  )

  return (
    <div className="flex flex-col gap-2">
      <div className="flex gap-2">
        <Input
          value={search}
          placeholder="Search tables..."
          aria-label={t('sqlConsole.searchTables')}
          onChange={(event) => setSearch(event.target.value)}
        />
        <Button
          type="button"
          variant="outline"
          size="icon"
          aria-label={t('sqlConsole.reloadTables')}
          disabled={schema.isLoading}
          onClick={() => void schema.loadTables()}
        >
          {schema.isLoading ? <Spinner /> : <RefreshCw />}
        </Button>
      </div>
      {schema.error && (
        <div
          role="alert"
          className="rounded-md bg-destructive/8 p-2 text-sm wrap-anywhere text-destructive-text"
        >
          {meaning && <p className="font-medium">{t(meaning)}</p>}
          <p>{schema.error}</p>
        </div>
      )}
      <div className="max-h-96 min-h-20 overflow-y-auto">
        {schema.isLoading ? (
          <div className="grid h-20 place-items-center">
            <Spinner />
          </div>
        ) : groups.length === 0 ? (
          <p className="grid h-20 place-items-center text-sm text-muted-foreground">No tables found</p>
        ) : (
          <ul>
            {groups.map(({ name, tables }) => (
              <Branch
                key={name}
                icon={Database}
                label={
                  <>
                    <b className="font-semibold">{name}</b> ({tables.length})
                  </>
                }
                isOpen={openSchema === name}
                onToggle={() => setOpenSchema(openSchema === name ? undefined : name)}
              >
                {toChunks(
                  tables.filter(({ tablename }) => matches(tablename)),
                  CHUNK_SIZE,
                ).map((chunk, place) => (
                  <ListChunk
                    key={place}
                    estimatedHeight={chunk.length * ROW_HEIGHT}
                    isKept={chunk.some((table) => tableKey(table) === openTable)}
                  >
                    {() => <ul>{chunk.map(renderTable)}</ul>}
                  </ListChunk>
                ))}
              </Branch>
            ))}
          </ul>
        )}
      </div>
    </div>
  )
}
