import { cn } from '@lumet/ui/lib/cn'
import type { ReactNode } from 'react'
import { CrossfadeAvatar } from '@/components/icons/CrossfadeAvatar'

export interface ServiceLogoProps {
  /** The address of a picture. */
  logo?: string | null
  name: string
  fallbackIcon: ReactNode
  className?: string
}

/** The sign of a service that a source connects to. */
export function ServiceLogo({ logo, name, fallbackIcon, className }: ServiceLogoProps) {
  return (
    <CrossfadeAvatar
      src={logo}
      alt={name}
      fallback={fallbackIcon}
      className={cn('bg-muted', className ?? 'size-6 rounded-[4px] ring-1 ring-border/30')}
    />
  )
}
