/*
 * Turns a pointer position into the inline style of a glow along a sash. The vertical variant
 * keeps the center off both ends and places its stops in pixels around it; the horizontal one lets
 * a circle follow the pointer freely.
 */
import type { CSSProperties } from 'react'

const RESIZE_GRADIENT_EDGE_BUFFER_PX = 64

const transition = 'opacity 150ms ease-out'

const glow = (percent: number) => `color-mix(in oklch, var(--foreground) ${percent}%, transparent)`

/** The glow of a sash between two panels, at the pointer's height. Nothing without a pointer. */
export function getResizeGradientStyle(
  pointerY: number | null | undefined,
  height: number | null | undefined,
): CSSProperties {
  if (pointerY == null || !height || height < 0) return { transition, opacity: 0, background: 'none' }
  // Never more than half the height, or the lower bound in `inside` would pass the upper one.
  const buffer = Math.min(RESIZE_GRADIENT_EDGE_BUFFER_PX, Math.floor(height / 2))
  const inside = (y: number, margin: number) => Math.min(Math.max(y, margin), height - margin)
  // At 399 of 400 the center stays at 336, 64 px before the end.
  const center = inside(pointerY, buffer)
  const near = Math.max(20, Math.round(0.22 * buffer))
  const far = Math.max(56, Math.round(0.75 * buffer))
  // A margin of 0 holds outer stops within the panel, so their positions never run backwards.
  const stops = [
    'transparent 0px',
    ...(
      [
        [10, -far],
        [18, -near],
        [36, 0],
        [18, near],
        [10, far],
      ] as const
    ).map(([percent, distance]) => `${glow(percent)} ${inside(center + distance, 0)}px`),
    `transparent ${height}px`,
  ]
  return { transition, opacity: 1, background: `linear-gradient(to bottom, ${stops.join(', ')})` }
}

/** The same for a sash between two panels one above the other. */
export function getHorizontalResizeGradientStyle(pointerX: number | null | undefined): CSSProperties {
  const stops = `${glow(25)} 0%, ${glow(12)} 30%, transparent 70%`
  return {
    transition,
    opacity: pointerX == null ? 0 : 1,
    background: `radial-gradient(circle 66vw at ${pointerX ?? 0}px 50%, ${stops})`,
  }
}
