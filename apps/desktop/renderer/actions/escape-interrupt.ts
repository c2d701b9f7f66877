import { atom, useAtomValue, useStore } from 'jotai'
import { useMemo } from 'react'
import type { Store } from '@/operations/root'

/** How long the second press may take. */
const ESC_TIMEOUT_MS = 2000

const showEscapeOverlayAtom = atom(false)
let hideTimer: ReturnType<typeof setTimeout> | undefined

function dismissOverlay(store: Store): void {
  clearTimeout(hideTimer)
  store.set(showEscapeOverlayAtom, false)
}

/** True on the second press, which interrupts the agent. The first only shows a hint. */
function handleEscapePress(store: Store): boolean {
  const isSecond = store.get(showEscapeOverlayAtom)
  dismissOverlay(store)
  if (isSecond) return true
  store.set(showEscapeOverlayAtom, true)
  hideTimer = setTimeout(dismissOverlay, ESC_TIMEOUT_MS, store)
  return false
}

export function useEscapeInterrupt() {
  const store = useStore()
  const showEscapeOverlay = useAtomValue(showEscapeOverlayAtom)
  const operations = useMemo(
    () => ({
      handleEscapePress: () => handleEscapePress(store),
      dismissOverlay: () => dismissOverlay(store),
    }),
    [store],
  )
  return { showEscapeOverlay, ...operations }
}
