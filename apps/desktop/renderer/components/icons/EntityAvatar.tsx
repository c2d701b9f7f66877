import { cn } from '@lumet/ui/lib/cn'
import type { ComponentType } from 'react'
import { useTheme } from '@/contexts/theme/theme-context'
import type { EntityIcon } from '@/lib/entity-icons'
import { hasOneColor, svgToImageUrl } from '@/lib/svg-images'
import { CrossfadeAvatar } from './CrossfadeAvatar'

/** The box, and the size of an emoji in it. */
const ICON_SIZES = {
  xs: 'size-3.5 text-[10px]',
  sm: 'size-4 text-xs',
  md: 'size-5 text-sm',
  lg: 'size-6 text-lg',
  xl: 'size-8 text-xl',
}

export type IconSize = keyof typeof ICON_SIZES

export interface EntityAvatarProps {
  icon?: EntityIcon
  /** Drawn when there is no icon, or none yet. */
  fallbackIcon: ComponentType<{ className?: string }>
  size?: IconSize
  /** Fills its parent in place of a size. */
  fluid?: boolean
  alt?: string
  className?: string
}

/** The icon of a source or a skill, whichever kind it is. */
export function EntityAvatar(props: EntityAvatarProps) {
  const { icon, fallbackIcon: Fallback, size = 'md', fluid, alt, className } = props
  const { resolvedTheme: theme, isDark } = useTheme()
  const textColor = (isDark && theme.dark?.foreground) || theme.foreground
  const box = cn(ICON_SIZES[size], fluid && 'size-full', 'shrink-0 rounded-[4px]', className)
  if (icon?.kind === 'emoji') {
    return (
      <span title={alt} className={cn(box, 'grid place-items-center leading-none')}>
        {icon.value}
      </span>
    )
  }
  if (icon?.kind === 'drawing' && hasOneColor(icon.value)) {
    const maskImage = `url("${svgToImageUrl(icon.value)}")`
    const mask = { maskImage, maskSize: 'contain', maskPosition: 'center', maskRepeat: 'no-repeat' }
    return <span title={alt} className={cn(box, 'inline-block rounded-none bg-current')} style={mask} />
  }
  return (
    <CrossfadeAvatar
      src={icon?.kind === 'drawing' ? svgToImageUrl(icon.value, textColor) : icon?.value}
      alt={alt}
      className={box}
      fallback={<Fallback className="size-[85%] text-muted-foreground" />}
    />
  )
}
