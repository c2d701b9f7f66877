/*
 * Draws a box around its children that can be dragged by the bar on top and resized by the handle
 * at its lower right corner. Each of the two drags has its own piece of state, and both end in one
 * inline style: the size as width and height, the offset as a translate.
 */
import { GripHorizontal } from 'lucide-react'
import { useState, type ReactNode } from 'react'
import { usePointerDrag } from '@/hooks/use-pointer-drag'

const MIN_SIZE = { width: 300, height: 250 }

/** A popover that stays open, to try its content in any size. */
export function MovableFrame({ children }: { children: ReactNode }) {
  const [offset, setOffset] = useState({ x: 0, y: 0 })
  const [size, setSize] = useState({ width: 400, height: 400 })
  const move = usePointerDrag(
    () => offset,
    (start, x, y) => setOffset({ x: start.x + x, y: start.y + y }),
  )
  // The floor is applied to the sum, so from a start width of 400 an x of -150 gives 250, which is
  // raised to 300. There is no upper limit.
  const resize = usePointerDrag(
    () => size,
    (start, x, y) =>
      setSize({
        width: Math.max(MIN_SIZE.width, start.width + x),
        height: Math.max(MIN_SIZE.height, start.height + y),
      }),
  )
  return (
    <div
      className="popover-styled relative flex flex-col rounded-2xl"
      style={{ ...size, translate: `${offset.x}px ${offset.y}px` }}
    >
      <div
        {...move}
        className="flex h-8 shrink-0 cursor-grab touch-none items-center justify-center border-b text-faint-foreground active:cursor-grabbing"
      >
        <GripHorizontal className="size-4" />
      </div>
      <div className="flex min-h-0 flex-1 flex-col overflow-hidden rounded-b-[inherit]">{children}</div>
      <div {...resize} className="absolute -right-2 -bottom-2 size-6 cursor-nwse-resize touch-none" />
    </div>
  )
}
