/*
 * Shows its children in a pane that can be zoomed and moved. Wheel, keys, buttons and dragging all
 * end in `setView`, and the one `View` it keeps becomes the CSS transform and the percentage
 * shown. Zooming goes through `zoomAt`, which holds the scale within its limits; resetting puts
 * `WHOLE` back.
 */
import { Maximize, ZoomIn, ZoomOut } from 'lucide-react'
import { useEffect, useRef, useState, type PointerEvent, type ReactNode } from 'react'
import { useTranslation } from 'react-i18next'
import { cn } from '../lib/cn'
import { IconButton } from './IconButton'

/**
 * `x` and `y` are screen pixels from the centred position, not scaled ones, since the transform
 * translates before it scales.
 */
interface View {
  scale: number
  x: number
  y: number
}

const WHOLE: View = { scale: 1, x: 0, y: 0 }
const STEP = 1.25
const MIN_SCALE = 0.25
const MAX_SCALE = 12

/** Keeps the point under the pointer where it is; the point counts from the pane's middle. */
export function zoomAt({ scale, x, y }: View, factor: number, point = { x: 0, y: 0 }): View {
  const next = Math.min(MAX_SCALE, Math.max(MIN_SCALE, scale * factor))
  // Taken from the limited scale, not from `factor`: at 10 times 1.25 the scale stops at 12 and
  // the ratio is 1.2. At a limit it is 1, so the picture does not drift.
  const ratio = next / scale
  // From scale 1 and `x` 0, a factor of 1.25 at point 100 gives `x` = 100 - 100 * 1.25 = -25; the
  // spot is then drawn at 125 - 25 = 100, where it was.
  return { scale: next, x: point.x - (point.x - x) * ratio, y: point.y - (point.y - y) * ratio }
}

/** A picture to look at closely: the wheel or a pinch zooms, dragging moves, a double click shows all. */
export function ZoomPane({ children, className }: { children: ReactNode; className?: string }) {
  const { t } = useTranslation()
  const pane = useRef<HTMLDivElement>(null)
  const [view, setView] = useState(WHOLE)
  const [isDragging, setIsDragging] = useState(false)
  const zoom = (factor: number) => setView((before) => zoomAt(before, factor))

  useEffect(() => {
    const element = pane.current
    if (!element) return
    // React's own handler could not keep the page from scrolling.
    const turnWheel = (event: WheelEvent) => {
      event.preventDefault()
      const { left, top, width, height } = element.getBoundingClientRect()
      const point = { x: event.clientX - left - width / 2, y: event.clientY - top - height / 2 }
      // Browsers report a trackpad pinch as a wheel turn with `ctrlKey` and small deltas, hence
      // the higher speed.
      const speed = event.ctrlKey ? 0.01 : 0.002
      // The exponential makes equal turns back and forth cancel out: a `deltaY` of -100 gives
      // about 1.22, and 100 gives about 0.82. The updater form matters, as this effect runs once
      // and would keep seeing the first `view`.
      setView((before) => zoomAt(before, Math.exp(-event.deltaY * speed), point))
    }
    const pressKey = (event: KeyboardEvent) => {
      if (!(event.metaKey || event.ctrlKey)) return
      const factor = { '+': STEP, '=': STEP, '-': 1 / STEP }[event.key]
      // `0` has no factor, yet must pass, since it stands for the reset below.
      if (!factor && event.key !== '0') return
      event.preventDefault()
      event.stopPropagation()
      setView((before) => (factor ? zoomAt(before, factor) : WHOLE))
    }
    element.addEventListener('wheel', turnWheel, { passive: false })
    // Capturing on the window catches the keys wherever the focus is, before handlers further down
    // and instead of the browser's own zoom.
    window.addEventListener('keydown', pressKey, true)
    return () => {
      element.removeEventListener('wheel', turnWheel)
      // The listener is only found again with the same capture flag.
      window.removeEventListener('keydown', pressKey, true)
    }
  }, [])

  const drag = (event: PointerEvent) => {
    if (!isDragging) return
    setView(({ scale, x, y }) => ({ scale, x: x + event.movementX, y: y + event.movementY }))
  }
  return (
    <div className={cn('relative size-full overflow-hidden', className)}>
      <div
        ref={pane}
        className={cn('size-full touch-none select-none', isDragging ? 'cursor-grabbing' : 'cursor-grab')}
        onPointerDown={(event) => {
          // With the pointer captured, a drag goes on outside the pane and its release still
          // arrives here.
          event.currentTarget.setPointerCapture(event.pointerId)
          setIsDragging(true)
        }}
        onPointerMove={drag}
        onPointerUp={() => setIsDragging(false)}
        onPointerCancel={() => setIsDragging(false)}
        onDoubleClick={() => setView(WHOLE)}
      >
        <div
          className="flex size-full items-center justify-center"
          style={{ transform: `translate(${view.x}px, ${view.y}px) scale(${view.scale})` }}
        >
          {children}
        </div>
      </div>
      <div className="popover-styled absolute bottom-4 left-1/2 flex -translate-x-1/2 items-center gap-0.5 p-1">
        <IconButton icon={ZoomOut} label={t('markdown.zoomOut')} onClick={() => zoom(1 / STEP)} />
        <span className="w-12 text-center text-xs text-muted-foreground tabular-nums">
          {Math.round(view.scale * 100)} %
        </span>
        <IconButton icon={ZoomIn} label={t('markdown.zoomIn')} onClick={() => zoom(STEP)} />
        <IconButton icon={Maximize} label={t('markdown.zoomReset')} onClick={() => setView(WHOLE)} />
      </div>
    </div>
  )
}
