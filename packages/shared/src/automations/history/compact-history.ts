import { isRecord } from '@lumet/core/is-record'

/** The newest runs of each automation that are kept, and shown. */
export const AUTOMATION_HISTORY_MAX_RUNS_PER_MATCHER = 20
/** The newest runs of the whole workspace. */
export const AUTOMATION_HISTORY_MAX_ENTRIES = 1000

/** The lines of a history to keep, or nothing when all of them can stay as they are. */
export function compactHistory(lines: readonly string[]): string[] | undefined {
  const records = lines.flatMap(splitRecords)
  const runsLeft = new Map<string, number>()
  const kept = records
    .toReversed()
    .filter((record) => {
      const id = readId(record)
      const left = runsLeft.get(id) ?? AUTOMATION_HISTORY_MAX_RUNS_PER_MATCHER
      runsLeft.set(id, left - 1)
      return left > 0
    })
    .slice(0, AUTOMATION_HISTORY_MAX_ENTRIES)
    .toReversed()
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
