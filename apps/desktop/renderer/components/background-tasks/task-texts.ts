/**
 * Makes the short texts for a task's badge, a running time and a cut id; both functions are pure.
 */
const MINUTE = 60
const HOUR = 60 * MINUTE

/** The two largest units that aren't zero. */
export function formatElapsed(seconds: number): string {
  if (seconds < MINUTE) return `${seconds}s`
  const [large, small] =
    seconds < HOUR
      ? [`${Math.floor(seconds / MINUTE)}m`, `${seconds % MINUTE}s`]
      : [`${Math.floor(seconds / HOUR)}h`, `${Math.floor((seconds % HOUR) / MINUTE)}m`]
  // The small unit isn't padded, so a leading 0 means exactly zero: 3600 gives `1h`, while 3661
  // gives `1h 1m` and loses its last second.
  return /^0/.test(small) ? large : `${large} ${small}`
}

export function shortenId(id: string): string {
  return id.length > 8 ? `${id.slice(0, 8)}...` : id
}
