/**
 * Sums up a long file in at most four sections, naming the kinds of code whose line beginnings
 * occur in each.
 */
const CHUNKS = 4

const KINDS: [string, RegExp][] = [
  ['imports', /^(import|from|require|use)\b/],
  ['exports', /^export\b/],
  ['functions', /^(async\s+)?(function|const\s+\w+\s*=.*=>|def\s|fn\s)/],
  ['classes', /^(class|struct|interface|type)\s/],
  ['tests', /^((describe|it|test)\b|def test_)/],
  ['comments', /^(\/\/|\/\*|#|"""|''')/],
  ['config', /^['"]?\w+['"]?\s*[:=]/],
]

/**
 * Kinds are named in the order of KINDS, not of the file, and one matching line is enough.
 */
function summarizeSection(lines: string[]): string {
  const kinds = KINDS.filter(([, pattern]) => lines.some((line) => pattern.test(line.trim())))
  return kinds.map(([name]) => name).join(', ') || 'code/text'
}

/** Tells roughly what stands where in a long file, so that the right lines can be asked for. */
export function outlineLines(lines: string[]): string {
  // Rounding up keeps it to four sections: 10 lines give 1-3, 4-6, 7-9 and 10-10. For no lines the
  // size is 0, but the loop then never starts.
  const size = Math.ceil(lines.length / CHUNKS)
  const outline = [`File structure (${lines.length} lines total):`]
  for (let start = 0; start < lines.length; start += size) {
    const chunk = lines.slice(start, start + size)
    outline.push(`  Lines ${start + 1}-${start + chunk.length}: ${summarizeSection(chunk)}`)
  }
  return outline.join('\n')
}
