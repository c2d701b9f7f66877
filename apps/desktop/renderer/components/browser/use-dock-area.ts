import type { DockArea } from '@lumet/shared/protocol/contracts/browser-pane'
import { useEffect, useRef, type RefObject } from 'react'

/** Left free, so that the panel's edge can be seen beside a page of any colour. */
export const DOCK_NATIVE_LEFT_INSET = 4

/** The whole pixels inside the page's area; none where there is no room. */
export function toDockArea({ left, top, right, bottom }: Omit<DOMRect, 'toJSON'>): DockArea | undefined {
  const [x, y] = [Math.ceil(left) + DOCK_NATIVE_LEFT_INSET, Math.ceil(top)]
  const [width, height] = [Math.floor(right) - x, Math.floor(bottom) - y]
  return width > 0 && height > 0 ? { x, y, width, height } : undefined
}

/** Tells the main process how large the docked page is to be, whenever that changes. */
export function useDockArea(area: RefObject<HTMLElement | null>, instanceId: string): void {
  const sent = useRef('')
  useEffect(() => {
    sent.current = ''
    const measure = () => {
      const dockArea = area.current && toDockArea(area.current.getBoundingClientRect())
      if (!dockArea) return
      const key = Object.values(dockArea).join(':')
      if (key === sent.current) return
      sent.current = key
      window.desktopApi.browserPane.dock(instanceId, dockArea).catch((error: unknown) => {
        console.warn('[BrowserDockPanel] Failed to sync browser dock bounds:', error)
      })
    }
    const watch = new ResizeObserver(measure)
    watch.observe(area.current!)
    window.addEventListener('resize', measure)
    return () => {
      watch.disconnect()
      window.removeEventListener('resize', measure)
    }
  }, [area, instanceId])
}
