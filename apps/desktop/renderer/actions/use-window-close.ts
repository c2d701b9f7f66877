import { dismissibleLayers, modals } from '@lumet/ui/lib/window-layers'
import { useStore } from 'jotai'
import { useEffect } from 'react'
import { closePanelAtom, focusedPanelIdAtom, panelStackAtom } from '@/navigation/panel-stack'
import type { Store } from '@/operations/root'

/** The close key closes what lies on top, one press after the other, and the window last. Its button closes it at once. */
export function useWindowCloseHandler(): void {
  const store = useStore()
  useEffect(
    () =>
      window.desktopApi.onCloseRequested(({ source }) => {
        const isClosing = source === 'window-button' || !closeWhatIsOnTop(store)
        if (isClosing) void window.desktopApi.confirmCloseWindow()
        else void window.desktopApi.cancelCloseWindow()
      }),
    [store],
  )
}

export function closeWhatIsOnTop(store: Store): boolean {
  if (dismissibleLayers.closeTop() || modals.closeTopModal()) return true
  const panelId = store.get(focusedPanelIdAtom) ?? store.get(panelStackAtom).at(-1)?.id
  if (panelId) store.set(closePanelAtom, panelId)
  return panelId !== undefined
}
