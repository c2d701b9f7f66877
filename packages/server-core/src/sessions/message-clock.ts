let last = 0

/** Wall clock in milliseconds, but never the same twice: clients order messages and events by it. */
export function monotonic(): number {
  last = Math.max(Date.now(), last + 1)
  return last
}
