/** Whether the system asks for less motion. */
export const prefersReducedMotion = () =>
  !!globalThis.matchMedia?.('(prefers-reduced-motion: reduce)').matches
