import { useSyncExternalStore } from 'react'

const isDark = () => document.documentElement.classList.contains('dark')

function watch(changed: () => void): () => void {
  const observer = new MutationObserver(changed)
  observer.observe(document.documentElement, { attributeFilter: ['class', 'style'] })
  return () => observer.disconnect()
}

/** For what draws with colours of its own instead of the page's variables. */
export function useIsDark(): boolean {
  return useSyncExternalStore(watch, isDark)
}
