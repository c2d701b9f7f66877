/*
 * Works out where a menu at the caret goes: first the caret's point in the window, measured or
 * estimated, then the box above it.
 */
import type { CSSProperties } from 'react'

export interface CaretPoint {
  x: number
  y: number
}

/** A text field, rich or plain. */
export interface CaretField {
  readonly value: string
  getBoundingClientRect: () => DOMRect
  /** Plain ones can't tell. */
  getCaretRect?: () => DOMRect | null
}

const LINE_HEIGHT = 20
const CHARACTER_WIDTH = 8
const MARGIN = 12
const MENU_ESTIMATED_HEIGHT = 320

export function findCaretPoint(field: CaretField | null, text: string, cursor: number): CaretPoint {
  const caret = field?.getCaretRect?.()
  // A caret at 0 is taken as not measured, and the estimate below is used.
  if (caret && caret.x > 0) return { x: caret.left, y: caret.top }
  const { left, top, width } = field?.getBoundingClientRect() ?? new DOMRect()
  const lines = text.slice(0, cursor).split('\n')
  // Ten characters count as 80 pixels, but the point stays 100 short of the field's right edge.
  const offset = Math.min(lines.at(-1)!.length * CHARACTER_WIDTH, Math.max(0, width - 100))
  return { x: left + offset, y: top + lines.length * LINE_HEIGHT }
}

/**
 * If the limits cross, the lower one wins.
 */
const clamp = (value: number, least: number, most: number) => Math.max(least, Math.min(value, most))

/** Above the caret, and always inside the window. */
export function placeInlineMenu({ x, y }: CaretPoint, minWidth = 260, maxWidth = 520): CSSProperties {
  // In a window 800 high, a caret at 600 gives a bottom of 208; one at 100 is held at 480, which
  // leaves 320 for the menu.
  const { innerWidth, innerHeight } = window
  const width = clamp(innerWidth - 2 * MARGIN, minWidth, maxWidth)
  return {
    width,
    left: clamp(Math.round(x) - 10, MARGIN, Math.max(MARGIN, innerWidth - width - MARGIN)),
    bottom: Math.max(8, Math.min(innerHeight - Math.round(y) + 8, innerHeight - MENU_ESTIMATED_HEIGHT)),
  }
}
