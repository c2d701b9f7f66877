/*
 * Line icons on a 24 by 24 grid that share one svg frame. Each icon passes its shapes to the frame
 * as children and the caller's props after its own defaults, so a caller can change size, stroke
 * or class.
 */
import type { ComponentProps } from 'react'

type IconProps = ComponentProps<'svg'>

/** The frame of all icons drawn in lines; what the caller gives holds over it. */
export function LineIcon(props: IconProps) {
  // The spread stands last so that it wins over the defaults, and it also brings in the children,
  // without which the svg would be empty.
  return (
    <svg
      xmlns="http://www.w3.org/2000/svg"
      width={24}
      height={24}
      viewBox="0 0 24 24"
      fill="none"
      stroke="currentColor"
      strokeWidth={2}
      strokeLinecap="round"
      strokeLinejoin="round"
      aria-hidden
      {...props}
    />
  )
}

/**
 * The thinner stroke replaces the frame's 2, yet comes before the props, so a caller's own width
 * still holds.
 */
export function PanelLeftRounded(props: IconProps) {
  return (
    <LineIcon strokeWidth={1.5} {...props}>
      <rect x="3" y="3" width="18" height="18" rx="5" />
      <path d="M9 3v18" />
    </LineIcon>
  )
}

/**
 * The divider bends slightly to the left on its way down, unlike the straight one of the left
 * panel.
 */
export function PanelRightRounded(props: IconProps) {
  return (
    <LineIcon strokeWidth={1.5} {...props}>
      <rect x="3" y="3" width="18" height="18" rx="5" />
      <path d="M15 3c-.5 6-.5 12 0 18" />
    </LineIcon>
  )
}

/**
 * The outline stops at the top middle and at the right middle, which leaves the corner open for
 * the pen.
 */
export function SquarePenRounded(props: IconProps) {
  return (
    <LineIcon {...props}>
      <path d="M12 3H7a4 4 0 0 0-4 4v10a4 4 0 0 0 4 4h10a4 4 0 0 0 4-4v-5" />
      <path d="M18.4 2.6a2.1 2.1 0 0 1 3 3l-9 9a2 2 0 0 1-.9.5l-2.8.9a.5.5 0 0 1-.7-.7l.9-2.8a2 2 0 0 1 .5-.9z" />
    </LineIcon>
  )
}

/** A server that offers its tools to others. */
export function McpIcon(props: IconProps) {
  return (
    <LineIcon {...props}>
      <circle cx="12" cy="12" r="3" />
      <circle cx="12" cy="4" r="1.5" />
      <circle cx="5" cy="18" r="1.5" />
      <circle cx="19" cy="18" r="1.5" />
      <path d="M12 5.5V9M9.6 13.9l-3.4 3.1M14.4 13.9l3.4 3.1" />
    </LineIcon>
  )
}
