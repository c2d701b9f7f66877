/*
 * Draws a label as a small SVG dot, with a second, fainter dot in its middle when it has children.
 */
import { resolveEntityColor } from '@lumet/shared/colors/resolve-color'
import type { LabelConfig } from '@lumet/shared/labels/label-types'
import { cn } from '@lumet/ui/lib/cn'
import { useTheme } from '@/contexts/theme/theme-context'

/** The diameter in pixels. */
const CIRCLE_SIZES = { xs: 4, sm: 6, md: 8, lg: 10, xl: 12 }

export interface LabelIconProps {
  label: Pick<LabelConfig, 'id' | 'color'>
  size?: keyof typeof CIRCLE_SIZES
  /** Marks a label that holds others. */
  hasChildren?: boolean
  className?: string
}

/** Labels have no pictures: a dot in the label's colour stands for them. */
export function LabelIcon({ label, size = 'sm', hasChildren, className }: LabelIconProps) {
  const { isDark } = useTheme()
  const width = CIRCLE_SIZES[size]
  // Without a colour of its own the dot takes the text colour around it, and the circle is then
  // drawn at 0.4 opacity to look unset.
  const color = label.color ? resolveEntityColor(label.color, isDark) : 'currentColor'
  // Centre of the square and base of the radius, which is one less to keep the edge clear of the
  // border: md is 8 wide, so the centre is 4 and the radius 3.
  const middle = width / 2
  return (
    <svg width={width} height={width} aria-hidden className={cn('shrink-0', className)}>
      <circle cx={middle} cy={middle} r={middle - 1} fill={color} opacity={label.color ? undefined : 0.4} />
      {hasChildren && (
        <circle
          cx={middle}
          cy={middle}
          r={1}
          style={{ fill: `color-mix(in srgb, var(--background) 85%, ${color} 15%)` }}
        />
      )}
    </svg>
  )
}
