import { cn } from '@lumet/ui/lib/cn'
import { Children, type ReactNode } from 'react'

export interface AvatarGroupProps {
  /** The avatars. */
  children: ReactNode
  /** How many are drawn; the others are counted. */
  max?: number
  className?: string
}

/** Avatars in little room, each over the one before it. */
export function AvatarGroup({ children, max = 3, className }: AvatarGroupProps) {
  const avatars = Children.toArray(children)
  const rest = avatars.length - max
  return (
    <span className={cn('flex items-center -space-x-1.5', className)}>
      {avatars.slice(0, max).map((avatar, i) => (
        <span
          key={i}
          className="relative flex overflow-hidden rounded-full bg-background ring-1 ring-background"
        >
          {avatar}
        </span>
      ))}
      {rest > 0 && (
        <span className="relative grid size-4 place-items-center rounded-full bg-muted text-[9px] font-medium text-muted-foreground ring-1 ring-background">
          +{rest}
        </span>
      )}
    </span>
  )
}
