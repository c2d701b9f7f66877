/*
 * Draws a skill's picture as an inline SVG: a dark rounded ground, two soft glows and a figure
 * painted in a gradient of three colours. A table leads from an icon key to the colours and to a
 * function that draws the figure. The component defines the gradients under ids of its own and
 * hands that function a reference to the paint. A key that the table lacks gets the command line
 * picture.
 */
import { cn } from '@lumet/ui/lib/cn'
import { useId, type ReactNode } from 'react'

interface Picture {
  /**
   * Spread over the figure at offsets 0, 0.5 and 1; the first and the last also tint the glows.
   * The three must differ within a picture, because they serve as React keys.
   */
  colors: [string, string, string]
  /** Drawn in the colours, on a grid of 100 by 100. */
  draw: (paint: string) => ReactNode
}

const COMMAND_LINE: Picture = {
  colors: ['#8ee7ff', '#6c8dff', '#b06bff'],
  // The paint is measured on the whole grid, from 20,20 to 80,80, so the parts of a figure share
  // one run of colours instead of each starting anew.
  draw: (paint) => (
    <>
      <path d="M27 33 L45 50 L27 67" fill="none" stroke={paint} strokeWidth="9" />
      <rect x="50" y="62" width="25" height="8" rx="4" fill={paint} />
    </>
  ),
}

/**
 * The undefined in the value type makes the compiler insist on a fallback wherever a key is looked
 * up.
 */
const PICTURES: Record<string, Picture | undefined> = {
  'ravolt-cli': COMMAND_LINE,
  'ravolt-docs': {
    colors: ['#c9f7a5', '#4fd1a5', '#38a3ff'],
    // Three lines of text, 35, 25 and 18 units long, beside the outline of a cube.
    draw: (paint) => (
      <>
        <path
          d="M27 34 H62 M27 48 H52 M27 62 H45"
          fill="none"
          stroke={paint}
          strokeWidth="7"
          strokeLinecap="round"
        />
        <path
          d="M66 50 L79 57 V72 L66 79 L53 72 V57 Z M53 57 L66 64 L79 57 M66 64 V79"
          fill="none"
          stroke={paint}
          strokeWidth="4"
        />
      </>
    ),
  },
  'ravolt-video': {
    colors: ['#ffd48a', '#ff7aa8', '#a96bff'],
    // A star with four points and a play triangle at its lower right, both filled and without
    // strokes.
    draw: (paint) => (
      <>
        <path d="M44 20 Q48 44 74 48 Q48 52 44 78 Q40 52 16 48 Q40 44 44 20 Z" fill={paint} />
        <path d="M64 60 L84 71 L64 82 Z" fill={paint} />
      </>
    ),
  },
}

export interface MarketplaceSkillIconProps {
  iconKey?: string
  className?: string
}

/** The picture of a skill in the market. */
export function MarketplaceSkillIcon({ iconKey = '', className }: MarketplaceSkillIconProps) {
  // Several on one page would otherwise share their colours.
  const id = useId().replace(/[^\w-]/g, '')
  const { colors, draw } = PICTURES[iconKey] ?? COMMAND_LINE
  return (
    <svg
      viewBox="0 0 100 100"
      aria-hidden
      strokeLinecap="round"
      strokeLinejoin="round"
      className={cn('size-10 shrink-0 rounded-[22%]', className)}
    >
      <defs>
        <linearGradient id={`${id}-ground`} x2="0" y2="1">
          <stop stopColor="#23263a" />
          <stop offset="1" stopColor="#12131f" />
        </linearGradient>
        <linearGradient id={`${id}-paint`} gradientUnits="userSpaceOnUse" x1="20" y1="20" x2="80" y2="80">
          {colors.map((color, i) => (
            <stop key={color} offset={i / 2} stopColor={color} />
          ))}
        </linearGradient>
        {[colors[0], colors[2]].map((color, i) => (
          <radialGradient key={color} id={`${id}-glow${i}`}>
            <stop stopColor={color} stopOpacity="0.35" />
            <stop offset="1" stopColor={color} stopOpacity="0" />
          </radialGradient>
        ))}
      </defs>
      <rect width="100" height="100" fill={`url(#${id}-ground)`} />
      <circle cx="18" cy="14" r="46" fill={`url(#${id}-glow0)`} />
      <circle cx="86" cy="90" r="46" fill={`url(#${id}-glow1)`} />
      {draw(`url(#${id}-paint)`)}
    </svg>
  )
}
