/** Where in the text that was sent the server found its error; its places count characters, not code units. */
export function findErrorPlace(error: string, sql: string): number | undefined {
  const [, line, position] = /\(line (\d+), position (\d+)\)/.exec(error) ?? []
  if (!line || !position) return undefined
  const lines = sql.split('\n')
  const before = lines.slice(0, Number(line) - 1).reduce((sum, text) => sum + text.length + 1, 0)
  const column = Array.from(lines[Number(line) - 1] ?? '').slice(0, Number(position) - 1)
  return before + column.join('').length
}
