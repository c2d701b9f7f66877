/** How often the agent is asked again for the tables that are left. */
const MOST_ROUNDS = 5

/** `idle` also stands for a session that was running already when the page came. */
export interface BuildLoop {
  phase: 'idle' | 'phase1' | 'phase2' | 'loop'
  iteration: number
}

export const IDLE: BuildLoop = { phase: 'idle', iteration: 0 }

/** What follows a finished round. The first build ends after one, and leaves the rest to the user. */
export function planNextRound(
  { phase, iteration }: BuildLoop,
  remaining: number,
): BuildLoop | 'done' | 'limit' {
  if (phase === 'phase1' || remaining <= 0) return 'done'
  return iteration >= MOST_ROUNDS ? 'limit' : { phase: 'loop', iteration: iteration + 1 }
}
