import { countCells, escapeTextBars } from '@lumet/core/table-bars'
import type { Nodes, Root, Table, TableCell, TableRow } from 'mdast'
import type { Plugin } from 'unified'
import { remarkMultiplications } from './remark-multiplications'

type Parse = (text: string) => Root

/** Rows keep all of their cells, also those in whose text a bar stands. */
export const remarkTableCells: Plugin<[], Root> = function () {
  const parse = (text: string) => this.parse(text) as Root
  return (tree, file) => keepCells(tree, String(file), parse)
}

function keepCells(parent: Nodes, source: string, parse: Parse): void {
  if (parent.type === 'table') widen(parent, source, parse)
  else if ('children' in parent) for (const child of parent.children) keepCells(child, source, parse)
}

function widen(table: Table, source: string, parse: Parse): void {
  const align = (table.align ??= [])
  const columns = align.length
  for (const row of table.children) {
    if (row.children.length > columns) row.children = readCells(row, columns, source, parse)
    while (align.length < row.children.length) align.push(null)
  }
}

function readCells(
  { position, children }: TableRow,
  columns: number,
  source: string,
  parse: Parse,
): TableCell[] {
  const row = escapeTextBars(source.slice(position?.start.offset, position?.end.offset), columns)
  // As the head of a table of its own, it is read with all of its cells.
  const written = `${row}\n|${'-|'.repeat(countCells(row))}`
  const tree = parse(written)
  remarkMultiplications()(tree, written)
  forgetPlaces(tree)
  const [table] = tree.children
  return table?.type === 'table' ? table.children[0]!.children : children
}

/** They are those of another text. */
function forgetPlaces(node: Nodes): void {
  delete node.position
  if ('children' in node) node.children.forEach(forgetPlaces)
}
