import { isRecord } from '@lumet/core/is-record'

/** The newest runs of each automation that are kept, and shown. */
export const AUTOMATION_HISTORY_MAX_RUNS_PER_MATCHER = 20
/** In the whole workspace: the last run of each automation, and then the newest ones. */
export const AUTOMATION_HISTORY_MAX_ENTRIES = 1000

/** The lines of a history to keep, or nothing when all of them can stay as they are. */
export function compactHistory(lines: readonly string[]): string[] | undefined {
  const records = lines.flatMap(splitRecords)
  const counts = new Map<string, number>()
  const runs = records.toReversed().map((record, age) => {
    const id = readId(record)
    const later = counts.get(id) ?? 0
    counts.set(id, later + 1)
    return { record, age, later }
  })
  const kept = runs
    .filter(({ later }) => later < AUTOMATION_HISTORY_MAX_RUNS_PER_MATCHER)
    // The frequent ones must not drive out the last run of one that works once a month.
    .sort((a, b) => Math.min(a.later, 1) - Math.min(b.later, 1))
    .slice(0, AUTOMATION_HISTORY_MAX_ENTRIES)
    .sort((a, b) => b.age - a.age)
    .map(({ record }) => record)
  const isUnchanged = kept.length === lines.length && kept.every((record, index) => record === lines[index])
  return isUnchanged ? undefined : kept
}

export function parseRecord(text: string): Record<string, unknown> | undefined {
  try {
    const value: unknown = JSON.parse(text)
    return isRecord(value) ? value : undefined
  } catch {
    return undefined
  }
}

function readId(record: string): string {
  const id = parseRecord(record)?.id
  return typeof id === 'string' ? id : ''
}

/** A line holds one record. Of a damaged one, the whole records at its start can be saved. */
function splitRecords(line: string): string[] {
  if (parseRecord(line)) return [line]
  const records: string[] = []
  let rest = line.trimStart()
  while (rest.startsWith('{')) {
    const record = rest.slice(0, findRecordEnd(rest))
    if (!parseRecord(record)) break
    records.push(record)
    rest = rest.slice(record.length).trimStart()
  }
  return records
}

/** Right behind the brace that closes the first one; braces inside strings don't count. */
function findRecordEnd(text: string): number {
  let depth = 0
  for (const { 0: token, index } of text.matchAll(/"(?:[^"\\]|\\.)*"|[{}]/g)) {
    if (token === '{') depth += 1
    if (token === '}') depth -= 1
    if (depth === 0) return index + token.length
  }
  return text.length
}
