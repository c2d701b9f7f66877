/*
 * Draws a status by the first thing that applies: its emoji, its picture, or a drawing for its id.
 * Pictures come from a hook that looks them up by status and workspace, and the colour reaches the
 * drawings and the colourable pictures through the CSS text colour.
 */
import { getDefaultStatusColor, resolveEntityColor } from '@lumet/shared/colors/resolve-color'
import { isEmoji } from '@lumet/shared/icons/icon-values'
import type { StatusConfig } from '@lumet/shared/statuses/status-types'
import { cn } from '@lumet/ui/lib/cn'
import { Circle } from 'lucide-react'
import type { ComponentProps, ComponentType } from 'react'
import { useTheme } from '@/contexts/theme/theme-context'
import { useStatusImage } from '@/hooks/use-status-image'
import { CircleCheckFilled, CircleDashed, CircleEye, CircleProgress, CircleXFilled } from './todo-state-icons'

/**
 * Keyed by the status's id, not by its name, so renaming a status keeps its drawing.
 */
const DRAWN = new Map<string, ComponentType<ComponentProps<'svg'>>>([
  ['backlog', CircleDashed],
  ['in-progress', CircleProgress],
  ['needs-review', CircleEye],
  ['done', CircleCheckFilled],
  ['cancelled', CircleXFilled],
])

export interface StatusIconProps {
  status: StatusConfig
  workspaceId: string | null
  className?: string
}

/** In the status's colour, except for emojis and pictures, which have their own. */
export function StatusIcon({ status, workspaceId, className }: StatusIconProps) {
  const { isDark } = useTheme()
  // Called before any return, even for an emoji that needs no picture, as hooks must run in the
  // same order on each render.
  const image = useStatusImage(status, workspaceId)
  // A colour set on the status wins over the default for its id.
  const style = { color: resolveEntityColor(status.color ?? getDefaultStatusColor(status.id), isDark) }
  const look = cn('size-3.5 shrink-0', className)
  if (status.icon && isEmoji(status.icon)) {
    return <span className={cn(look, 'grid place-items-center text-xs leading-none')}>{status.icon}</span>
  }
  if (image?.isColorable) {
    // The picture serves only as a stencil: its opaque parts let the background through, which has
    // the status's colour.
    const mask = { maskImage: `url("${image.url}")`, maskSize: 'contain' }
    return <span className={cn(look, 'bg-current')} style={{ ...style, ...mask }} />
  }
  if (image) return <img src={image.url} alt="" className={cn(look, 'object-contain')} />
  // An id without a drawing, such as one that a user has added, gets a plain circle.
  const Drawn = DRAWN.get(status.id) ?? Circle
  return <Drawn className={look} style={style} />
}
