/*
 * Shows one of several views in a floating box and animates its coming, its going and its changes
 * of view. The child whose `id` equals `activeViewId` is drawn. One layout effect plays the entry
 * or the exit as `isVisible` changes, `useGlidingSize` animates the size, and two more effects
 * report the content's size and ask to be closed. The island doesn't remove itself: the caller
 * answers `onRequestClose` by turning `isVisible` off, and can unmount it once `onExitComplete`
 * has been called.
 */
import {
  Children,
  isValidElement,
  useEffect,
  useLayoutEffect,
  useRef,
  type CSSProperties,
  type ReactElement,
  type ReactNode,
} from 'react'
import { FloatingLayer } from '@lumet/ui/controls/floating-layer'
import { cn } from '@lumet/ui/lib/cn'
import { useStableCallbacks } from '@lumet/ui/lib/use-stable-callbacks'
import { ISLAND_EASE, ISLAND_MILLISECONDS, awayTransform, type IslandTransitionConfig } from './island-motion'
import type { IslandContentViewProps } from './IslandContentView'

export interface IslandActiveViewSize {
  width: number
  height: number
}

export interface IslandProps {
  activeViewId: string
  /** Turning it off plays the exit. */
  isVisible?: boolean
  onExitComplete?: () => void
  onActiveViewSizeChange?: (size: IslandActiveViewSize) => void
  dismissOnPointerDownOutside?: boolean
  onRequestClose?: () => void
  /** Escape then asks to close it, before anything else hears of the key. */
  isDialog?: boolean
  transitionConfig?: IslandTransitionConfig
  className?: string
  style?: CSSProperties
  /** `IslandContentView`s, or components that take the same `id`. */
  children: ReactNode
}

/**
 * As flex alignment, this decides which edges hold still: the content keeps its full size, and the
 * box cuts off what doesn't fit yet.
 */
const EDGES = { left: 'start', top: 'start', center: 'center', right: 'end', bottom: 'end' }
const NO_CONFIG: IslandTransitionConfig = {}

/** A small floating surface that glides from one of its views to the next. Its parent places it. */
export function Island({
  activeViewId,
  isVisible = true,
  dismissOnPointerDownOutside = false,
  isDialog = false,
  transitionConfig = NO_CONFIG,
  className,
  style,
  children,
  ...callbacks
}: IslandProps) {
  const box = useRef<HTMLDivElement>(null)
  const content = useRef<HTMLDivElement>(null)
  const { onExitComplete, onActiveViewSizeChange, onRequestClose } = useStableCallbacks({
    onExitComplete: callbacks.onExitComplete,
    onActiveViewSizeChange: callbacks.onActiveViewSizeChange,
    onRequestClose: callbacks.onRequestClose,
  })
  const view = Children.toArray(children).find(
    (child): child is ReactElement<IslandContentViewProps> =>
      isValidElement<IslandContentViewProps>(child) && child.props.id === activeViewId,
  )
  // Read from the child element itself, so a component that wraps a view must be given these as
  // props; what it sets further in is not seen here.
  const { anchorX = 'center', anchorY = 'bottom', morphFrom } = view?.props ?? {}

  // What comes and goes reads the newest settings, but must not play again when they change.
  const settings = useRef({ transitionConfig, morphFrom })
  // Has to stand before the animating effect. Layout effects of a component run in order, and the
  // next one reads this ref in the same commit.
  useLayoutEffect(() => {
    settings.current = { transitionConfig, morphFrom }
  })

  useLayoutEffect(() => {
    const element = box.current
    if (!element) return
    const { transitionConfig, morphFrom } = settings.current
    // The cleanup has already cancelled the former motion, so the box is measured without that
    // motion's transform.
    const away = {
      opacity: 0,
      transform: awayTransform(element.getBoundingClientRect(), transitionConfig, morphFrom),
    }
    const here = { opacity: 1, transform: 'none' }
    const motion = element.animate(isVisible ? [away, here] : [here, away], timing())
    motion.onfinish = () => {
      if (!isVisible) onExitComplete?.()
    }
    // Cancelling doesn't fire `onfinish`, so an exit that is cut short by showing the island again
    // is not reported as complete.
    return () => motion.cancel()
  }, [isVisible, onExitComplete])

  useGlidingSize(box, content, activeViewId)

  useEffect(() => {
    if (!content.current || !onActiveViewSizeChange) return
    // Watches the content, not the box, whose size changes with the frames of the gliding. The
    // observer also reports once at the start, so the caller learns the first size without a
    // change.
    const observer = new ResizeObserver(() => {
      const { offsetWidth: width, offsetHeight: height } = content.current ?? {
        offsetWidth: 0,
        offsetHeight: 0,
      }
      // A width of 0 means that nothing is laid out; the caller then keeps the last real size.
      if (width > 0) onActiveViewSizeChange({ width, height })
    })
    observer.observe(content.current)
    return () => observer.disconnect()
  }, [onActiveViewSizeChange])

  useEffect(() => {
    if (!isVisible || !onRequestClose) return
    const onPointerDown = ({ target }: PointerEvent) => {
      // Radix gives poppers a wrapper of their own that can lie outside the box in the DOM. With
      // `contains` alone, a press in a menu of the island would count as outside.
      const isInside =
        target instanceof Element && (box.current?.contains(target) || target.closest(FLOATING))
      if (dismissOnPointerDownOutside && !isInside) onRequestClose()
    }
    const onKeyDown = (event: KeyboardEvent) => {
      // An Escape that something further in has already used, or that belongs to an input method,
      // does not close the island.
      if (!isDialog || event.key !== 'Escape' || event.defaultPrevented || event.isComposing) return
      event.preventDefault()
      event.stopPropagation()
      onRequestClose()
    }
    document.addEventListener('pointerdown', onPointerDown)
    document.addEventListener('keydown', onKeyDown)
    return () => {
      document.removeEventListener('pointerdown', onPointerDown)
      document.removeEventListener('keydown', onKeyDown)
    }
  }, [isVisible, isDialog, dismissOnPointerDownOutside, onRequestClose])

  return (
    <div
      ref={box}
      data-slot="island"
      data-state={isVisible ? 'open' : 'closed'}
      {...(isDialog && { role: 'dialog', 'data-la-island-dialog': 'true' })}
      className={cn('popover-styled z-island flex w-max overflow-hidden rounded-xl', className)}
      style={{ justifyContent: EDGES[anchorX], alignItems: EDGES[anchorY], ...style }}
    >
      <div ref={content} className="w-max max-w-[calc(100vw-2rem)] shrink-0">
        <div key={activeViewId} className="animate-fade-in">
          <FloatingLayer above="island">{view}</FloatingLayer>
        </div>
      </div>
    </div>
  )
}

/** Menus and tooltips that were opened from the island. */
const FLOATING = '[data-radix-popper-content-wrapper]'

/**
 * Read anew for each motion, so a changed system setting counts from the next one on. With a
 * duration of 0 the motion still finishes, and the exit is still reported.
 */
function timing(): KeyframeAnimationOptions {
  const isCalm = matchMedia('(prefers-reduced-motion: reduce)').matches
  // `both` holds the last frame, so after the exit the island stays invisible until it is
  // unmounted.
  return { duration: isCalm ? 0 : ISLAND_MILLISECONDS, easing: ISLAND_EASE, fill: 'both' }
}

/** The island has the size of its view; after a change of views it gets there from the size that it had. */
function useGlidingSize(
  box: React.RefObject<HTMLDivElement | null>,
  content: React.RefObject<HTMLDivElement | null>,
  activeViewId: string,
) {
  // Undefined until the first cleanup, so the first view appears without gliding.
  const last = useRef<IslandActiveViewSize>(undefined)
  useLayoutEffect(() => {
    if (!box.current || !content.current) return
    // Offset sizes ignore transforms, so the scaling of a running entry doesn't distort them.
    const { offsetWidth: width, offsetHeight: height } = content.current
    const toStyle = (size: IslandActiveViewSize) => ({ width: `${size.width}px`, height: `${size.height}px` })
    // Without a fill the box returns to its natural size afterwards and can follow the view as it
    // grows.
    const motion =
      last.current &&
      box.current.animate([toStyle(last.current), toStyle({ width, height })], { ...timing(), fill: 'none' })
    const current = content.current
    return () => {
      // The view may have grown since, with what was typed into it.
      last.current = { width: current.offsetWidth, height: current.offsetHeight }
      motion?.cancel()
    }
  }, [box, content, activeViewId])
}
