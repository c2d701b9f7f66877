import type { Transition } from 'motion/react'

/** Full-screen overlays come quickly and settle slowly, and leave the other way round. */
export const overlayEaseIn = [0.16, 1, 0.3, 1] as const
export const overlayEaseOut = [0.7, 0, 0.84, 0] as const

export const overlayTransitionIn: Transition = { type: 'tween', duration: 0.4, ease: overlayEaseIn }
export const overlayTransitionOut: Transition = { type: 'tween', duration: 0.3, ease: overlayEaseOut }

/** The window's content behind an open overlay. */
export const scaleBackValues = { scale: 0.92, y: 20, borderRadius: 16 }
