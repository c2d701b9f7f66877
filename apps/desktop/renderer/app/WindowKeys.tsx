import { dismissibleLayers } from '@lumet/ui/lib/window-layers'
import { useEffect } from 'react'
import { useWindowCloseHandler } from '@/actions/use-window-close'

/** What closes things in every state of the window: Escape, the close key and the window's own button. */
export function WindowKeys() {
  useWindowCloseHandler()
  useEffect(() => {
    // What lies in the page hears of the key first.
    const onKeyDown = (event: KeyboardEvent) => {
      if (event.key !== 'Escape' || event.defaultPrevented || event.isComposing) return
      if (!dismissibleLayers.handleEscape()) return
      event.preventDefault()
      event.stopPropagation()
    }
    window.addEventListener('keydown', onKeyDown)
    return () => window.removeEventListener('keydown', onKeyDown)
  }, [])
  return null
}
