/** More only stands in tables that are made to take long. */
const [MOST_COLUMNS, MOST_ADDED] = [1000, 100_000]

/** Tells which places of a table's rows are taken by merged cells, so that each figure gets under its own head. */
export function followMergedCells() {
  let row = 0
  let column = 0
  let added = 0
  /** Of each column, the last row that a cell reaches. */
  let taken: number[] = []

  /** Passes by the places from here on that cells above and before reach over, and says how many. */
  function skipTaken(): number {
    const start = column
    for (; taken[column]! >= row && added < MOST_ADDED; column++) added++
    return column - start
  }
  return {
    beginTable() {
      taken = []
      column = 0
    },
    beginRow() {
      row++
      column = 0
    },
    /** Gives the number of taken places before the cell. */
    beginCell(columns: number, rows: number): number {
      const skipped = skipTaken()
      const end = column + columns
      if (end < MOST_COLUMNS) taken.splice(column, columns, ...Array<number>(columns).fill(row + rows - 1))
      column++
      return skipped
    },
    endRow: skipTaken,
  }
}
