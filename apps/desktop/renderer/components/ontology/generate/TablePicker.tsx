/*
 * Shows database tables as a list of schemas with checkboxes, of which at most one is expanded at
 * a time. The loaded tables are grouped by schema, narrowed by the filter and drawn as rows; every
 * tick computes a new selection and hands it up through onSelect, as the selection belongs to the
 * parent. Only the expanded schema is kept here as state.
 */
import { useTranslation } from 'react-i18next'
import { Spinner } from '@lumet/ui/controls/Spinner'
import { ChevronRight } from 'lucide-react'
import { useState } from 'react'
import { groupBySchema, tableKey, type SchemaTables } from '@/lib/warehouse/db-tables'
import { isSchemaListed, isTableListed, toggleSchema, toggleTable } from './table-selection'
import type { DbTables } from './use-db-tables'

const ROW = 'flex items-center gap-2 rounded-md px-2 py-1 text-sm hover:bg-foreground/4'

interface SchemaRowsProps {
  schema: SchemaTables
  filter: string
  isExpanded: boolean
  onExpand: () => void
  /**
   * Holds the keys that tableKey makes, not the tables themselves. It is read-only because a
   * change must reach the parent as a new set.
   */
  selection: ReadonlySet<string>
  onSelect: (selection: Set<string>) => void
}

/**
 * The filter only hides table rows. The number in the header, the state of its checkbox and what a
 * click on it takes refer to all tables of the schema: with 3 of 40 rows listed, the click still
 * takes 40.
 */
function SchemaRows({ schema, filter, isExpanded, onExpand, selection, onSelect }: SchemaRowsProps) {
  const { name, tables } = schema
  // With 5 tables, 0 taken leaves the box empty, 2 make it indeterminate and 5 tick it.
  const taken = tables.filter((table) => selection.has(tableKey(table))).length
  return (
    <li>
      <div className={ROW}>
        <input
          type="checkbox"
          className="accent-accent-solid"
          aria-label={name}
          checked={taken === tables.length}
          ref={(box) => {
            // The indeterminate state exists only as a property of the DOM element, so it can't be
            // given as an attribute. This callback is a new function on each render, so React runs
            // it again each time and the mark keeps up with the selection. React may also call it
            // with null when the box goes away.
            if (box) box.indeterminate = taken > 0 && taken < tables.length
          }}
          onChange={() => onSelect(toggleSchema(selection, schema))}
        />
        <button
          type="button"
          aria-expanded={isExpanded}
          onClick={onExpand}
          className="group flex min-w-0 flex-1 items-center gap-1 text-left font-medium"
        >
          <ChevronRight className="size-3.5 shrink-0 transition-transform group-aria-expanded:rotate-90" />
          <span className="truncate">{name}</span>
          <span className="text-muted-foreground">({tables.length})</span>
        </button>
      </div>
      {isExpanded && (
        <ul className="pl-6">
          {tables
            .filter((table) => isTableListed(table, filter))
            .map((table) => (
              // A schema can have thousands.
              <li
                key={table.tablename}
                className="[contain-intrinsic-height:1.75rem] [content-visibility:auto]"
              >
                <label className={ROW}>
                  <input
                    type="checkbox"
                    className="accent-accent-solid"
                    checked={selection.has(tableKey(table))}
                    onChange={() => onSelect(toggleTable(selection, table))}
                  />
                  <span className="truncate">{table.tablename}</span>
                </label>
              </li>
            ))}
        </ul>
      )}
    </li>
  )
}

interface TablePickerProps extends Pick<SchemaRowsProps, 'filter' | 'selection' | 'onSelect'> {
  list: DbTables
}

/** The tables of a database, schema by schema, to choose from. */
export function TablePicker({ list, filter, ...choice }: TablePickerProps) {
  const { t } = useTranslation()
  const { tables, isLoading, error } = list
  const schemas = groupBySchema(tables)
  // The first one, until the user opens or closes another.
  const [opened, setOpened] = useState<string | null>()
  // Undefined means the user hasn't touched any schema yet, null that they closed the open one.
  // Using ?? here would mix up the two and open the first schema again right after it was closed.
  // One name is held, so opening a schema closes the one before.
  const expanded = opened === undefined ? schemas[0]?.name : opened
  if (isLoading) {
    return (
      <p className="flex items-center gap-2 p-4 text-sm text-muted-foreground">
        <Spinner />
        {t('ontology.loadingTables')}
      </p>
    )
  }
  // An error takes the place of the list only when there are no tables to show.
  if (error && tables.length === 0) return <p className="p-4 text-sm text-destructive-text">{error}</p>
  const listed = schemas.filter((schema) => isSchemaListed(schema, filter))
  // Reached both when the database has no tables and when the filter matches nothing.
  if (listed.length === 0)
    return <p className="p-4 text-sm text-muted-foreground">{t('ontology.noTables')}</p>
  return (
    <ul className="p-2">
      {listed.map((schema) => (
        <SchemaRows
          key={schema.name}
          schema={schema}
          filter={filter}
          isExpanded={schema.name === expanded}
          onExpand={() => setOpened(schema.name === expanded ? null : schema.name)}
          {...choice}
        />
      ))}
    </ul>
  )
}
