/*
 * Draws a table of which the page holds just the rows and columns in view, while empty rows and
 * spanning cells keep the room of the rest. Hooks that share the scrolled box tell which places to
 * draw, and the rows where a selection begins and ends are added to these, so that its ends stay
 * in the page. A row goes by its place in the sorted list, which its data-row attribute hands to
 * the handlers for marking. Widths and alignment depend on columns, rows and language alone, so
 * scrolling and sorting need no new measuring.
 */
import { withoutOverrides } from '@lumet/core/show-hidden'
import { ArrowDown, ArrowUp, Check, Minus } from 'lucide-react'
import { Fragment, useMemo, useRef } from 'react'
import { useTranslation } from 'react-i18next'
import { cn } from '../lib/cn'
import { useShownLanguage } from '../lib/shown-language'
import type { ColumnType, TableData } from './table-types'
import { measureColumns } from './column-widths'
import { formatCell, isNumeric, readTruth } from './table-values'
import { marking } from './mark-rows'
import { useMarkedEnds } from './use-marked-ends'
import { useRowCopy } from './use-row-copy'
import { useTableOrder, type OrderedRows } from './use-table-order'
import { useVisibleColumns } from './use-visible-columns'
import { useVisibleRows } from './use-visible-rows'
import './data-table.css'

/**
 * With ordered given, its rows are drawn, while rows still gives the count, the widths and the
 * notice for an empty table, so both have to describe the same data.
 */
export interface DataTableProps extends TableData {
  /** Letters above the columns and numbers before the rows. */
  isSheet?: boolean
  /** The rows as their owner orders them, for all places that show them. */
  ordered?: OrderedRows
  /** What it is, for those who cannot see where it stands. */
  label?: string
  /** Bounds its height, as a class. */
  className?: string
}

/**
 * In pixels. The rows in view, the height of a drawn row and that of the gaps all build on it, so
 * a row that grows taller through its content would shift what is below it.
 */
const ROW_HEIGHT = 30
const HEADER_ROWS = 1

/** However many rows and columns there are, only those in view are drawn. */
export function DataTable({ columns, rows, isSheet = false, ordered, label, className }: DataTableProps) {
  const { t } = useTranslation()
  const language = useShownLanguage()
  const box = useRef<HTMLDivElement>(null)
  // Called even if ordered replaces its result, since hooks have to run in the same order at each
  // render.
  const own = useTableOrder(columns, rows)
  const { rows: sorted, order, turnOrder } = ordered ?? own
  const { start, end } = useVisibleRows(box, sorted.length, ROW_HEIGHT)
  const { from, to } = useVisibleColumns(box, columns)
  const ends = useMarkedEnds(box)
  // An end of the selection can lie past the last row once there are fewer rows; without the
  // filter, no row would be found for it below.
  const drawn = listRows(
    start,
    end,
    ends.map(({ row }) => row).filter((row) => row < sorted.length),
  )
  const copy = useRowCopy(box, columns, sorted, language)
  // Rows below the last one drawn: of 100 rows with place 39 drawn last, 60. With none drawn, -1
  // stands in, which gives the full length.
  const after = sorted.length - 1 - (drawn.at(-1) ?? -1)
  // Measuring puts an element into the page and reads its size, so it is kept until an input
  // changes. A caller that passes new arrays at each render loses this.
  const looks = useMemo(() => {
    const widths = measureColumns(columns, rows, language)
    return columns.map((column, i) => ({ width: widths[i], isNumber: isNumeric(column, rows) }))
  }, [columns, rows, language])

  return (
    <div
      ref={box}
      role="region"
      aria-label={label}
      className={cn('data-table overflow-auto text-sm', className)}
      tabIndex={0}
      onCopy={copy}
      {...marking}
    >
      {/* Most rows aren't in the page. */}
      <table aria-rowcount={rows.length + HEADER_ROWS}>
        <colgroup>
          {isSheet && <col style={{ width: `${String(rows.length).length + 4}ch` }} />}
          {looks.map(({ width }, i) => (
            <col key={i} style={{ width }} />
          ))}
          {/* Without a width it takes the room that is left, as in a spreadsheet. */}
          {isSheet && <col />}
        </colgroup>
        <thead>
          {isSheet && (
            <tr className="data-table-letters">
              <th />
              {columns.map(({ key }, i) => (
                <th key={key}>{columnLetters(i)}</th>
              ))}
              <th />
            </tr>
          )}
          <tr>
            {isSheet && <th />}
            {columns.map(({ key, label }, i) => {
              // The other columns keep their arrow, but transparent, so that a label doesn't move
              // when its column gets ordered.
              const isOrdered = order?.key === key
              const Arrow = order?.isDescending ? ArrowDown : ArrowUp
              return (
                <th
                  key={key}
                  aria-sort={isOrdered ? (order.isDescending ? 'descending' : 'ascending') : undefined}
                >
                  <button
                    type="button"
                    title={label}
                    onClick={() => turnOrder(key)}
                    className={looks[i]?.isNumber ? 'flex-row-reverse' : undefined}
                  >
                    <span className="truncate">{withoutOverrides(label)}</span>
                    <Arrow className={cn('size-3 shrink-0', !isOrdered && 'opacity-0')} />
                  </button>
                </th>
              )
            })}
            {isSheet && <th />}
          </tr>
        </thead>
        <tbody>
          {drawn.map((place, i) => {
            // Rows left out since the one drawn before: for places 2, 20 and 21 the gaps are 2, 17
            // and 0. Before the first, -1 makes the gap equal to its place.
            const skipped = place - (drawn[i - 1] ?? -1) - 1
            const row = sorted[place]!
            // Cells run without a hole from the first to the last needed. With columns 5 to 11 in
            // view and an end marked in column 2, this row alone starts at 2, and the leading span
            // shrinks to match.
            const marked = ends.flatMap((end) => (end.row === place ? (end.column ?? []) : []))
            const first = Math.min(from, ...marked)
            const last = Math.max(to, ...marked.map((column) => column + 1))
            return (
              <Fragment key={place}>
                {skipped > 0 && <tr style={{ height: skipped * ROW_HEIGHT }} />}
                <tr data-row={place} aria-rowindex={place + 1 + HEADER_ROWS} style={{ height: ROW_HEIGHT }}>
                  {isSheet && <th className="tabular-nums">{place + 1}</th>}
                  <Skipped columns={first} />
                  {columns.slice(first, last).map((column, i) => {
                    // Here i counts from the first cell drawn, so first + i is the place among all
                    // columns.
                    const { key, type } = column
                    const text = formatCell(row[key], column, language)
                    return (
                      <td
                        key={key}
                        data-column={first + i}
                        title={text}
                        className={looks[first + i]?.isNumber ? 'text-right' : undefined}
                      >
                        <Cell value={row[key]} text={text} type={type} />
                      </td>
                    )
                  })}
                  <Skipped columns={columns.length - last} />
                  {isSheet && <td />}
                </tr>
              </Fragment>
            )
          })}
          {after > 0 && <tr style={{ height: after * ROW_HEIGHT }} />}
        </tbody>
      </table>
      {rows.length === 0 && <p className="p-6 text-center text-muted-foreground">{t('datatable.noRows')}</p>}
    </div>
  )
}

/** From the start to before the end, and the others, in their order. */
function listRows(start: number, end: number, others: number[]): number[] {
  // The set drops a marked row that is in view already, and the numeric sort is what the gaps
  // between rows rely on: 10 to 13 with 11 and 40 gives 10, 11, 12, 40.
  const inView = Array.from({ length: end - start }, (_, i) => start + i)
  return [...new Set([...inView, ...others])].sort((a, b) => a - b)
}

/** The most that browsers let one cell take. */
const WIDEST_SPAN = 1000

function Skipped({ columns }: { columns: number }) {
  // For 2500 columns the cells span 1000, 1000 and 500; for none there is no cell at all.
  const starts = Array.from({ length: Math.ceil(columns / WIDEST_SPAN) }, (_, i) => i * WIDEST_SPAN)
  return starts.map((start) => <td key={start} colSpan={Math.min(WIDEST_SPAN, columns - start)} />)
}

/** A, B … Z, AA, AB … */
function columnLetters(index: number): string {
  // There is no letter for zero, hence the -1: 27 gives B with A before it, 701 gives ZZ and 702
  // AAA.
  const last = String.fromCharCode(65 + (index % 26))
  return index < 26 ? last : columnLetters(Math.floor(index / 26) - 1) + last
}

/**
 * Both patterns have to match the whole text, in either case, so "not paid" gets the neutral look.
 */
const GOOD = /^(active|passing|passed|success|succeeded|ok|done|complete|completed|healthy|paid|yes|on)$/i
const BAD = /^(revoked|failed|failing|error|inactive|cancelled|canceled|expired|overdue|blocked|no|off)$/i

/** A row has one line. Each is a blank, so that a marked text stands at the same place as in the value. */
const BREAKS = /[\t\n\v\f\r\u2028\u2029]/g

/** Wider than any cell. */
const VISIBLE_LENGTH = 1000

function Cell({ value, text, type }: { value: unknown; text: string; type: ColumnType }) {
  // Cut first, so that a huge text isn't searched to its end, and at the same length from which
  // the hidden rest goes on.
  const line = withoutOverrides(text.slice(0, VISIBLE_LENGTH)).replace(BREAKS, ' ')
  if (value === null && type === 'value') return <span className="text-faint-foreground">NULL</span>
  // A value that can't be read as true or false is undefined here and goes on to be shown as text.
  const truth = type === 'boolean' ? readTruth(value) : undefined
  if (truth !== undefined) {
    return truth ? (
      <Check aria-label={text} className="size-4 text-success-text" />
    ) : (
      <Minus aria-label={text} className="size-4 text-faint-foreground" />
    )
  }
  if (text.length > VISIBLE_LENGTH) {
    // The rest is there to copy; laying it out, too, would hold the page up for seconds.
    return (
      <>
        {line}
        <span className="inline-block h-4 w-px overflow-hidden align-top [content-visibility:auto]">
          {text.slice(VISIBLE_LENGTH)}
        </span>
      </>
    )
  }
  // An empty badge would show as a small colored box without words.
  if (type !== 'badge' || text === '') return line
  const look = GOOD.test(text)
    ? 'bg-success/12 text-success-text'
    : BAD.test(text)
      ? 'bg-destructive/12 text-destructive-text'
      : 'bg-foreground/7'
  return <span className={cn('rounded-md px-1.5 py-0.5 text-xs font-medium', look)}>{line}</span>
}
