/** How long a server is kept that nobody asks. */
export const SHORT_PAUSE_MS = 10 * 60_000
const LONG_PAUSE_MS = 60 * 60_000
const FEW = 20

/**
 * The same for one that may remember something for a chat, such as an open page: that ends with it. But every chat that was
 * used has its own, which take memory.
 */
export const getPause = (open: number): number => (open <= FEW ? LONG_PAUSE_MS : SHORT_PAUSE_MS)
