/** The quote that ends the string which begins at `start`; the text's length when none does. */
export function findStringEnd(text: string, start: number): number {
  for (let end = text.indexOf('"', start + 1); end >= 0; end = text.indexOf('"', end + 1)) {
    let slashes = 0
    while (text[end - 1 - slashes] === '\\') slashes++
    if (slashes % 2 === 0) return end
  }
  return text.length
}

/**
 * The names of the first record in the text's first list, in the order of the text: once parsed, names that are
 * numbers stand before all others.
 */
export function readColumnOrder(json: string): string[] {
  const names: string[] = []
  const marks = /["[\]{}]/g
  marks.lastIndex = json.search(/\[\s*\{/) + 1
  if (marks.lastIndex === 0) return names
  let depth = 0
  for (let mark = marks.exec(json); mark; mark = marks.exec(json)) {
    if (mark[0] === '"') {
      const end = findStringEnd(json, mark.index) + 1
      marks.lastIndex = end
      if (depth === 1 && /^\s*:/.test(json.slice(end, end + 20)))
        names.push(JSON.parse(json.slice(mark.index, end)) as string)
    } else if (mark[0] === '[' || mark[0] === '{') depth++
    else if (--depth === 0) break
  }
  return names
}
