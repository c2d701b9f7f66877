import { read, utils, type CellObject, type WorkSheet } from '@e965/xlsx'
import { toMarkdownTable } from './markdown-table'

/** A table for each sheet that holds anything. */
export function workbookToMarkdown(bytes: Buffer): string {
  const { SheetNames: names, Sheets: sheets } = read(bytes, {
    dense: true,
    cellFormula: false,
    cellHTML: false,
  })
  return names
    .map((name) => ({ name, table: toMarkdownTable(textsOf(sheets[name])) }))
    .filter(({ table }) => table !== '')
    .map(({ name, table }) => `## ${name}\n\n${table}`)
    .join('\n\n')
}

/** Goes by the cells that are there: a sheet's stated range may reach to its very last row and column. */
function textsOf(sheet: WorkSheet | undefined): string[][] {
  const rows = (sheet?.['!data'] ?? []) as (CellObject | undefined)[][]
  return rows.flatMap((cells) =>
    cells ? [Array.from(cells, (cell) => (cell ? utils.format_cell(cell) : ''))] : [],
  )
}
