/** What a text document is read into. */
interface Part {
  type: string
  children?: Part[]
  colSpan?: number
  rowSpan?: number
}

const EMPTY_CELL: Part = { type: 'tableCell', children: [], colSpan: 1, rowSpan: 1 }

/**
 * Puts empty cells below those that reach over several rows. Markdown knows none of these, and the figures of the other
 * rows would get under wrong heads.
 */
export function fillMergedCells(part: Part): Part {
  const children = part.children?.map(fillMergedCells)
  return { ...part, children: part.type === 'table' ? fillRows(children ?? []) : children }
}

function fillRows(rows: Part[]): Part[] {
  /** How many rows the cells above still reach down, by their columns. */
  const covered: number[] = []
  return rows.map((row) => {
    const cells: Part[] = []
    let column = 0
    const fill = () => {
      for (; covered[column]; column++) {
        covered[column]!--
        cells.push(EMPTY_CELL)
      }
    }
    for (const cell of row.children ?? []) {
      fill()
      const { colSpan = 1, rowSpan = 1 } = cell
      cells.push({ ...cell, rowSpan: 1 })
      for (const end = column + colSpan; column < end; column++) covered[column] = rowSpan - 1
    }
    fill()
    return { ...row, children: cells }
  })
}
