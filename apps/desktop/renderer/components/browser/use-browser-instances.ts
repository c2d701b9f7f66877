/*
 * Fills the atoms for the list of browsers and for the active one from the desktop bridge. One
 * listing gives the start, while subscriptions bring later changes, removals and interactions into
 * the same store until the cleanup ends them.
 */
import { useStore } from 'jotai'
import { useEffect } from 'react'
import {
  activeBrowserInstanceIdAtom,
  browserInstancesAtom,
  removeBrowserInstanceAtom,
  setBrowserInstancesAtom,
  updateBrowserInstanceAtom,
} from '@/atoms/browser-instances'

/** Keeps the page's list of browsers in step with the main process. */
export function useBrowserInstances(): void {
  const store = useStore()
  useEffect(() => {
    const { browserPane, isChannelAvailable } = window.desktopApi
    // A bridge without `isChannelAvailable` counts as having no channel; both atoms are then
    // emptied, so nothing earlier lingers.
    if (!browserPane || !isChannelAvailable?.('browser-pane:list')) {
      store.set(setBrowserInstancesAtom, [])
      store.set(activeBrowserInstanceIdAtom, null)
      return
    }
    let isGone = false
    const keepActive = () => {
      const instances = store.get(browserInstancesAtom)
      const active = store.get(activeBrowserInstanceIdAtom)
      // An active id that is still listed stays; otherwise the first instance takes over, or null
      // when there is none.
      if (!instances.some(({ id }) => id === active)) {
        store.set(activeBrowserInstanceIdAtom, instances[0]?.id ?? null)
      }
    }
    browserPane.list().then(
      (instances) => {
        // The listing can't be cancelled, so an answer after the cleanup is dropped here.
        if (isGone) return
        store.set(setBrowserInstancesAtom, instances)
        keepActive()
      },
      (error: unknown) => {
        console.warn('[BrowserDockPanel] Failed to list browser panes:', error)
        store.set(setBrowserInstancesAtom, [])
        store.set(activeBrowserInstanceIdAtom, null)
      },
    )
    const undos = [
      browserPane.onStateChanged((instance) => {
        store.set(updateBrowserInstanceAtom, instance)
        // News of a page never takes the place of one that is already active.
        if (!store.get(activeBrowserInstanceIdAtom)) store.set(activeBrowserInstanceIdAtom, instance.id)
      }),
      browserPane.onRemoved((id) => {
        store.set(removeBrowserInstanceAtom, id)
        if (store.get(activeBrowserInstanceIdAtom) === id) store.set(activeBrowserInstanceIdAtom, null)
      }),
      browserPane.onInteracted((id) => store.set(activeBrowserInstanceIdAtom, id)),
    ]
    return () => {
      isGone = true
      for (const undo of undos) undo()
    }
  }, [store])
}
