/*
 * Draws the divider between two side-by-side panels, with a gradient that follows the pointer.
 * `Separator` does the resizing, while `useResizeGradient` only supplies the look.
 */
import { cn } from '@lumet/ui/lib/cn'
import { Separator } from 'react-resizable-panels'
import { useResizeGradient } from '@/hooks/use-resize-gradient'

export interface GradientResizeHandleProps {
  /** Where the lines below the two panels' headers meet. */
  headerHeight?: number
  className?: string
}

/** Between two panels of a `Group`, side by side. */
export function GradientResizeHandle({ headerHeight = 50, className }: GradientResizeHandleProps) {
  // The hook's handlers have mouse names but are bound to pointer events. `ref` goes on the
  // overlay, which is wider than the one-pixel line and so easier to grab.
  const { ref, handlers, gradientStyle } = useResizeGradient()
  return (
    <Separator className={cn('relative w-px outline-none', className)}>
      <div className="absolute right-0 -left-[6px] h-px bg-border" style={{ top: headerHeight }} />
      <div
        ref={ref}
        className="absolute inset-y-0 -inset-x-1.5 z-panel flex cursor-col-resize justify-center"
        onPointerMove={handlers.onMouseMove}
        onPointerLeave={handlers.onMouseLeave}
        onPointerDown={handlers.onMouseDown}
      >
        <div className="w-px bg-border" />
        <div className="absolute inset-y-0 w-0.5" style={gradientStyle} />
      </div>
    </Separator>
  )
}
