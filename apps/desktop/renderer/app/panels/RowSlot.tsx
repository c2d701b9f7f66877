import { cn } from '@lumet/ui/lib/cn'
import { useEffect, useRef, type ReactNode } from 'react'
import { PANEL_GAP, PANEL_TRANSITION } from '@/components/ui/panel-layout'

export interface RowSlotProps {
  /** In pixels; 0 hides it. */
  width: number
  isStill: boolean
  /** Takes the whole row. */
  isFilling?: boolean
  /** Of the frame, which cuts the content off. */
  className?: string
  borderRadius?: string
  sash?: ReactNode
  children: ReactNode
}

/** A column beside the content. While it opens and closes its content is cut off, not squeezed. */
export function RowSlot(props: RowSlotProps) {
  const { width, isStill, isFilling, className, borderRadius, sash, children } = props
  const lastWidth = useRef(width)
  useEffect(() => {
    if (width > 0) lastWidth.current = width
  }, [width])
  const isShown = width > 0
  const isWide = isFilling && isShown
  // It can take the focus as soon as it is to be shown.
  const changing = ['width', 'margin-right', 'opacity', ...(isShown ? [] : ['visibility'])]
  const transition = changing.map((property) => `${property} ${PANEL_TRANSITION}`).join()
  return (
    <div
      inert={!isShown}
      className={cn('relative shrink-0', isWide && 'flex-1')}
      style={{
        width,
        marginRight: isShown ? 0 : -PANEL_GAP,
        opacity: isShown ? 1 : 0,
        visibility: isShown ? 'visible' : 'hidden',
        transition: isStill ? undefined : transition,
      }}
    >
      <div className={cn('h-full overflow-x-clip', className)} style={{ borderRadius }}>
        <div className="h-full" style={{ width: isWide ? '100%' : width || lastWidth.current }}>
          {children}
        </div>
      </div>
      {isShown && sash}
    </div>
  )
}
