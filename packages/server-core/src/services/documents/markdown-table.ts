/** The first row becomes the head; short rows are filled up. Rows without any text are left out. */
export function toMarkdownTable(rows: readonly (readonly string[])[]): string {
  const filled = rows
    .map((cells) => cells.map(toCellText))
    .filter((cells) => cells.some((cell) => cell !== ''))
  const widthOf = (cells: string[]) => cells.findLastIndex((cell) => cell !== '') + 1
  const width = filled.reduce((most, cells) => Math.max(most, widthOf(cells)), 0)
  const [head, ...body] = filled.map(
    (cells) => `| ${Array.from({ length: width }, (_, i) => cells[i] ?? '').join(' | ')} |`,
  )
  return head === undefined ? '' : [head, `|${' --- |'.repeat(width)}`, ...body].join('\n')
}

function toCellText(text: string): string {
  return text
    .trim()
    .replaceAll('|', '\\|')
    .replace(/\s*[\r\n\v]+\s*/g, '<br>')
}
