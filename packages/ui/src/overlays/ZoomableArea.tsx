/*
 * Moves and scales its children by a CSS transform on the element around them. One effect keeps
 * the offset and the scale in plain variables; its listeners change them and then call show. The
 * refs lead from the buttons into that effect. As the view is no React state, new children leave
 * it as it was.
 */
import { Maximize, ZoomIn, ZoomOut } from 'lucide-react'
import { useEffect, useRef, type ReactNode } from 'react'
import { useTranslation } from 'react-i18next'
import { IconButton } from '../controls/IconButton'

const MIN_SCALE = 0.2
const MAX_SCALE = 12
const STEP = 1.3

/**
 * A picture to look into: the wheel or a pinch zooms where the pointer is, dragging moves, a double click or the keys
 * of a browser's zoom set it back. The view is written to the element itself, so that nothing is drawn anew.
 */
export function ZoomableArea({ children }: { children: ReactNode }) {
  const { t } = useTranslation()
  const area = useRef<HTMLDivElement>(null)
  // Does nothing until the effect puts the real function in. The buttons read it at each click, so
  // they get the current one.
  const zoom = useRef((_factor: number) => {})
  const reset = useRef(() => {})

  useEffect(() => {
    const element = area.current
    // The wrapper around the children has to stay the first element of the area, as it is the one
    // that is transformed.
    const content = element?.firstElementChild
    if (!element || !(content instanceof HTMLElement)) return
    let [x, y, scale] = [0, 0, 1]
    const show = () => {
      content.style.transform = `translate(${x}px, ${y}px) scale(${scale})`
    }
    // Keeps the point at the given distance from the center in its place. From x = 0 and scale 1,
    // a factor of 2 at 100 gives x = 100 - 100 * 2 / 1 = -100, and the point is at -100 + 2 * 100
    // = 100 again. At a limit, next equals scale and nothing moves.
    const zoomAt = (factor: number, fromCenterX = 0, fromCenterY = 0) => {
      const next = Math.min(MAX_SCALE, Math.max(MIN_SCALE, scale * factor))
      x = fromCenterX - ((fromCenterX - x) * next) / scale
      y = fromCenterY - ((fromCenterY - y) * next) / scale
      // Set last, because both offsets above need the old scale.
      scale = next
      show()
    }
    zoom.current = zoomAt
    reset.current = () => {
      ;[x, y, scale] = [0, 0, 1]
      show()
    }

    const ends = new AbortController()
    const { signal } = ends
    element.addEventListener(
      'wheel',
      (event) => {
        // Stops the page from scrolling or zooming as well; it works only because the listener is
        // not passive.
        event.preventDefault()
        const box = element.getBoundingClientRect()
        // Browsers report a pinch as a wheel with ctrlKey, and it counts five times as much here.
        // The exponent lets opposite turns cancel out: a deltaY of -100 gives about 1.22, and 100
        // gives about 0.82.
        const factor = Math.exp(-event.deltaY * (event.ctrlKey ? 0.01 : 0.002))
        zoomAt(factor, event.clientX - box.left - box.width / 2, event.clientY - box.top - box.height / 2)
      },
      { passive: false, signal },
    )
    element.addEventListener('dblclick', () => reset.current(), { signal })
    element.addEventListener(
      'pointerdown',
      (event) => {
        // The capture keeps a drag going outside the area and also marks it for pointermove. The
        // browser releases it when the button goes up.
        if (event.button === 0) element.setPointerCapture(event.pointerId)
      },
      { signal },
    )
    element.addEventListener(
      'pointermove',
      (event) => {
        if (!element.hasPointerCapture(event.pointerId)) return
        x += event.movementX
        y += event.movementY
        show()
      },
      { signal },
    )
    window.addEventListener(
      'keydown',
      (event) => {
        if (!event.metaKey && !event.ctrlKey) return
        // The equals sign counts too, since many keyboards have plus on the same key with Shift.
        if (event.key === '+' || event.key === '=') zoomAt(STEP)
        else if (event.key === '-') zoomAt(1 / STEP)
        else if (event.key === '0') reset.current()
        else return
        event.preventDefault()
      },
      { signal },
    )
    // Removes every listener at once, also the one on the window, which would outlive the element.
    return () => ends.abort()
  }, [])

  return (
    <div className="relative size-full">
      <div
        ref={area}
        className="flex size-full cursor-grab touch-none items-center justify-center overflow-hidden select-none active:cursor-grabbing"
      >
        <div className="flex size-full items-center justify-center">{children}</div>
      </div>
      <div className="popover-styled absolute bottom-4 left-1/2 flex -translate-x-1/2 gap-0.5 p-0.5">
        <IconButton icon={ZoomOut} label={t('preview.zoomOut')} onClick={() => zoom.current(1 / STEP)} />
        <IconButton icon={Maximize} label={t('preview.zoomReset')} onClick={() => reset.current()} />
        <IconButton icon={ZoomIn} label={t('preview.zoomIn')} onClick={() => zoom.current(STEP)} />
      </div>
    </div>
  )
}
