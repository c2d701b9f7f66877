/** Where the page keeps the chosen theme (`renderer/lib/local-storage`). */
const THEME_KEY = 'lumet-theme'

/**
 * A window shows the chosen brightness from its first moment, before any code of the page has loaded. The page's own
 * theme takes over from there.
 */
export function showFirstColours(): void {
  const mode = readMode()
  if (mode !== 'dark' && mode !== 'light') return
  const show = () => {
    const root = document.documentElement as HTMLElement | null
    if (!root) return false
    root.style.colorScheme = mode
    return true
  }
  // This early the document is still empty.
  if (show()) return
  const observer = new MutationObserver(() => show() && observer.disconnect())
  observer.observe(document, { childList: true })
}

function readMode(): unknown {
  try {
    return (JSON.parse(localStorage.getItem(THEME_KEY) ?? '{}') as { mode?: unknown }).mode
  } catch {
    // Pages without a storage, and frames of other sites.
    return undefined
  }
}
