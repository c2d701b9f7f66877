/**
 * Counts how long the heart of another thread has stood still. It counts its own looks, not the clock: a machine that
 * slept for hours has no stalled thread.
 */
export function createStallCounter(lookEveryMs: number, reportEveryMs: number) {
  let lastBeat: number | undefined
  let stalledMs = 0
  return {
    /** Gives the length of the stall whenever it is time to report it. */
    look(beat: number): number | undefined {
      stalledMs = beat === lastBeat ? stalledMs + lookEveryMs : 0
      lastBeat = beat
      return stalledMs > 0 && stalledMs % reportEveryMs === 0 ? stalledMs : undefined
    },
  }
}
