import { failAfter } from '@lumet/core/time-limit'
import type { Pane } from '../../../shell/shell-types'

export const LIMIT_MS = 30_000
const PROBE_MS = 1000

/** Ends a script that never ends by itself: the page would not even leave for another one. */
export async function freeFromScript(pane: Pane): Promise<void> {
  const answer = pane.protocol('Runtime.evaluate', { expression: '0' })
  answer.catch(() => {
    // A crashed page is replaced by the next one.
  })
  try {
    await failAfter(answer, PROBE_MS, () => new Error('hangs'))
  } catch {
    pane.protocol('Runtime.terminateExecution').catch(() => {})
  }
}
