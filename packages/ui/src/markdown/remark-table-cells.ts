import type { Root, RootContent, Table, TableCell } from 'mdast'

/**
 * Rows keep all of their cells. One in whose text a bar stands has more than the head, as with `a || b` in SQL, and would
 * lose its last ones: mostly the figures.
 */
export function remarkTableCells() {
  return (tree: Root, file: unknown) => keepCells(tree, String(file))
}

function keepCells(parent: Root | RootContent, source: string): void {
  if (parent.type === 'table') widen(parent, source)
  else if ('children' in parent) for (const child of parent.children) keepCells(child, source)
}

function widen(table: Table, source: string): void {
  const align = (table.align ??= [])
  for (const row of table.children) {
    if (row.children.length > align.length) row.children = joinCells(row.children, align.length, source)
    while (align.length < row.children.length) align.push(null)
  }
}

/** Puts together again what a bar in code has cut, or one without the blanks that stand around the others. */
function joinCells(cells: TableCell[], width: number, source: string): TableCell[] {
  const barOf = (cell: TableCell) => cell.position?.start.offset ?? 0
  const isInCode = (cell: TableCell) =>
    source.slice(barOf(cells[0]!), barOf(cell)).split('`').length % 2 === 0
  const isTight = (cell: TableCell) =>
    cell !== cells[0] && /^\S\|\S$/.test(source.slice(barOf(cell) - 1, barOf(cell) + 2))
  const apart = cells.filter((cell) => !isInCode(cell))
  const isOnlyText = apart.filter((cell) => !isTight(cell)).length === width
  const groups: TableCell[][] = []
  for (const cell of cells) {
    if (isInCode(cell) || (isOnlyText && isTight(cell))) groups.at(-1)!.push(cell)
    else groups.push([cell])
  }
  return groups.map((group) => (group.length === 1 ? group[0]! : readCell(source, group)))
}

function readCell(source: string, group: TableCell[]): TableCell {
  const text = source
    .slice(group[0]!.position?.start.offset, group.at(-1)!.position?.end.offset)
    .replace(/^\||\|$/g, '')
    .replaceAll('\\|', '|')
    .trim()
  const children = text
    .split('`')
    .map((value, i) => ({ type: i % 2 ? 'inlineCode' : 'text', value }) as const)
  return { type: 'tableCell', children }
}
