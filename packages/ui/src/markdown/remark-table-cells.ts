import type { Nodes, Root, Table, TableCell, TableRow } from 'mdast'
import type { Plugin } from 'unified'
import { remarkMultiplications } from './remark-multiplications'

type Parse = (text: string) => Root

const CODE = /(?<!`)(`+)(?!`)[^]*?[^`]\1(?!`)/g
/** What stands around a bar that may belong to a text: the double one of SQL, then also one without blanks beside it. */
const BARS_IN_TEXT = [/\|\|/, /\|\||^\S\|\S$/]

/**
 * Rows keep all of their cells. One in whose text a bar stands has more than the head, as with `a || b` in SQL, and would
 * lose its last ones: mostly the figures.
 */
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
  const width = align.length
  for (const row of table.children) {
    while (row.children.length > width && row.children.at(-1)!.children.length === 0) row.children.pop()
    if (row.children.length > width) {
      row.children = groupCells(row, width, source).map((group) =>
        group.length === 1 ? group[0]! : readCell(source, group, parse),
      )
    }
    while (align.length < row.children.length) align.push(null)
  }
}

/** Puts together again what a bar in code or in a text has cut. */
function groupCells({ children: cells, position }: TableRow, width: number, source: string): TableCell[][] {
  const start = position?.start.offset ?? 0
  const codes = [...source.slice(start, position?.end.offset).matchAll(CODE)].map(({ 0: code, index }) => ({
    from: start + index,
    to: start + index + code.length,
  }))
  const barOf = (cell: TableCell) => cell.position?.start.offset ?? 0
  const apart = cells.filter((cell) => !codes.some(({ from, to }) => from < barOf(cell) && barOf(cell) < to))
  const inText = BARS_IN_TEXT.map((bar) =>
    apart.slice(1).filter((cell) => bar.test(source.slice(barOf(cell) - 1, barOf(cell) + 2))),
  ).find((joined) => apart.length - joined.length === width)
  const groups: TableCell[][] = []
  for (const cell of cells) {
    if (apart.includes(cell) && !inText?.includes(cell)) groups.push([cell])
    else groups.at(-1)!.push(cell)
  }
  return groups
}

/** Read as the only cell of a table, in which its bars are escaped. */
function readCell(source: string, group: TableCell[], parse: Parse): TableCell {
  const text = source
    .slice(group[0]!.position?.start.offset, group.at(-1)!.position?.end.offset)
    .replace(/^\||\|$/g, '')
    .replace(/\\?\|/g, '\\|')
  const written = `|${text}|\n|-|`
  const tree = parse(written)
  remarkMultiplications()(tree, written)
  forgetPlaces(tree)
  const [table] = tree.children
  const cell = table?.type === 'table' ? table.children[0]?.children[0] : undefined
  return (
    cell ?? { type: 'tableCell', children: [{ type: 'text', value: text.replaceAll('\\|', '|').trim() }] }
  )
}

/** They are those of another text. */
function forgetPlaces(node: Nodes): void {
  delete node.position
  if ('children' in node) node.children.forEach(forgetPlaces)
}
