/** A row of a table in a Word document before 2007. */
export interface OldRow {
  /** The places in the file where its cells end. */
  cellEnds: number[]
  /** Where its cells begin and the last one ends, in twentieths of a point. */
  edges: number[]
}

/** People move edges by hand, and hardly see this. */
const TOLERANCE = 40

/** Of a table's merged cells: where they end, and how many more columns they take. */
export function findMergedColumns(rows: OldRow[]): { cellEnd: number; more: number }[] {
  const all = rows.flatMap(({ edges }) => edges).sort((a, b) => a - b)
  const grid = all.filter((edge, i) => !(edge - all[i - 1]! <= TOLERANCE))
  return rows.flatMap(({ cellEnds, edges }) => {
    const columns = edges.map((edge) => grid.findLastIndex((start) => start <= edge))
    const isInOrder = columns.every((column, i) => column > (columns[i - 1] ?? -1))
    if (cellEnds.length !== edges.length - 1 || !isInOrder) return []
    return cellEnds.flatMap((cellEnd, i) => {
      const more = columns[i + 1]! - columns[i]! - 1
      return more > 0 ? [{ cellEnd, more }] : []
    })
  })
}
