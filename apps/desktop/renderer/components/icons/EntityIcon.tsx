import { cn } from '@lumet/ui/lib/cn'
import type { ComponentType, ReactNode } from 'react'
import { useTheme } from '@/contexts/theme/theme-context'
import type { ResolvedEntityIcon } from '@/lib/icons/entity-icons'
import { hasOneColor, svgToImageUrl } from '@/lib/icons/svg-images'
import { CrossfadeAvatar } from './CrossfadeAvatar'

const ICON_SIZE_CLASSES = { xs: 'size-3.5', sm: 'size-4', md: 'size-5', lg: 'size-6', xl: 'size-8' }
const ICON_EMOJI_SIZES = {
  xs: 'text-[10px]',
  sm: 'text-xs',
  md: 'text-sm',
  lg: 'text-lg',
  xl: 'text-xl',
}

export type IconSize = keyof typeof ICON_SIZE_CLASSES

export interface EntityIconProps {
  icon?: ResolvedEntityIcon
  /** Drawn when there is no icon, or none yet. */
  fallbackIcon: ComponentType<{ className?: string }>
  /** In place of the fallback icon. */
  fallback?: ReactNode
  size?: IconSize
  /** Fills its parent in place of a size. */
  fluid?: boolean
  /** Without a frame. */
  chromeless?: boolean
  /** Without a box, too: the parent gives place and colour. Pictures keep theirs. */
  bare?: boolean
  alt?: string
  className?: string
}

/** The icon of a source or a skill, whichever kind it is. */
export function EntityIcon(props: EntityIconProps) {
  const { icon, fallbackIcon: Fallback, size = 'md', fluid, chromeless, bare, alt, className } = props
  const { resolvedTheme: theme, isDark } = useTheme()
  const textColor = (isDark && theme.dark?.foreground) || theme.foreground
  const box = cn(
    fluid ? 'size-full' : ICON_SIZE_CLASSES[size],
    'shrink-0 rounded-[4px]',
    !chromeless && 'ring-1 ring-border/30',
    className,
  )
  const ground = !chromeless && 'bg-muted'
  if (icon?.kind === 'emoji') {
    const look = cn(ICON_EMOJI_SIZES[size], 'leading-none')
    return (
      <span
        title={alt}
        className={bare ? cn(look, className) : cn(box, ground, look, 'grid place-items-center')}
      >
        {icon.value}
      </span>
    )
  }
  if (icon?.kind === 'drawing' && hasOneColor(icon.value)) {
    const maskImage = `url("${svgToImageUrl(icon.value)}")`
    const mask = { maskImage, maskSize: 'contain', maskPosition: 'center', maskRepeat: 'no-repeat' }
    return (
      <span title={alt} className={cn('inline-block', bare ? cn('size-3.5 shrink-0', className) : box)}>
        <span className="block size-full bg-current" style={mask} />
      </span>
    )
  }
  const fallback = props.fallback ?? <Fallback className="size-[85%] text-muted-foreground" />
  if (!icon && bare) return props.fallback ?? <Fallback className={cn('size-3.5', className)} />
  return (
    <CrossfadeAvatar
      src={icon?.kind === 'drawing' ? svgToImageUrl(icon.value, textColor) : icon?.value}
      alt={alt}
      className={cn(box, !icon && ground)}
      fallback={fallback}
    />
  )
}
