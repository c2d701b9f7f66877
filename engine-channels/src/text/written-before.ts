const MINUTE_MS = 60_000

/** When something was written, if that was not just now: the bot's computer may have slept since. */
export function writtenBefore(time: number): string | undefined {
  // As in "Sat Jan 02 2027 21:00", by the clock by which the agent is told the time.
  return Date.now() - time < MINUTE_MS ? undefined : new Date(time).toString().slice(0, 21)
}
