let last = 0

/** Wall clock in milliseconds, but never the same twice: clients order messages and events by it. */
export function monotonic(): number {
  last = Math.max(Date.now(), last + 1)
  return last
}

/** After all that a chat holds so far, also when the clock was set back since, or was another machine's. */
export const timeAfter = (lastMessageAt = 0): number => Math.max(monotonic(), lastMessageAt + 1)
