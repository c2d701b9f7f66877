import { cn } from '@lumet/ui/lib/cn'
import type { CSSProperties, ReactNode } from 'react'

export interface PanelProps {
  /** Takes the room that is left, or keeps its width. */
  variant?: 'grow' | 'shrink'
  /** In pixels, of a panel that keeps it. */
  width?: number
  className?: string
  style?: CSSProperties
  children?: ReactNode
}

export function Panel({ variant = 'grow', width, className, style, children }: PanelProps) {
  const isFixed = variant === 'shrink'
  return (
    <div
      className={cn(
        'flex h-full min-w-0 flex-col overflow-hidden',
        isFixed ? 'shrink-0' : 'flex-1',
        className,
      )}
      style={{ ...(isFixed && width && { width }), ...style }}
    >
      {children}
    </div>
  )
}
