import { useAtomValue, useStore } from 'jotai'
import { useEffect, useState } from 'react'
import { appStateAtom } from '@/atoms/window-state'
import { createRoot, startRoot } from '@/operations/create-root'
import type { Root, WindowView } from '@/operations/root'
import { checkStart, loadReadyState } from '@/operations/start-up'

/** The one root of a window's page: it starts with the page and loads what the main screen shows once that is on. */
export function useRoot(view: WindowView): Root {
  const store = useStore()
  const [root] = useState(() => createRoot(store, window.desktopApi, view))
  const isReady = useAtomValue(appStateAtom) === 'ready'
  useEffect(() => startRoot(root), [root])
  useEffect(() => void checkStart(root), [root])
  useEffect(() => {
    if (isReady) loadReadyState(root)
  }, [root, isReady])
  return root
}
