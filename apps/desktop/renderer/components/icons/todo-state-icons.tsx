/*
 * Draws the state and filter icons as inline SVG, each a few shapes inside LineIcon. Props go
 * straight through to LineIcon, so a caller sizes and styles these like the other line icons.
 * Outlines rely on the stroke LineIcon gives; filled shapes switch to currentColor with no stroke,
 * and their marks are painted after them, since SVG paints in document order.
 */
import type { ComponentProps } from 'react'
import { LineIcon } from './line-icons'

type IconProps = ComponentProps<'svg'>

/** Marks on a filled shape look cut out of it. */
const CUT_OUT = 'var(--background, white)'

export function CircleDashed(props: IconProps) {
  return (
    <LineIcon {...props}>
      <circle cx="12" cy="12" r="9" strokeDasharray="4 3" />
    </LineIcon>
  )
}

/**
 * The calendar's outline stops at x=10 and y=10 because the clock disc, centred at 17,17 with
 * radius 6, begins at 11. Moving or enlarging the disc means shortening the outline too.
 */
export function CalendarClock(props: IconProps) {
  return (
    <LineIcon {...props}>
      <path d="M10 21H6a2 2 0 0 1-2-2V6a2 2 0 0 1 2-2h12a2 2 0 0 1 2 2v4M4 9h16M8 2v4M16 2v4" />
      <circle cx="17" cy="17" r="6" fill="currentColor" stroke="none" />
      <path d="M17 14v3l2 1.5" stroke={CUT_OUT} strokeWidth={1.75} />
    </LineIcon>
  )
}

export function CircleEye(props: IconProps) {
  return (
    <LineIcon {...props}>
      <circle cx="12" cy="12" r="9" />
      <circle cx="12" cy="12" r="3" fill="currentColor" stroke="none" />
    </LineIcon>
  )
}

/**
 * The arc runs from the top (12,3) to the bottom (12,21) anticlockwise, so the left half is
 * filled.
 */
export function CircleProgress(props: IconProps) {
  return (
    <LineIcon {...props}>
      <circle cx="12" cy="12" r="9" />
      <path d="M12 3a9 9 0 0 0 0 18z" fill="currentColor" stroke="none" />
    </LineIcon>
  )
}

export function CircleCheckFilled(props: IconProps) {
  return (
    <LineIcon {...props}>
      <circle cx="12" cy="12" r="10" fill="currentColor" stroke="none" />
      <path d="m8 12.5 2.8 2.8L16 9.5" stroke={CUT_OUT} />
    </LineIcon>
  )
}

export function CircleXFilled(props: IconProps) {
  return (
    <LineIcon {...props}>
      <circle cx="12" cy="12" r="10" fill="currentColor" stroke="none" />
      <path d="m9 9 6 6m0-6-6 6" stroke={CUT_OUT} />
    </LineIcon>
  )
}

export function FilterLines(props: IconProps) {
  return (
    <LineIcon {...props}>
      <path d="M4 7h16M7 12h10m-7 5h4" />
    </LineIcon>
  )
}
