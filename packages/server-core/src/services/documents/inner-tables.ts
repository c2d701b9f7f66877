import type { Part } from './merged-cells'

const addText = (value: string): Part => ({ type: 'run', children: [{ type: 'text', value }] })

const countCells = (table: Part) =>
  (table.children ?? []).reduce((sum, { children = [] }) => sum + children.length, 0)

/** A table that has one row or column, or holds a larger one, only arranges things on the page. */
function hasColumns(table: Part, inner: Part): boolean {
  const rows = table.children ?? []
  return rows.length > 1 && countCells(table) > rows.length && countCells(table) >= countCells(inner)
}

/** What the paragraphs of a cell say, in one line. */
function readLine({ type, children = [] }: Part): Part[] {
  if (type === 'paragraph') return [...children, addText(' ')]
  return children.flatMap(readLine)
}

const writeRow = (row: Part): Part => ({
  type: 'paragraph',
  children: (row.children ?? []).flatMap((cell, i) => [...(i > 0 ? [addText('| ')] : []), ...readLine(cell)]),
})

/**
 * Writes the tables in a table's cells as lines: Markdown knows none there, and without its rows and columns the outer
 * table's figures would count for others.
 */
export function writeInnerTables(part: Part, outer?: Part): Part {
  const table = part.type === 'table' ? part : outer
  const children = part.children?.flatMap((child) => {
    const written = writeInnerTables(child, table)
    return child.type === 'table' && table && hasColumns(table, child)
      ? (written.children ?? []).map(writeRow)
      : [written]
  })
  return { ...part, children }
}
