import { followMergedCells } from '@lumet/core/merged-cells'

/** What a text document is read into. */
interface Part {
  type: string
  children?: Part[]
  colSpan?: number
  rowSpan?: number
}

const EMPTY_CELL: Part = { type: 'tableCell', children: [], colSpan: 1, rowSpan: 1 }
const emptyCells = (count: number) => Array<Part>(count).fill(EMPTY_CELL)

/** Puts empty cells where merged ones reach: Markdown knows none of these. */
export function fillMergedCells(part: Part): Part {
  const children = part.children?.map(fillMergedCells)
  return { ...part, children: part.type === 'table' ? fillRows(children ?? []) : children }
}

function fillRows(rows: Part[]): Part[] {
  const places = followMergedCells()
  return rows.map((row) => {
    places.beginRow()
    const cells = (row.children ?? []).flatMap((cell) => {
      const taken = places.beginCell(cell.colSpan ?? 1, cell.rowSpan ?? 1)
      return [...emptyCells(taken), { ...cell, colSpan: 1, rowSpan: 1 }]
    })
    return { ...row, children: [...cells, ...emptyCells(places.endRow())] }
  })
}
