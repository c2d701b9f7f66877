import type { Pane } from '../../../shell/shell-types'

export const LIMIT_MS = 30_000
const PROBE_MS = 1000

export async function within<Result>(
  ms: number,
  work: Promise<Result>,
  explain: () => string,
): Promise<Result> {
  let timer: NodeJS.Timeout | undefined
  const late = new Promise<never>((_resolve, reject) => {
    timer = setTimeout(() => reject(new Error(explain())), ms)
  })
  try {
    return await Promise.race([work, late])
  } finally {
    clearTimeout(timer)
  }
}

/** Ends a script that never ends by itself: the page would not even leave for another one. */
export async function freeFromScript(pane: Pane): Promise<void> {
  const answer = pane.protocol('Runtime.evaluate', { expression: '0' })
  answer.catch(() => {
    // A crashed page is replaced by the next one.
  })
  try {
    await within(PROBE_MS, answer, () => 'hangs')
  } catch {
    pane.protocol('Runtime.terminateExecution').catch(() => {})
  }
}
