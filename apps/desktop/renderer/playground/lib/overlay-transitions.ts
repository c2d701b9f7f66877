import type { Transition } from 'motion/react'

/** Fast at first, then settling. */
export const overlayEaseIn = [0.16, 1, 0.3, 1] as const
/** Slow at first, then leaving quickly. */
export const overlayEaseOut = [0.7, 0, 0.84, 0] as const

/** How an overlay over the whole window comes and goes. */
export const overlayTransitionIn = { type: 'tween', duration: 0.4, ease: overlayEaseIn } satisfies Transition
export const overlayTransitionOut = {
  type: 'tween',
  duration: 0.3,
  ease: overlayEaseOut,
} satisfies Transition

/** What lies behind it steps back. */
export const scaleBackValues = { scale: 0.92, y: 20, borderRadius: 16 }
