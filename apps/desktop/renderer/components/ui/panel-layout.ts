import { isMac } from '@/lib/platform'

// In pixels.
/** Between any two panels. */
export const PANEL_GAP = 6
/** Between the window's edges and the outermost panels. */
export const PANEL_EDGE_INSET = 6
/** Of corners at the window's edge, which follow the window's own. */
export const RADIUS_EDGE = isMac ? 14 : 8
export const RADIUS_INNER = 10
export const PANEL_MIN_WIDTH = 440
/** Room for the panels' shadows. */
export const PANEL_STACK_VERTICAL_OVERFLOW = 8

export const PANEL_SASH_HIT_WIDTH = 8
export const PANEL_SASH_LINE_WIDTH = 2
export const PANEL_SASH_HALF_HIT_WIDTH = PANEL_SASH_HIT_WIDTH / 2
/** A sash stands in the row without widening it. */
export const PANEL_SASH_FLEX_MARGIN = -PANEL_GAP / 2

/** Of all that opens and closes in the row: as a stiff spring would, but drawn by the browser alone. */
export const PANEL_TRANSITION = '220ms cubic-bezier(0.2, 0.9, 0.3, 1)'
