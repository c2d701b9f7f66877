import type { TableData } from './table-types'

export interface Place {
  /** Among all rows. */
  row: number
  column?: number
}

/** The row above all others. */
export const HEADER = -1

/** What each table of the page holds: only the cells in view are drawn. */
export const tableContents = new WeakMap<Element, TableData>()

/** None outside of a table's cells. */
export function findPlace(node: Node | null): Place | undefined {
  const element = node instanceof Element ? node : node?.parentElement
  if (element?.closest('thead')) return { row: HEADER }
  const row = element?.closest('tr')?.getAttribute('data-row')
  const column = element?.closest('td')?.getAttribute('data-column')
  return row ? { row: Number(row), column: column ? Number(column) : undefined } : undefined
}

/** Where a marked text begins and ends in a table. What reaches beyond it has its header or its last row. */
export function findMarkedCells(table: Element, marked: Range): [from: Place, to: Place] {
  const { startContainer, startOffset, endContainer, endOffset } = marked
  const findWithin = (node: Node) => (table.contains(node) ? findPlace(node) : undefined)
  const from = findWithin(startContainer.childNodes[startOffset] ?? startContainer)
  const to = findWithin(endContainer.childNodes[endOffset - 1] ?? endContainer)
  return [from ?? { row: HEADER }, to ?? { row: tableContents.get(table)!.rows.length - 1 }]
}

/** Of several marked rows, all cells count. */
export function readMarkedRows(table: Element, marked: Range): TableData & { hasHeader: boolean } {
  const { columns, rows } = tableContents.get(table)!
  const [from, to] = findMarkedCells(table, marked)
  return { columns, rows: rows.slice(Math.max(from.row, 0), to.row + 1), hasHeader: from.row === HEADER }
}
