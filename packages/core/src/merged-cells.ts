/** More only stands in tables that are made to take long. */
const [MOST_COLUMNS, MOST_ADDED] = [1000, 100_000]

/**
 * Stands where a cell goes on that began above. Left empty, a lesson of two hours in a timetable would seem to end after the
 * first. Those that reach to the right are mostly titles and forms.
 */
export const FROM_ABOVE = '[merged with above]'

/** Tells which places of a table's rows are taken by merged cells, so that each figure gets under its own head. */
export function followMergedCells() {
  let row = 0
  let column = 0
  let added = 0
  /** Of each column, where its newest cell begins, and the last row that it reaches. */
  let taken: { row: number; column: number; last: number }[] = []

  /** Passes by the places from here on that cells above and before reach over, and gives what to write there. */
  function skipTaken(): string[] {
    const skipped: string[] = []
    for (let cell = taken[column]; cell && cell.last >= row && added < MOST_ADDED; cell = taken[column]) {
      skipped.push(cell.row < row && cell.column === column ? FROM_ABOVE : '')
      column++
      added++
    }
    return skipped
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
    /** Gives the texts of the taken places before the cell. */
    beginCell(columns: number, rows: number): string[] {
      const skipped = skipTaken()
      const end = column + columns
      const cell = { row, column, last: row + rows - 1 }
      if (end < MOST_COLUMNS) taken.splice(column, columns, ...Array<typeof cell>(columns).fill(cell))
      column++
      return skipped
    },
    endRow: skipTaken,
  }
}
