interface Change {
  lines: string[]
  /** The base's lines from `start` to `end` are replaced. */
  start: number
  end: number
}

function findChange(base: string[], text: string): Change {
  const lines = text.split('\n')
  const most = Math.min(base.length, lines.length)
  let start = 0
  while (start < most && base[start] === lines[start]) start += 1
  let after = 0
  while (after < most - start && base.at(-1 - after) === lines.at(-1 - after)) after += 1
  return { lines, start, end: base.length - after }
}

/** The base with what two people have changed in it. Undefined where their changes touch: only they know what counts. */
export function joinChanges(base: string, one: string, other: string): string | undefined {
  const lines = base.split('\n')
  const [first, second] = [findChange(lines, one), findChange(lines, other)].sort(
    (a, b) => a.start - b.start,
  ) as [Change, Change]
  if (first.end >= second.start) return undefined
  const kept = first.lines.length - (lines.length - first.end)
  return [...first.lines.slice(0, kept), ...second.lines.slice(first.end)].join('\n')
}
