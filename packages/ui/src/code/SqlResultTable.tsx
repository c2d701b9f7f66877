/*
 * Shows the rows of a query as a table that draws only a window of them. Scrolling moves the
 * window, while a container as high as all rows, with padding in place of those above the window,
 * keeps the scrollbar true. Column widths are worked out once per result and shared by the header
 * and every row, since each row is a grid of its own.
 */
import { useMemo, useState, type UIEvent } from 'react'
import { useTranslation } from 'react-i18next'
import { cn } from '../lib/cn'

export interface SqlResultTableProps {
  rows: Record<string, unknown>[]
  /** In the order in which they are shown. */
  columns: string[]
  /** Whose result it is, for those who cannot see where it stands. */
  toolName: string
  className?: string
}

/**
 * In pixels. The window, the padding and the full height are all reckoned from it, so a drawn row
 * of another height would drift from its scroll position.
 */
const ROW_HEIGHT = 28
const SPARE_ROWS = 12

/** Only rows in sight are drawn, so that results of any length scroll well. Give it a height, or it takes its own. */
export function SqlResultTable({ rows, columns, toolName, className }: SqlResultTableProps) {
  const { t } = useTranslation()
  const [[first, last], setRange] = useState([0, 60])
  const shapes = useMemo(() => columns.map((column) => columnShape(column, rows)), [columns, rows])
  const follow = ({ currentTarget: view }: UIEvent<HTMLDivElement>) => {
    const start = Math.floor(view.scrollTop / ROW_HEIGHT)
    const end = start + Math.ceil(view.clientHeight / ROW_HEIGHT)
    // A new range only when the old one runs out.
    if (start >= first && end <= last) return
    // With the range 0 to 60 and ten rows in view, scrolling to 1428 makes `start` 51 and `end`
    // 61, so the range becomes 39 to 73. An end past the last row does no harm, as `slice` stops
    // there.
    setRange([Math.max(0, start - SPARE_ROWS), end + SPARE_ROWS])
  }

  const total = shapes.reduce((sum, { width }) => sum + width, 0)
  // The sum in `ch` is the least width, below which the table scrolls sideways. In a wider view
  // the `fr` shares stretch the columns in proportion.
  const rowStyle = {
    width: `max(100%, ${total}ch)`,
    height: ROW_HEIGHT,
    gridTemplateColumns: shapes.map(({ width }) => `minmax(0, ${width}fr)`).join(' '),
  }
  return (
    <div
      role="table"
      aria-label={toolName}
      aria-rowcount={rows.length + 1}
      tabIndex={0}
      onScroll={follow}
      className={cn('max-h-full overflow-auto text-xs tabular-nums', className)}
    >
      <div
        role="row"
        className="sticky top-0 z-sticky grid bg-muted shadow-bottom-border-thin"
        style={rowStyle}
      >
        {columns.map((column, index) => (
          <div
            key={column}
            role="columnheader"
            title={column}
            className={cn('truncate px-2.5 leading-7 font-medium', shapes[index]?.isNumeric && 'text-right')}
          >
            {column}
          </div>
        ))}
      </div>
      {rows.length === 0 && <p className="p-3 text-muted-foreground">{t('preview.noRows')}</p>}
      <div style={{ height: rows.length * ROW_HEIGHT, paddingTop: first * ROW_HEIGHT }}>
        {rows.slice(first, last).map((values, index) => (
          <div
            key={first + index}
            role="row"
            aria-rowindex={first + index + 2}
            className="grid shadow-bottom-border-thin hover:bg-foreground/4"
            style={rowStyle}
          >
            {columns.map((column) => (
              <Cell key={column} value={values[column]} />
            ))}
          </div>
        ))}
      </div>
    </div>
  )
}

function Cell({ value }: { value: unknown }) {
  // Kept apart from the text, so that a real null is faint while a string that reads NULL is not.
  const isNone = value === null || value === undefined
  const text = textOfValue(value)
  return (
    <div
      role="cell"
      title={text.length > 20 ? text : undefined}
      className={cn(
        'truncate px-2.5 leading-7 select-text',
        typeof value === 'number' && 'text-right',
        isNone && 'text-faint-foreground',
      )}
    >
      {text}
    </div>
  )
}

/**
 * Also measures the columns, so widths fit what the cells show. Strings go without quotes, and
 * objects and lists are shown as JSON.
 */
function textOfValue(value: unknown): string {
  if (value === null || value === undefined) return 'NULL'
  return typeof value === 'string' ? value : JSON.stringify(value)
}

/** Told from the first rows alone; long texts get cut. */
function columnShape(column: string, rows: Record<string, unknown>[]) {
  // With a longest text of 7 characters the width is 11; with 100 it is 40 + 4 = 44. The least is
  // 8, as NULL needs four characters.
  const values = rows.slice(0, 50).map((row) => row[column])
  const longest = Math.max(column.length, 4, ...values.map((value) => textOfValue(value).length))
  return {
    width: Math.min(40, longest) + 4,
    isNumeric: values.some((value) => typeof value === 'number'),
  }
}
