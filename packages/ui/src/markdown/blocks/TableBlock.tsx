/*
 * Draws a table given as JSON, either in the block itself or in a file that the block names.
 * TableBlock parses the code and picks the way: a spec with a src goes through TableOfFile, which
 * reads and parses that file, and both ways end in TableView. There the rows are ordered first and
 * searched afterwards, and what remains feeds the table, the row count and the copied text alike.
 */
import { useMemo, useState } from 'react'
import { useTranslation } from 'react-i18next'
import { Input } from '../../controls/Input'
import { usePlatform } from '../../lib/platform-actions'
import { useShownLanguage } from '../../lib/shown-language'
import { DataTable } from '../../tables/DataTable'
import { toSheet } from '../../tables/sheet-cells'
import { searchRows, toCsv } from '../../tables/table-values'
import { useTableOrder } from '../../tables/use-table-order'
import { findUsualDecimal } from '../../tables/usual-decimal'
import { BlockFallback } from './BlockFallback'
import { BlockFrame } from './BlockFrame'
import { BlockPlaceholder } from './BlockPlaceholder'
import { useBlockFile } from './block-file'
import { parseTableSpec, type TableSpec } from './table-spec'

export interface TableBlockProps {
  /** The JSON text of a table, or of the name of a file with one. */
  code: string
  isSheet?: boolean
}

export function TableBlock({ code, isSheet }: TableBlockProps) {
  const { spec, error } = useTableSpec(code)
  if (error) return <BlockFallback code={code} language="json" reason={error} />
  if (!spec) return null
  return spec.src ? (
    <TableOfFile code={code} src={spec.src} spec={spec} isSheet={isSheet} />
  ) : (
    <TableView spec={spec} isSheet={isSheet} />
  )
}

function TableOfFile({ code, src, spec, isSheet }: TableBlockProps & { src: string; spec: TableSpec }) {
  const { t } = useTranslation()
  const { onReadFile } = usePlatform()
  const file = useBlockFile(src, onReadFile)
  const read = useTableSpec(file.value)
  const error = file.error ?? read.error
  // A file that can't be read and one that can't be parsed end alike, with the block's own code
  // shown rather than the text of the file.
  if (error) return <BlockFallback code={code} language="json" reason={error} />
  // Neither spec nor error means that the text of the file isn't there yet, as useTableSpec
  // returns an empty object for undefined.
  if (!read.spec) return <BlockPlaceholder text={t('datatable.loadingData')} />
  // The block's title goes before that of the file; all else comes from the file. A src in the
  // file's own spec isn't followed.
  return <TableView spec={{ ...read.spec, title: spec.title ?? read.spec.title }} isSheet={isSheet} />
}

function useTableSpec(text: string | undefined) {
  const language = useShownLanguage()
  // Kept between renders so that columns stays the same object, on which the memo of the search
  // depends. A change of language parses anew, since the parser is given the decimal found for it.
  return useMemo(() => {
    if (text === undefined) return {}
    try {
      return { spec: parseTableSpec(text, findUsualDecimal(language)) }
    } catch (error) {
      return { error: (error as Error).message }
    }
  }, [text, language])
}

/** Fewer rows are seen at once. */
const MIN_ROWS_TO_SEARCH = 10

function TableView({ spec, isSheet }: { spec: TableSpec; isSheet?: boolean }) {
  const { t } = useTranslation()
  const language = useShownLanguage()
  const [wanted, setWanted] = useState('')
  const { columns, rows } = spec
  // All rows tell how a column's days and figures are written.
  const all = useTableOrder(columns, rows)
  const found = useMemo(
    () => searchRows(all.rows, columns, wanted, language),
    [all.rows, columns, wanted, language],
  )
  // Swaps in the found rows and leaves the rest of what useTableOrder returned as it is.
  const ordered = { ...all, rows: found }
  // Leaves out whichever of the two is missing. With neither, the joined text is empty and the
  // label falls back to the title.
  const sheetName = isSheet && [spec.filename, spec.sheetName].filter(Boolean).join(' · ')
  const label = sheetName || spec.title || t('datatable.defaultTitle')
  // Counts all rows, not the found ones: otherwise the field would vanish as soon as a search left
  // fewer than 10. The block and its full view both show it, and share the wanted text.
  const search = rows.length >= MIN_ROWS_TO_SEARCH && (
    <div data-search-exclude="true" className="border-b p-1.5">
      <Input
        type="search"
        value={wanted}
        placeholder={t('datatable.search')}
        aria-label={t('datatable.search')}
        onChange={(event) => setWanted(event.target.value)}
        className="h-7 w-full text-xs"
      />
    </div>
  )
  const table = { columns, rows: found, ordered, isSheet, label }
  return (
    <BlockFrame
      title={label}
      subtitle={t('datatable.rowCount', { count: found.length })}
      copyText={() => ({
        text: toCsv(columns, ordered.rows),
        // Of CSV, spreadsheets of many languages would take 16.5 for a text, and leave it out of sums.
        sheet: toSheet(columns, ordered.rows),
      })}
      copyLabel={t('datatable.copyCsv')}
      fullscreen={
        <div className="flex size-full flex-col">
          {search}
          <DataTable {...table} className="min-h-0 flex-1" />
        </div>
      }
    >
      {search}
      <DataTable {...table} className="max-h-96" />
    </BlockFrame>
  )
}
