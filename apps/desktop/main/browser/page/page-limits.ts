import { failAfter } from '@lumet/core/time-limit'
import type { Pane } from '../../../shell/shell-types'

export const LIMIT_MS = 30_000
const PROBE_MS = 1000

export const CRASHED = 'The page has crashed. Navigate to its address to open it anew.'

/** A crashed page never answers what it was asked before. */
export function failOnCrash<Result>(pane: Pane, work: Promise<Result>): Promise<Result> {
  let stopListening = () => {}
  const crash = new Promise<never>((_, reject) => {
    stopListening = pane.onProtocolEvent((method, _params, frameId) => {
      if (method === 'Inspector.targetCrashed' && !frameId) reject(new Error(CRASHED))
    })
  })
  return Promise.race([work, crash]).finally(stopListening)
}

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
