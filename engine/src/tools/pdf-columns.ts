import type { Run } from './pdf-runs'

/** Of a table, no cell is that high. */
const LEAST_ROWS = 10
/** In each row: figures are shorter. */
const LEAST_LETTERS = 20

function isRunningText(runs: Run[]): boolean {
  const rows = new Set(runs.map(({ floor }) => Math.round(floor))).size
  return rows >= LEAST_ROWS && runs.reduce((sum, { text }) => sum + text.length, 0) / rows >= LEAST_LETTERS
}

/** Where the text goes on at the top, right of all that was drawn just before. */
function findColumns(runs: Run[]): { edge: number; top: number; bottom: number } | undefined {
  for (let i = 1; i < runs.length; i++) {
    const [before, next] = [runs[i - 1]!, runs[i]!]
    if (next.floor - before.floor < LEAST_ROWS * next.size || next.start <= before.end) continue
    const crossing = runs.findLastIndex(({ end }, j) => j < i && end >= next.start)
    const left = runs.slice(crossing + 1, i)
    const edge = left.reduce((most, { end }) => Math.max(most, end), -Infinity)
    const after = runs.findIndex(({ start }, j) => j > i && start <= edge)
    const right = runs.slice(i, after < 0 ? undefined : after)
    if (!isRunningText(left) || !isRunningText(right)) continue
    const floors = [...left, ...right].map(({ floor }) => floor).toSorted((one, other) => one - other)
    return { edge, top: floors.at(-1)!, bottom: floors[0]! }
  }
  return undefined
}

/** Running text in columns is read one column after another. All else that stands side by side belongs together. */
export function splitColumns(runs: Run[]): Run[][] {
  const columns = findColumns(runs)
  if (!columns) return runs.length > 0 ? [runs] : []
  const { edge, top, bottom } = columns
  const isBetween = ({ floor }: Run) => floor <= top && floor >= bottom
  return [
    runs.filter(({ floor }) => floor > top),
    runs.filter((run) => isBetween(run) && run.start <= edge),
    runs.filter((run) => isBetween(run) && run.start > edge),
    runs.filter(({ floor }) => floor < bottom),
  ].flatMap(splitColumns)
}
