/*
 * Rewrites a document tree so that the cells in its tables span one row and one column each. It
 * works from the inside out: a part's children are done first, then a table's rows, where new
 * cells take the places that merged ones covered.
 */
import { followMergedCells } from '@lumet/core/merged-cells'

/** What a text document is read into. */
export interface Part {
  type: string
  children?: Part[]
  value?: string
  colSpan?: number
  rowSpan?: number
}

const wrap = (type: string, ...children: Part[]): Part => ({ type, children })

function fillCell(text: string): Part {
  const content = text ? [wrap('paragraph', wrap('run', { type: 'text', value: text }))] : []
  return { ...wrap('tableCell', ...content), colSpan: 1, rowSpan: 1 }
}

/** Puts cells where merged ones reach: Markdown knows none of these. */
export function fillMergedCells(part: Part): Part {
  const children = part.children?.map(fillMergedCells)
  return { ...part, children: part.type === 'table' ? fillRows(children ?? []) : children }
}

function fillRows(rows: Part[]): Part[] {
  // One tracker serves a whole table, since a rowSpan reaches into later rows; they must pass
  // through it in order, each between beginRow and endRow.
  const places = followMergedCells()
  return rows.map((row) => {
    places.beginRow()
    const cells = (row.children ?? []).flatMap((cell) => {
      const taken = places.beginCell(cell.colSpan ?? 1, cell.rowSpan ?? 1)
      return [...taken.map(fillCell), { ...cell, colSpan: 1, rowSpan: 1 }]
    })
    return { ...row, children: [...cells, ...places.endRow().map(fillCell)] }
  })
}
